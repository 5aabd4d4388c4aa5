import { systemPath } from '@velmora/ground'

/**
 * Whether a file is known to be for reading only. Anything else could be run, or say what runs: a script, a page, the
 * settings of a program. `path` has to be where links lead.
 */
export function isPlainText(path: string): boolean {
  const { basename, dirname, extname } = systemPath()
  // Programs keep their settings in hidden folders, and those for agents are plain text. Installed ones read lists of theirs.
  const isOfPrograms = dirname(path)
    .split(/[\\/]/)
    .some(part => /^\.|^(?:node_modules|(?:dist|site)-packages)$/.test(part))
  return !isOfPrograms && PLAIN.has(extname(path).toLowerCase()) && !IS_READ_BY_PROGRAMS.test(basename(path))
}

const PLAIN = new Set(['.csv', '.log', '.md', '.tsv', '.txt'])

/** Some programs, and agents, follow files of these names. */
const IS_READ_BY_PROGRAMS =
  /^(?:cmakelists|(?:[\w-]*requirements|constraints)[\w.-]*)\.txt$|^(?:agents?|claude|gemini|skill)\.md$/i
