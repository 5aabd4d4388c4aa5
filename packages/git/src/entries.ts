import { systemPath } from '@velmora/ground'
import type { Repository } from './Repository.ts'

/** What somebody who packed a repository could do with one of its entries. */
type Role =
  /** Set how git works, and name programs for it. */
  | 'settings'
  /** Have git run what lies there. */
  | 'hooks'
  /** Have git go on with steps, of which some are programs. */
  | 'steps'
  /** Name servers, which can also be folders. */
  | 'addresses'
  /** Hold further repositories, with all of this in each. */
  | 'repositories'
  /** Hold versions, or name folders from which git takes more. */
  | 'objects'
  /** Show what is in a file: a look has to see these. */
  | 'versions'
  /** The same, and nothing that a look needs of the folder that all work trees share. */
  | 'notes'

interface Entry {
  readonly role: Role
  /** Each work tree has its own, or all share it. */
  readonly in: 'own' | 'common'
  /** The lines that name a program, and where it stands in them. */
  readonly program?: RegExp
  /** A link may lead anywhere, since the user reads what is there, or git never opens it. */
  readonly mayLeadOut?: true
  /** It belongs to another program, and can be very large. No look comes there. */
  readonly isOfOthers?: true
}

/**
 * Everything that git reads and writes in a repository and that isn't only a note. Whatever looks for something there
 * asks this list, and what isn't on it counts as a note: its text can be shown, and a link there leads nowhere else.
 */
const ENTRIES = {
  config: { role: 'settings', in: 'common' },
  'config.worktree': { role: 'settings', in: 'own' },
  hooks: { role: 'hooks', in: 'common', mayLeadOut: true },
  'rebase-merge/git-rebase-todo': { role: 'steps', in: 'own', program: /^\s*(?:x|exec)\s+(.*)/ },
  // A strategy is a program unless it is one of git's own.
  'rebase-merge/strategy': { role: 'steps', in: 'own', program: /^(?!(?:ort|recursive)\s*$)(.+)/ },
  'sequencer/opts': {
    role: 'steps',
    in: 'own',
    program: /^\s*strategy\s*=\s*(?!(?:ort|recursive)\s*$)(.+)/,
  },
  remotes: { role: 'addresses', in: 'common' },
  branches: { role: 'addresses', in: 'common' },
  modules: { role: 'repositories', in: 'common' },
  objects: { role: 'objects', in: 'common' },
  refs: { role: 'versions', in: 'common' },
  logs: { role: 'versions', in: 'common' },
  info: { role: 'versions', in: 'common' },
  'packed-refs': { role: 'versions', in: 'common' },
  shallow: { role: 'versions', in: 'common' },
  reftable: { role: 'versions', in: 'common' },
  worktrees: { role: 'versions', in: 'common' },
  HEAD: { role: 'notes', in: 'own' },
  index: { role: 'notes', in: 'own' },
  commondir: { role: 'notes', in: 'own' },
  gitdir: { role: 'notes', in: 'own' },
  lfs: { role: 'notes', in: 'common', isOfOthers: true },
  annex: { role: 'notes', in: 'common', isOfOthers: true },
} as const satisfies Readonly<Record<string, Entry>>

/** Git also reads these, wherever they lie among a project's files. It follows no link there. */
export const READ_IN_TREES: readonly string[] = ['.gitignore', '.gitattributes', '.gitmodules', '.mailmap']

export type EntryName = keyof typeof ENTRIES

const ALL: ReadonlyMap<string, Entry> = new Map(Object.entries(ENTRIES))

/** Where a repository has an entry. */
export function placeOf(repository: Pick<Repository, 'own' | 'common'>, name: EntryName): string {
  return systemPath().join(repository[ENTRIES[name].in], name)
}

export interface Place {
  readonly name: string
  readonly place: string
  readonly program?: RegExp | undefined
}

/** All places of a repository that play a role, in the order in which git reads them. */
export function placesWith(repository: Pick<Repository, 'own' | 'common'>, role: Role): readonly Place[] {
  return [...ALL].flatMap(([name, entry]) =>
    entry.role === role
      ? { name, place: systemPath().join(repository[entry.in], name), program: entry.program }
      : [],
  )
}

/** Whether a link at an entry of a git folder may lead anywhere. By those with ".#" Emacs says who edits a file. */
export function mayLeadOut(name: string): boolean {
  return name.startsWith('.#') || ALL.get(name)?.mayLeadOut === true
}

/** Whether git comes to an entry of a git folder also when it only looks. */
export function isSeenByLooks(name: string): boolean {
  const entry = ALL.get(name)
  return !entry?.isOfOthers && entry?.role !== 'repositories'
}
