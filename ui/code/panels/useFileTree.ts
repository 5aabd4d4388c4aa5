import { useCallback, useEffect, useRef, useState } from 'react'
import type { FileEntry, ItemKind } from '../../../src/shared/bridge/index.ts'
import { useAttempt } from '../../store/useAttempt.ts'
import { thrownMessage } from '../../text/index.ts'
import { folderOf, isWithin, joinPath } from '../files/paths.ts'
import { useEvery } from '../useEvery.ts'
import type { WorkbenchApi } from '../WorkbenchApi.ts'

const REFRESH_MS = 4000
/** A folder that takes long to read is looked at less often. */
const LOOK_SHARE = 20

export interface FileTreeState {
  readonly error: string | null
  /** The entries of a folder, once they are read. */
  readonly entriesOf: (folder: string) => readonly FileEntry[]
  readonly isOpen: (folder: string) => boolean
  readonly toggle: (folder: string) => void
  readonly refresh: () => void
  /** Each is followed by a refresh; a failure is kept in `error`. */
  readonly create: (folder: string, kind: ItemKind, name: string) => Promise<void>
  readonly rename: (path: string, name: string) => Promise<void>
  readonly remove: (entry: FileEntry) => Promise<void>
}

/** The folders that are open in the explorer, read again every few seconds while the user can see them. */
export function useFileTree(api: WorkbenchApi, reloads: number, visible: boolean): FileTreeState {
  const [listings, setListings] = useState<ReadonlyMap<string, readonly FileEntry[]>>(new Map())
  const [open, setOpen] = useState<ReadonlySet<string>>(new Set(['']))
  const { error, setError, attempt } = useAttempt()
  const folders = useRef(open)
  const due = useRef(new Map<string, number>())

  const read = useCallback(
    async (dir: string) => {
      const began = performance.now()
      try {
        const entries = await velmora.code('list', { dir })
        // Without a change nothing is drawn again.
        setListings(now => (sameEntries(now.get(dir), entries) ? now : new Map(now).set(dir, entries)))
      } catch (failure) {
        // It may have been closed or deleted meanwhile.
        if (folders.current.has(dir)) setError(thrownMessage(failure))
      }
      const ended = performance.now()
      due.current.set(dir, ended + LOOK_SHARE * (ended - began))
    },
    [setError],
  )
  const refresh = useCallback(() => {
    for (const dir of folders.current) void read(dir)
  }, [read])
  useEffect(() => {
    folders.current = open
    refresh()
  }, [open, refresh, reloads])
  useEvery(REFRESH_MS, visible, () => {
    const now = performance.now()
    return Promise.all([...folders.current].filter(dir => now >= (due.current.get(dir) ?? 0)).map(read))
  })

  const act = (run: () => Promise<void>) => attempt(run).then(refresh)
  const moveOpen = (from: string, to: string | null) =>
    setOpen(now => {
      const moved = [...now].flatMap(dir => {
        if (!isWithin(dir, from)) return [dir]
        return to === null ? [] : [to + dir.slice(from.length)]
      })
      return new Set(moved)
    })
  const entriesOf = useCallback((folder: string) => listings.get(folder) ?? [], [listings])
  const isOpen = useCallback((folder: string) => open.has(folder), [open])
  return {
    error,
    entriesOf,
    isOpen,
    toggle: folder => setOpen(now => (now.has(folder) ? without(now, folder) : new Set(now).add(folder))),
    refresh,
    create: (folder, kind, name) =>
      act(async () => {
        const path = joinPath(folder, name)
        await velmora.code('create', { path, kind })
        if (kind === 'file') await api.open(path)
      }),
    rename: (path, name) =>
      act(async () => {
        const to = joinPath(folderOf(path), name)
        await velmora.code('rename', { from: path, to })
        api.renamed(path, to)
        moveOpen(path, to)
      }),
    remove: ({ path, kind }) =>
      act(async () => {
        const what = kind === 'dir' ? `${path} and everything in it` : path
        if (!(await api.confirm(`Move ${what} to the bin?`, 'Move to the bin'))) return
        if (!(await velmora.code('bin', { path }))) {
          if (!(await api.confirm(`The bin can’t take ${path}. Delete it for good?`, 'Delete for good')))
            return
          await velmora.code('remove', { path })
        }
        moveOpen(path, null)
      }),
  }
}

function sameEntries(a: readonly FileEntry[] | undefined, b: readonly FileEntry[]): boolean {
  return (
    a?.length === b.length && a.every((entry, at) => entry.path === b[at]?.path && entry.kind === b[at].kind)
  )
}

function without(folders: ReadonlySet<string>, folder: string): ReadonlySet<string> {
  const left = new Set(folders)
  left.delete(folder)
  return left
}
