import { systemPath } from '@velmora/ground'

/**
 * Whether a file is known to be for reading only. Anything else could be run, or say what runs: a script, a page, the
 * settings of a program. `path` has to be where links lead.
 */
export function isPlainText(path: string): boolean {
  const { basename, dirname, extname } = systemPath()
  // Programs keep their settings in hidden folders, and those for agents are plain text. Installed ones read lists of theirs.
  const isHidden = dirname(path)
    .split(/[\\/]/)
    .some(part => part.startsWith('.'))
  return (
    !isHidden &&
    !isInstalled(path) &&
    PLAIN.has(extname(path).toLowerCase()) &&
    !IS_READ_BY_PROGRAMS.test(basename(path))
  )
}

/** Whether a file lies among installed packages, which other programs run by themselves. */
export function isInstalled(path: string): boolean {
  return /(?:^|[\\/])(?:node_modules|(?:dist|site)-packages)[\\/]/i.test(path)
}

const PLAIN = new Set(['.csv', '.log', '.md', '.tsv', '.txt'])

/** Some programs, and agents, follow files of these names. */
const IS_READ_BY_PROGRAMS =
  /^(?:cmakelists|(?:[\w-]*requirements|constraints)[\w.-]*)\.txt$|^(?:agents?|claude|gemini|skill)\.md$/i
