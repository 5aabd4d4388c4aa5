import { realpath, stat } from 'node:fs/promises'
import { isMissing, systemPath } from '@velmora/ground'
import { askGit } from './askGit.ts'
import { placeOf } from './entries.ts'
import { refuseTraps } from './refuseTraps.ts'
import type { GitRun } from './runGit.ts'
import type { Git } from './settings.ts'
import { settingsOf } from './settingsOf.ts'
import { pathInText, smallText } from './smallText.ts'

/** Where a repository has what, with all links followed. */
export interface Repository {
  /** What belongs to one work tree alone, such as its index. */
  readonly own: string
  /** What all its work trees share: settings, hooks and versions. Mostly the same folder. */
  readonly common: string
  /** The project's files. A bare repository has none. */
  readonly tree: string | undefined
}

export type Found =
  | { readonly kind: 'found'; readonly repository: Repository }
  | { readonly kind: 'none' }
  /** In git's own words. */
  | { readonly kind: 'unusable'; readonly reason: string }

/**
 * The repository that git uses in a folder. Only git can tell: it passes over a ".git" that isn't whole, and takes the
 * one above. This question runs nothing, since no option of anybody else takes part in it.
 */
export async function findRepository(
  { file, cwd, env }: Omit<GitRun, 'args'>,
  signal?: AbortSignal,
): Promise<Found> {
  await onWayUp(cwd, place => refuseTraps(place, { file, env }))
  const { ok, out, err } = await askGit('which repository', { file, env }, { folder: cwd, signal })
  if (!ok && /^fatal: not a git repository/m.test(err)) return { kind: 'none' }
  const [own, common, ...more] = out.replace(/\r?\n$/, '').split(/\r?\n/)
  if (!ok || !own || !common || more.length > 0)
    return { kind: 'unusable', reason: err.trim() || 'Git could not tell which repository this is.' }
  try {
    const { resolve } = systemPath()
    const found = { own: await realpath(resolve(cwd, own)), common: await realpath(resolve(cwd, common)) }
    return { kind: 'found', repository: { ...found, tree: await treeOf(found.own, await realpath(cwd)) } }
  } catch (error) {
    if (isMissing(error)) return { kind: 'none' }
    throw error
  }
}

/** The nearest folder upwards whose ".git" leads to the repository, whatever that says itself. */
async function treeOf(own: string, folder: string): Promise<string | undefined> {
  return onWayUp(folder, async place => ((await ownFolderIn(place)) === own ? place : undefined))
}

/** Asks about a folder and all those above it, until there is an answer. */
async function onWayUp<T>(
  folder: string,
  ask: (place: string) => Promise<T | undefined>,
): Promise<T | undefined> {
  const { dirname } = systemPath()
  const answer = await ask(folder)
  return answer !== undefined || dirname(folder) === folder ? answer : onWayUp(dirname(folder), ask)
}

/** The repository that a folder's own ".git" leads to, whether or not git would take it. */
export async function repositoryIn(tree: string): Promise<Repository | undefined> {
  const own = await ownFolderIn(tree)
  return own === undefined ? undefined : { own, common: await commonFolderOf(own), tree }
}

const LEAD = 'gitdir: '

/** Where the entry ".git" of a folder leads, if anywhere. */
async function ownFolderIn(folder: string): Promise<string | undefined> {
  const { join, resolve } = systemPath()
  const entry = join(folder, '.git')
  try {
    if ((await stat(entry)).isDirectory()) return await realpath(entry)
    const text = pathInText((await smallText(entry)) ?? '')
    return text.startsWith(LEAD) ? await realpath(resolve(folder, text.slice(LEAD.length))) : undefined
  } catch {
    return undefined
  }
}

export async function commonFolderOf(own: string): Promise<string> {
  const { resolve } = systemPath()
  const text = await smallText(placeOf({ own, common: own }, 'commondir'))
  const common = text === undefined ? own : resolve(own, pathInText(text))
  return realpath(common).catch(() => common)
}

/** Whether some of its versions may be on a server only, which git then asks for them with any command. */
export async function isPartial(repository: Repository, git: Git): Promise<boolean> {
  const settings = await settingsOf(repository, git)
  return settings.some(({ name }) => /^remote\..*\.promisor$/s.test(name))
}

/**
 * Whether the repository knows the work tree that led to it, as those of `git worktree` and of submodules do. Whoever
 * packed the files could write where they lead, but not what stands there.
 */
export async function leadsBack(repository: Repository, git: Git): Promise<boolean> {
  const { own, common, tree } = repository
  if (tree === undefined) return false
  const { dirname, join, resolve } = systemPath()
  if (own === common) {
    const settings = await settingsOf(repository, git)
    const place = settings.findLast(({ name }) => name === 'core.worktree')?.value
    return place !== undefined && (await isSame(resolve(own, place), tree))
  }
  // The files could also bring a repository of their own that leads on to another one.
  if (dirname(dirname(own)) !== common) return false
  const entry = await smallText(placeOf(repository, 'gitdir'))
  return entry !== undefined && isSame(resolve(own, pathInText(entry)), join(tree, '.git'))
}

async function isSame(place: string, other: string): Promise<boolean> {
  const [a, b] = await Promise.all([place, other].map(each => realpath(each).catch(() => undefined)))
  return a !== undefined && a === b
}
