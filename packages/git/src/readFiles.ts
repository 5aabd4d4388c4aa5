import { lstat, realpath } from 'node:fs/promises'
import { shareBehind, systemPath } from '@velmora/ground'
import { type GitLine, valuesOf } from './gitLine.ts'
import { settingGiven } from './settings.ts'
import { isLook, placesIn, type Use, useOf } from './useOf.ts'

/**
 * Where the files really are that a command reads as they are now, since it can show or keep what they hold. What isn't
 * there is something else, such as a version or a message.
 */
export async function readFiles(line: GitLine, folder: string): Promise<readonly string[]> {
  const { resolve } = systemPath()
  const use = useOf(line)
  const shown = use?.words === 'shown' ? placesIn(use) : []
  const named = isLook(line) ? [] : [...(use ? namedBy(use) : anyOf(line.rest)), ...setBy(line)]
  const places = await Promise.all([
    ...shown.map(name => placeOfShown(resolve(folder, name))),
    // With such a sign a file may be missing.
    ...named.map(name => placeOf(resolve(folder, name.replace(/^:\(optional\)/, '')))),
  ])
  return places.filter(place => place !== undefined)
}

function namedBy(use: Use): readonly string[] {
  const { files, unknown } = use.given
  // Only options of a program on a server are unknown there.
  const ofUnknown = use.words === 'server' ? [] : unknown.flatMap(anyOf)
  return [...files, ...ofUnknown, ...(use.words === 'files' ? placesIn(use) : [])]
}

/** Whatever could be a file, in every way in which an option can name one. */
function anyOf(args: readonly string[]): readonly string[] {
  return args.flatMap(arg => (arg.startsWith('-') ? valuesIn(arg) : [arg]))
}

/** Letters can stand together, and the value behind any of them. */
function valuesIn(option: string): readonly string[] {
  if (option.startsWith('--')) return option.includes('=') ? [option.slice(option.indexOf('=') + 1)] : []
  return [...option.slice(1)].map((_, index) => option.slice(index + 2)).filter(Boolean)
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
