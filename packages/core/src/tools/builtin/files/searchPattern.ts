import { isWindows } from '@velmora/ground'
import { globToFilenameRegExp } from './fileNamePattern.ts'

export interface SearchPattern {
  /** Whether an entry of this folder is looked for. */
  test(name: string, folder: string): boolean
}

/** More alternatives than anybody writes. */
const MAX_ALTERNATIVES = 100

/**
 * What a search looks for: a glob over names, where braces hold alternatives and folders may stand in front, as in
 * "Club/*.{csv,txt}". A word without wildcards is found anywhere in a name.
 */
export function searchPattern(pattern: string): SearchPattern {
  const alternatives = alternativesIn(pattern).map(alternative)
  return { test: (name, folder) => alternatives.some(each => each.test(name, folder)) }
}

function alternative(pattern: string): SearchPattern {
  const parts = pattern.split(SEPARATORS()).filter(part => part !== '' && part !== '.')
  const last = parts.pop() ?? '*'
  const name = globToFilenameRegExp(/[*?]/.test(last) ? last : `*${last}*`)
  const above = parts.map(part => (part === '**' ? undefined : globToFilenameRegExp(part)))
  // Most searches name no folder.
  if (above.every(part => part === undefined)) return name
  return {
    test: (entry, folder) => name.test(entry) && endsIn(folder.normalize().split(SEPARATORS()), above),
  }
}

/** Whether the last folders are those that are wanted; nothing stands for any number of them. */
function endsIn(folders: readonly string[], wanted: readonly (RegExp | undefined)[]): boolean {
  /** How many folders may stand before what has been found. */
  let before = [folders.length]
  for (const part of wanted.toReversed()) {
    const most = Math.max(...before)
    before = part
      ? before.filter(count => part.test(folders[count - 1] ?? '')).map(count => count - 1)
      : Array.from({ length: most + 1 }, (_, count) => count)
    if (before.length === 0) return false
  }
  return true
}

function alternativesIn(pattern: string): readonly string[] {
  const [braces, inside] = /\{([^{}]*,[^{}]*)\}/.exec(pattern) ?? []
  if (braces === undefined || inside === undefined) return [pattern]
  const found: string[] = []
  for (const option of inside.split(',')) {
    if (found.length >= MAX_ALTERNATIVES) break
    found.push(...alternativesIn(pattern.replace(braces, () => option)))
  }
  return found.slice(0, MAX_ALTERNATIVES)
}

const SEPARATORS = () => (isWindows() ? /[\\/]/ : /\//)
