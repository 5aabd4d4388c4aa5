import { delimiter } from 'node:path'
import { ChildProgram } from './ChildProgram.ts'
import { isWindows, systemPath } from './operatingSystem.ts'
import { within } from './waiting.ts'

/** An interactive shell may do anything at its start. */
const MOST_MS = 5_000
const AGAIN_MS = 60_000
const MARK = '<velmora-path>'

let known: { readonly shell: string; readonly path: Promise<string> } | undefined

/**
 * Where this user's programs are: in the folders that this application was started with, and in those that the user's
 * own terminal adds, as for a Node.js or Python of theirs. Only its interactive shell knows these, and whoever opens
 * Velmora from a menu has no other.
 */
export async function programPath(shell = userShell()): Promise<string> {
  const own = process.env.PATH ?? process.env.Path ?? ''
  if (isWindows()) return own
  if (known?.shell !== shell) known = { shell, path: readPath(shell) }
  return joinPaths(own, await known.path)
}

/**
 * The same for whoever works in a folder that a stranger may have filled. Many a user's path names "./node_modules/.bin",
 * which is another folder in each project.
 */
export async function programFolders(): Promise<readonly string[]> {
  const { delimiter, isAbsolute } = systemPath()
  return (await programPath()).split(delimiter).filter(folder => isAbsolute(folder))
}

/** An environment in which programs find each other there, too. */
export async function withProgramPath(env: NodeJS.ProcessEnv): Promise<NodeJS.ProcessEnv> {
  return isWindows() ? env : { ...env, PATH: (await programFolders()).join(delimiter) }
}

/** After a program was missing, which the user may install now. */
export function readPathAgain(): void {
  known = undefined
}

export const userShell = (): string =>
  process.env.SHELL || (process.platform === 'darwin' ? '/bin/zsh' : '/bin/bash')

async function readPath(shell: string): Promise<string> {
  let output = ''
  try {
    const program = await ChildProgram.start({
      file: shell,
      // Only on macOS do terminals log in.
      args: [process.platform === 'darwin' ? '-ilc' : '-ic', `printf '${MARK}%s${MARK}' "$PATH"`],
      env: process.env,
      onOutput: bytes => (output += bytes),
    })
    program.closeInput()
    await within(program.exited, MOST_MS)
    await program.end()
  } catch {
    // Whoever needs a program will say that it is missing.
  }
  const path = output.split(MARK)[1]
  // Just after the computer has started, it may have been too slow.
  if (path === undefined) setTimeout(readPathAgain, AGAIN_MS).unref()
  return path ?? ''
}

/** Both, in the order in which this application was started, since that may have been meant for a certain project. */
export function joinPaths(own: string, terminals: string): string {
  const ours = own.split(delimiter)
  const theirs = terminals.split(delimiter).filter(Boolean)
  const first = theirs.findIndex(folder => ours.includes(folder))
  const isNew = (folder: string) => !ours.includes(folder)
  const [before, after] = first < 0 ? [theirs, []] : [theirs.slice(0, first), theirs.slice(first)]
  return [...before.filter(isNew), ...ours, ...after.filter(isNew)].filter(Boolean).join(delimiter)
}
