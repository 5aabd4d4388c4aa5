import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { UserError } from '@velmora/ground'
import type { ChangeStatus, GitStatus } from '../types/index.ts'
import { lookWithGit } from './lookWithGit.ts'
import { git } from './runGit.ts'

const MAX_CHANGES = 2_000

export function isRepo(folder: string): boolean {
  return existsSync(join(folder, '.git'))
}

/** None when there is no repository, or when git can't read it. */
export async function gitStatus(folder: string): Promise<GitStatus | null> {
  if (!isRepo(folder)) return null
  const { ok, out } = await lookWithGit(folder, [
    'status',
    '--porcelain=v1',
    '-b',
    '--untracked-files=all',
    // Each repository inside has settings of its own, and git would look for changes by them.
    '--ignore-submodules=dirty',
  ])
  return ok ? readStatus(out) : null
}

/** The file as it was committed last; none when it never was. */
export async function gitOriginal(folder: string, path: string): Promise<string | null> {
  if (!isRepo(folder)) return null
  const { ok, out } = await lookWithGit(folder, ['show', `HEAD:${path}`])
  return ok ? out : null
}

/** Its advice names the setting in every language. */
const ASKS_FOR_IDENTITY = /git config --global user\.email/

/** Commits every change. Fails with git's own words, except where their end doesn't say what is missing. */
export async function gitCommit(folder: string, message: string): Promise<void> {
  const added = await git(folder, ['add', '-A'])
  if (!added.ok) throw new Error(added.err.trim() || 'git add failed.')
  const { ok, out, err } = await git(folder, ['commit', '-m', message])
  if (ok) return
  if (ASKS_FOR_IDENTITY.test(err))
    throw new UserError(
      'Git needs your name and email for a commit. Run these two commands in the terminal, then commit again: ' +
        'git config --global user.name "Your Name" and git config --global user.email you@example.com',
    )
  const lastLines = (err || out).trim().split('\n').slice(-3).join(' ')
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

/** Reads what `git status --porcelain=v1 -b` prints. */
export function readStatus(output: string): GitStatus {
  const lines = output.split('\n').filter(line => line !== '')
  const header = lines.find(line => line.startsWith('## '))?.slice(3) ?? ''
  return {
    branch: header.split('...')[0]?.replace(/^No commits yet on /, '') || null,
    ahead: Number(/ahead (\d+)/.exec(header)?.[1] ?? 0),
    behind: Number(/behind (\d+)/.exec(header)?.[1] ?? 0),
    changes: lines
      .filter(line => !line.startsWith('## '))
      .slice(0, MAX_CHANGES)
      .map(readChange),
  }
}

function readChange(line: string): GitStatus['changes'][number] {
  const pair = line.slice(0, 2)
  const named = line.slice(3)
  // Of a file that was moved, only the new place counts. Any other name may hold an arrow of its own.
  const path = /[RC]/.test(pair) ? (named.split(' -> ')[1] ?? named) : named
  return { path: path.replace(/^"|"$/g, ''), status: STATUS[letterOf(pair)] ?? 'modified' }
}

function letterOf(pair: string): string {
  const [x = ' ', y = ' '] = pair
  if (pair.includes('U') || pair === 'DD' || pair === 'AA') return 'U'
  if (x !== ' ' && x !== '?') return x
  return y === ' ' ? '?' : y
}
