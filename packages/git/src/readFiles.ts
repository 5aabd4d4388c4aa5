import { lstat, realpath } from 'node:fs/promises'
import { shareBehind, systemPath } from '@velmora/ground'
import { type GitLine, isLook, valuesOf } from './gitLine.ts'
import { settingGiven } from './settings.ts'
import { talkIn } from './talk.ts'

/**
 * Where the files really are that a command reads as they are now, since it can show or keep what they hold. What isn't
 * there is something else, such as a version or a message.
 */
export async function readFiles(line: GitLine, folder: string): Promise<readonly string[]> {
  const { resolve } = systemPath()
  const shown = SHOWS_FILES.has(line.command) ? line.rest.filter(arg => !arg.startsWith('-')) : []
  const named = isLook(line) ? [] : [...(talkIn(line) ? [] : namedBy(line)), ...setBy(line)]
  const places = await Promise.all([
    ...shown.map(name => placeOfShown(resolve(folder, name))),
    // With such a sign a file may be missing.
    ...named.map(name => placeOf(resolve(folder, name.replace(/^:\(optional\)/, '')))),
  ])
  return places.filter(place => place !== undefined)
}

/** Given a path, these show the file that is there now. */
const SHOWS_FILES = new Set(['blame', 'diff'])

/** The words of these name versions, servers and the project's own files, and git reads none of them through a link. */
const READS_NO_WORD = new Set([
  ...SHOWS_FILES,
  ...`add bisect branch checkout cherry-pick clean commit config describe gc init log ls-files merge mv notes rebase remote
  reset restore rev-parse revert rm show stash status submodule switch tag worktree`.split(/\s+/),
])

/** Behind these stands no file, but a word of the command's own or a text. */
const NAMES_NO_FILE =
  /^(?:--|-[AabDdfikNnopqrSsuvW]*m?|--(?:all|amend|cached|force|ignore-unmatch|include|intent-to-add|keep-index|message|only|ours|patch|quiet|recursive|staged|theirs|update|verbose|worktree))$/

/** Of these, "-m" stands before a message, which can hold anything. */
const TAKES_TEXT = new Set(['commit', 'merge', 'notes', 'stash', 'tag'])
const IS_BEFORE_TEXT = /^(?:-[aeopqv]*m|--message)$/

/** Whatever could be a file that git reads, in every way in which an option can name one. */
function namedBy({ command, rest }: GitLine): readonly string[] {
  const isKnown = READS_NO_WORD.has(command)
  // There "-f" names the file.
  const hasFlags = isKnown && command !== 'config'
  return rest.flatMap((arg, index) => {
    const before = rest[index - 1] ?? ''
    if (TAKES_TEXT.has(command) && IS_BEFORE_TEXT.test(before)) return []
    const isValue = before.startsWith('-') && !(hasFlags && NAMES_NO_FILE.test(before))
    const isOption = arg.startsWith('-')
    return [...(isValue || !(isKnown || isOption) ? [arg] : []), ...(isOption ? valuesIn(arg, hasFlags) : [])]
  })
}

/** What may be the value within an option. Letters can stand together, and the value behind any of them. */
function valuesIn(option: string, hasFlags: boolean): readonly string[] {
  if (option.startsWith('--')) return option.includes('=') ? [option.slice(option.indexOf('=') + 1)] : []
  const letters = option.slice(1)
  const text = hasFlags ? letters.indexOf('m') : -1
  return [...new Set(text < 0 ? letters : letters.slice(0, text))].map(letter =>
    letters.slice(letters.indexOf(letter) + 1),
  )
}

/** Settings for this command alone. Of a whole path the user reads where it leads. */
function setBy(line: GitLine): readonly string[] {
  const values = valuesOf(line, '-c').map(given => settingGiven(given).value)
  return values.filter(value => !systemPath().isAbsolute(value))
}

/** Git goes through linked folders, and shows of a link itself only where that leads. */
async function placeOfShown(path: string): Promise<string | undefined> {
  const { basename, dirname, join } = systemPath()
  // Windows signs the user in wherever it only looks at a share.
  const share = await shareBehind(path)
  if (share !== undefined) return share
  const isThere = await lstat(path).catch(() => undefined)
  return isThere && join(await realpath(dirname(path)), basename(path))
}

async function placeOf(path: string): Promise<string | undefined> {
  return (await shareBehind(path)) ?? (await realpath(path).catch(() => undefined))
}
