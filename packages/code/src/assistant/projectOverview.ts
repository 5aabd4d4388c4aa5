import type { Workspace } from '../files/Workspace.ts'
import { lookAtProject } from '../project/lookAtProject.ts'
import { beginningOf } from './clip.ts'

const MAX_PATHS = 250

/** The project's name and its files, as many as fit into that many characters. */
export async function projectOverview(workspace: Workspace, room: number): Promise<string> {
  const files = await ownFiles(workspace)
  const shown = beginningOf(files.slice(0, MAX_PATHS), room)
  const more = files.length > shown.length ? [`… and ${files.length - shown.length} more`] : []
  return [`Project "${workspace.name}" (${files.length} files). Files:`, ...shown, ...more].join('\n')
}

/**
 * What git keeps, since other files may be what some program has made, such as hundreds of pages of a report. A folder
 * that is new to git counts as one.
 */
async function ownFiles(workspace: Workspace): Promise<readonly string[]> {
  const { files } = await workspace.files()
  const { ok, out } = await lookAtProject(workspace.root, [
    'ls-files',
    '-z',
    '--cached',
    '--others',
    '--exclude-standard',
    '--directory',
    '--no-empty-directory',
  ])
  const present = new Set(files)
  const kept = ok ? out.split('\0').filter(path => path.endsWith('/') || present.has(path)) : []
  return kept.length > 0 ? [...new Set(kept)].sort() : files
}

/** The files that say best what a project is, for questions about all of it. */
export async function overviewFiles(workspace: Workspace): Promise<readonly string[]> {
  const entries = await workspace.list('').catch(() => [])
  const names = entries.filter(({ kind }) => kind === 'file').map(({ name }) => name)
  return OVERVIEWS.flatMap(pattern => names.find(name => pattern.test(name)) ?? [])
}

const OVERVIEWS = [
  /^readme(?:\.(?:md|rst|txt))?$/i,
  /^(?:package\.json|pyproject\.toml|cargo\.toml|go\.mod|pom\.xml)$/i,
  /^index\.html?$/i,
]

/** The files that a question names, by their whole paths or by names that only one has. */
export async function filesNamedIn(question: string, workspace: Workspace): Promise<readonly string[]> {
  const words = question.split(/[\s"'`“”‘’«»()<>,;:!?]+/).map(word => word.replace(/\.+$/, ''))
  const names = new Set(words.filter(word => /[./]/.test(word)))
  if (names.size === 0) return []
  const { files } = await workspace.files()
  const named = files.filter(path => names.has(path) || names.has(nameOf(path)))
  const isClear = (path: string) => named.filter(other => nameOf(other) === nameOf(path)).length === 1
  return named.filter(path => names.has(path) || isClear(path))
}

function nameOf(path: string): string {
  return path.slice(path.lastIndexOf('/') + 1)
}
