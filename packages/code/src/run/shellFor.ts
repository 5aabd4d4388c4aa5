import { isWindows, userShell } from '@velmora/ground'

export interface ShellCommand {
  readonly file: string
  readonly args: readonly string[]
  /** The arguments already are as the shell wants them. */
  readonly verbatim: boolean
}

/** How the user's own shell is started for one command line. */
export function shellFor(command: string): ShellCommand {
  if (isWindows()) {
    const file = process.env.ComSpec || 'cmd.exe'
    return { file, args: ['/d', '/s', '/c', `"${command}"`], verbatim: true }
  }
  return { file: userShell(), args: ['-lc', command], verbatim: false }
}
