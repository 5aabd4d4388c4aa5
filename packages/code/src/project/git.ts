import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { ChildProgram, messageOf, within } from '@velmora/ground'
import type { ChangeStatus, GitStatus } from '../types/index.ts'

const TIME_MS = 15_000
/** Git needs a moment to take its locks away; one that stays would block the repository. */
const GRACE_MS = 2_000
const MAX_OUTPUT = 16 * 1024 * 1024
const MAX_CHANGES = 2_000

export interface GitResult {
  /** Git ran, succeeded, and kept to the limits. */
  readonly ok: boolean
  readonly out: string
  readonly err: string
}

export function isRepo(folder: string): boolean {
  return existsSync(join(folder, '.git'))
}

/** None when there is no repository, or when git can't read it. */
export async function gitStatus(folder: string): Promise<GitStatus | null> {
  if (!isRepo(folder)) return null
  const { ok, out } = await git(folder, ['status', '--porcelain=v1', '-b', '--untracked-files=all'])
  return ok ? readStatus(out) : null
}

/** The file as it was committed last; none when it never was. */
export async function gitOriginal(folder: string, path: string): Promise<string | null> {
  if (!isRepo(folder)) return null
  const { ok, out } = await git(folder, ['show', `HEAD:${path}`])
  return ok ? out : null
}

/** Commits every change. Fails with git's own words. */
export async function gitCommit(folder: string, message: string): Promise<void> {
  const added = await git(folder, ['add', '-A'])
  if (!added.ok) throw new Error(added.err.trim() || 'git add failed.')
  const { ok, out, err } = await git(folder, ['commit', '-m', message])
  if (ok) return
  const lastLines = (err || out).trim().split('\n').slice(-3).join(' ')
  throw new Error(lastLines || 'git commit failed.')
}

/** Runs the user's git without a shell. */
export async function git(folder: string, args: readonly string[], limitMs = TIME_MS): Promise<GitResult> {
  const streams = { out: new Output(), err: new Output() }
  const result = (ok: boolean) => ({ ok, out: streams.out.text, err: streams.err.text })
  let program: ChildProgram | undefined
  const hear = (output: Output) => (bytes: Buffer) => {
    // One that writes this much is not worth waiting for.
    if (!output.add(bytes)) void program?.end(GRACE_MS)
  }
  try {
    program = await ChildProgram.start({
      file: 'git',
      args: ['-c', 'core.quotepath=off', ...args],
      cwd: folder,
      env: gitEnvironment(process.env),
      onOutput: hear(streams.out),
      onErrorOutput: hear(streams.err),
    })
  } catch (error) {
    return { ok: false, out: '', err: messageOf(error) }
  }
  // Nobody answers its questions.
  program.closeInput()
  const exit = await within(program.exited, limitMs)
  if (exit === 'timeout') await program.end(GRACE_MS)
  return result(exit !== 'timeout' && exit.code === 0 && !streams.out.full && !streams.err.full)
}

/**
 * An unpacked download can name any program as its file watcher, and git would run it. A status that only looks takes
 * no lock, so that it never stands in the way of the user's own git.
 */
function gitEnvironment(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const count = Number(env.GIT_CONFIG_COUNT) || 0
  return {
    ...env,
    GIT_OPTIONAL_LOCKS: '0',
    GIT_CONFIG_COUNT: String(count + 1),
    [`GIT_CONFIG_KEY_${count}`]: 'core.fsmonitor',
    [`GIT_CONFIG_VALUE_${count}`]: 'false',
  }
}

class Output {
  readonly #pieces: Buffer[] = []
  #length = 0

  get full(): boolean {
    return this.#length > MAX_OUTPUT
  }

  get text(): string {
    return Buffer.concat(this.#pieces).toString('utf8')
  }

  /** Whether there was room for it. */
  add(bytes: Buffer): boolean {
    this.#length += bytes.length
    if (!this.full) this.#pieces.push(bytes)
    return !this.full
  }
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
