import { basename } from 'node:path/posix'
import { ifPresent } from '@velmora/ground'
import { editableText } from '../files/text.ts'
import type { Workspace } from '../files/Workspace.ts'
import { committedFiles, gitStatus } from '../project/git.ts'
import type { FileVersion } from '../types/index.ts'

/** A command in a project with more changes than these is not followed. */
const MAX_CHANGES = 500

/** What a command did to a text file. */
export interface FileChange {
  readonly path: string
  /** None without a file. */
  readonly before: string | null
  readonly after: string | null
  readonly replaced: FileVersion | null
  readonly version: FileVersion | null
}

/**
 * Follows what a command does to a project's files, from now until the result is called. Only git knows what they held
 * before, so nothing is told of a project without it, nor of files that it ignores. Git only looks: the user's index,
 * branches and stashes stay as they are.
 */
export async function followCommand(workspace: Workspace): Promise<() => Promise<readonly FileChange[]>> {
  const began = Date.now()
  const before = new Map<string, FileState | undefined>()
  const dirty = await changedPaths(workspace)
  await Promise.all(dirty?.map(async path => before.set(path, await stateOf(workspace, path))) ?? [])

  return async () => {
    const clean = (dirty && (await changedPaths(workspace)))?.filter(path => !before.has(path))
    const committed = clean && (await committedFiles(workspace.root, clean))
    if (!committed) return []
    for (const path of clean) before.set(path, committedState(committed.get(path)))
    const found = [...before].map(async ([path, was]) => {
      const is = await stateOf(workspace, path)
      if (!was || !is || was.text === is.text || workspace.savedSince(path, began)) return []
      return [{ path, before: was.text, after: is.text, replaced: was.version, version: is.version }]
    })
    const changes = (await Promise.all(found)).flat()
    const showsMore = changes.some(change => change.before !== null && basename(change.path) === '.gitignore')
    // What git ignored until now may have been there all along.
    return showsMore ? changes.filter(change => change.before !== null) : changes
  }
}

interface FileState {
  readonly text: string | null
  readonly version: FileVersion | null
}

const ABSENT: FileState = { text: null, version: null }

/** Nothing for what is no text, or leads out of the project. */
async function stateOf(workspace: Workspace, path: string): Promise<FileState | undefined> {
  try {
    const file = await ifPresent(workspace.read(path))
    if (!file) return ABSENT
    return file.content === null ? undefined : { text: file.content, version: file.version }
  } catch {
    return undefined
  }
}

function committedState(bytes: Buffer | undefined): FileState | undefined {
  if (!bytes) return ABSENT
  const text = editableText(bytes)?.text
  return text === undefined ? undefined : { text, version: null }
}

async function changedPaths({ root }: Workspace): Promise<readonly string[] | undefined> {
  const status = await gitStatus(root, ['--no-renames'])
  return status && status.changes.length <= MAX_CHANGES
    ? [...new Set(status.changes.map(({ path }) => path))]
    : undefined
}
