import { isWindows } from '@velmora/ground'

export interface ShellCommand {
  readonly file: string
  readonly args: readonly string[]
  /** The arguments already are as the shell wants them. */
  readonly verbatim: boolean
}

/** How the user's own shell is started for one command line. */
export function shellFor(command: string): ShellCommand {
  const { ComSpec, SHELL } = process.env
  if (isWindows())
    return { file: ComSpec || 'cmd.exe', args: ['/d', '/s', '/c', `"${command}"`], verbatim: true }
  const usual = process.platform === 'darwin' ? '/bin/zsh' : '/bin/bash'
  return { file: SHELL || usual, args: ['-lc', command], verbatim: false }
}
