import { systemPath } from '@velmora/ground'
import { ALL_IN_FRONT } from './commands.ts'

/** A git command in its parts, as in "git -C folder push --force". */
export interface GitLine {
  /** What stands in front of the command. */
  readonly options: readonly string[]
  readonly command: string
  readonly rest: readonly string[]
}

export function gitLine(args: readonly string[]): GitLine {
  const at = args.findIndex(isWord)
  const end = at < 0 ? args.length : at
  return { options: args.slice(0, end), command: args[end] ?? '', rest: args.slice(end + 1) }
}

/** Whether an argument is neither an option nor an option's value. */
function isWord(arg: string, index: number, args: readonly string[]): boolean {
  return !arg.startsWith('-') && ALL_IN_FRONT.get(args[index - 1] ?? '') !== 'value'
}

/** What "git lfs push" does with the large files, "git push" does with all others. */
export function withoutLfs(line: GitLine): GitLine {
  const [command = '', ...rest] = line.rest
  return line.command === 'lfs' ? { ...line, command, rest } : line
}

/** The values of an option in front of the command, in either spelling. */
export function valuesOf({ options }: Pick<GitLine, 'options'>, name: string): readonly string[] {
  return options.flatMap((option, index) => {
    if (option === name) return options[index + 1] ?? []
    return name.startsWith('--') && option.startsWith(`${name}=`) ? option.slice(name.length + 1) : []
  })
}

/** Where the command works that is started in this folder. */
export function folderOf(line: GitLine, start: string): string {
  return systemPath().resolve(start, ...valuesOf(line, '-C'))
}

/** Git then only tells which one it is. */
export function isVersion({ options, command }: GitLine): boolean {
  return !command && options.join(' ') === '--version'
}
