import { type Stats, statSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { TimeSlice } from '@velmora/ground'
import type { FileEntry } from '../types/index.ts'

const HIDDEN = ['.git', '.DS_Store']

/** What a folder holds, folders first, each in natural order. `path` is how the project names it. */
export async function listFolder(folder: string, path: string): Promise<readonly FileEntry[]> {
  const slice = new TimeSlice()
  const entries: FileEntry[] = []
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const { name } = entry
    if (HIDDEN.includes(name)) continue
    await slice.pause()
    const status = entry.isDirectory() ? undefined : statusOf(join(folder, name))
    const item = { name, path: path === '' ? name : `${path}/${name}` }
    if (entry.isDirectory() || status?.isDirectory()) entries.push({ ...item, kind: 'dir', size: null })
    else entries.push({ ...item, kind: 'file', size: status?.size ?? null })
  }
  return entries.sort(byKindAndName)
}

/** Of what a link leads to, if it leads anywhere. */
function statusOf(path: string): Stats | undefined {
  try {
    return statSync(path)
  } catch {
    return undefined
  }
}

const names = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' })

function byKindAndName(a: FileEntry, b: FileEntry): number {
  return a.kind === b.kind ? names.compare(a.name, b.name) : a.kind === 'dir' ? -1 : 1
}
