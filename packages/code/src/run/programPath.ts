import { delimiter } from 'node:path'
import { ChildProgram, isWindows, programOnPath, within } from '@velmora/ground'

/** An interactive shell may do anything at its start. */
const MOST_MS = 5_000
const MARK = '<velmora-path>'

let known: { readonly shell: string; readonly path: Promise<string> } | undefined

/**
 * Where commands find their programs: in the folders that this application was started with, and in those that the
 * user's own terminal adds, as for a Node.js or Python of theirs. Only its interactive shell knows these.
 */
export function programPath(shell = userShell()): Promise<string> {
  const own = process.env.PATH ?? ''
  if (isWindows()) return Promise.resolve(own)
  if (known?.shell !== shell) known = { shell, path: readPath(shell, own) }
  return known.path
}

/** After a program was missing, which the user may install now. */
export function readPathAgain(): void {
  known = undefined
}

export const userShell = (): string =>
  process.env.SHELL || (process.platform === 'darwin' ? '/bin/zsh' : '/bin/bash')

/** Many systems have Python only as `python3`. */
export async function withPython(command: string): Promise<string> {
  if (isWindows() || !/^python\s/.test(command)) return command
  const path = await programPath()
  if ((await programOnPath('python', path)) || !(await programOnPath('python3', path))) return command
  return command.replace('python', 'python3')
}

async function readPath(shell: string, own: string): Promise<string> {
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
    // The command itself will say that there is no such shell.
  }
  return joinPaths(own, output.split(MARK)[1] ?? '')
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
