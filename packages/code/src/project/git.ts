import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { type AgreedPrograms, runPrepared } from '@velmora/git'
import { textOfFile, UserError } from '@velmora/ground'
import { plain } from '../run/plain.ts'
import type { Runner } from '../run/Runner.ts'
import type { ChangeStatus, GitProblem, GitStatus, NoRepository, TrustQuestion } from '../types/index.ts'
import { refuseConflicts } from './conflicts.ts'
import { gitInProject } from './gitInProject.ts'
import { lookAtProject } from './lookAtProject.ts'
import { projectAround } from './projectAround.ts'

const MAX_CHANGES = 2_000
/** A project's first commit may hold very many files. */
const ADD_MS = 600_000

export function isRepo(folder: string): boolean {
  return existsSync(join(folder, '.git'))
}

export async function lookAtGit(folder: string): Promise<GitStatus | NoRepository | GitProblem> {
  if (!isRepo(folder)) return { partOf: await projectAround(folder) }
  const { ok, out, err } = await lookAtProject(folder, STATUS_COMMAND)
  return ok ? readStatus(out) : { problem: err.trim() || 'Git did not answer in time.' }
}

/** None when there is no repository, or when git can't read it. */
export async function gitStatus(folder: string, options: readonly string[] = []): Promise<GitStatus | null> {
  if (!isRepo(folder)) return null
  const { ok, out } = await lookAtProject(folder, [...STATUS_COMMAND, ...options])
  return ok ? readStatus(out) : null
}

const STATUS_COMMAND = ['status', '--porcelain=v1', '-b', '-z', '--untracked-files=all']

/** The file as it was committed last; none when it never was. */
export async function gitOriginal(folder: string, path: string): Promise<string | null> {
  if (!isRepo(folder)) return null
  const { ok, bytes } = await lookAtProject(folder, ['show', `HEAD:${path}`])
  return ok ? textOfFile(bytes).text : null
}

/** Files as they were committed last, those that ever were. None when git can't tell. */
export async function committedFiles(
  folder: string,
  paths: readonly string[],
): Promise<ReadonlyMap<string, Buffer> | undefined> {
  const names = paths.filter(path => !path.includes('\n'))
  const input = names.map(path => `HEAD:${path}\n`).join('')
  const { ok, bytes } = await lookAtProject(folder, ['cat-file', '--batch'], input)
  if (!ok) return undefined
  const files = new Map<string, Buffer>()
  let at = 0
  for (const path of names) {
    const end = bytes.indexOf('\n', at)
    const [, type, size] = / (\w+) (\d+)$/.exec(bytes.toString('utf8', at, end)) ?? []
    at = end + 1
    if (!size) continue
    if (type === 'blob') files.set(path, bytes.subarray(at, at + Number(size)))
    at += Number(size) + 1
  }
  return files
}

/** Its advice names the setting in every language. */
const ASKS_FOR_IDENTITY = /git config --global user\.email/

interface Collaborators {
  readonly runner: Pick<Runner, 'start'>
  readonly agreed: Pick<AgreedPrograms, 'includes' | 'add' | 'changedIn'>
}

/**
 * Commits every change, as a command that can be seen and stopped: the project's hooks may take minutes. They run only
 * after the user has read which: `read` is the question that they agreed to. Fails with git's own words, except where
 * their end doesn't say what is missing.
 */
export async function gitCommit(
  folder: string,
  message: string,
  { runner, agreed }: Collaborators,
  read?: string,
): Promise<TrustQuestion | undefined> {
  await refuseConflicts(folder)
  const add = await gitInProject(folder, ['add', '-A'], agreed, read)
  if ('programs' in add) return add
  const added = await runPrepared(add, { timeMs: ADD_MS })
  if (!added.ok) throw new Error(added.err.trim() || 'git add failed.')
  const commit = await gitInProject(folder, ['commit', '-m', message], agreed, read)
  if ('programs' in commit) return commit
  const start = { program: await commit.toRun(), mayAsk: true }
  const { code, output } = await runner.start('git commit', folder, start).completion
  if (code === 0) return undefined
  if (code === null) throw new UserError('The commit was stopped.')
  if (ASKS_FOR_IDENTITY.test(output))
    throw new UserError(
      'Git needs your name and email for a commit. Run these two commands in the terminal, then commit again: ' +
        'git config --global user.name "Your Name" and git config --global user.email you@example.com',
    )
  const lastLines = plain(output).trim().split('\n').slice(-3).join(' ')
  throw new Error(lastLines || 'git commit failed.')
}

const STATUS: Readonly<Record<string, ChangeStatus>> = {
  M: 'modified',
  A: 'added',
  D: 'deleted',
  R: 'renamed',
  C: 'added',
  U: 'conflict',
  '?': 'untracked',
}

/** Reads what `git status --porcelain=v1 -b -z` prints. */
export function readStatus(output: string): GitStatus {
  const [first = '', ...entries] = output.split('\0')
  const header = first.slice(3)
  const changes: GitStatus['changes'][number][] = []
  for (let at = 0; entries[at] && changes.length < MAX_CHANGES; at++) {
    const entry = entries[at] ?? ''
    const pair = entry.slice(0, 2)
    changes.push({ path: entry.slice(3), status: STATUS[letterOf(pair)] ?? 'modified' })
    // The old place of a file that was moved follows as an entry of its own.
    if (/[RC]/.test(pair)) at++
  }
  return {
    branch: header.split('...')[0]?.replace(/^No commits yet on /, '') || null,
    ahead: Number(/ahead (\d+)/.exec(header)?.[1] ?? 0),
    behind: Number(/behind (\d+)/.exec(header)?.[1] ?? 0),
    changes,
  }
}

function letterOf(pair: string): string {
  const [x = ' ', y = ' '] = pair
  if (pair.includes('U') || pair === 'DD' || pair === 'AA') return 'U'
  if (x !== ' ' && x !== '?') return x
  return y === ' ' ? '?' : y
}
