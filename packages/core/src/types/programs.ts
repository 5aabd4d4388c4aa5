/** The tool that runs programs in a folder. */
export const TERMINAL_TOOL = 'terminal_run'

/** What it runs, each by its bare name, and nothing else. */
export const TERMINAL_PROGRAMS = ['git', 'node', 'python', 'py'] as const

/** Whether a grant of a program can allow anything: it is for windows, which are known by their program's file. */
export function isWindowsProgram(entry: string): boolean {
  return /\.exe$|[*?]/i.test(entry)
}
