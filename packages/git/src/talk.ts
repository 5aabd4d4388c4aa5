import type { GitLine } from './gitLine.ts'
import { type GitSetting, settingGiven } from './settings.ts'
import { useOf } from './useOf.ts'

/** What a command says that talks to another repository. */
export interface Talk {
  /** The remote or address first, if it names one. */
  readonly words: readonly string[]
  /** What it sets for a new repository. */
  readonly settings: readonly GitSetting[]
  /** Folders whose hooks and settings a new repository gets. */
  readonly templates: readonly string[]
  /** Options that aren't known to run no program of their own, with what may be their value. */
  readonly unknown: readonly string[]
}

/** Nothing for a command that isn't told by its words with whom it talks. */
export function talkIn(line: GitLine): Talk | undefined {
  const use = useOf(line)
  if (use?.words !== 'server') return undefined
  const { words, paths, values, unknown } = use.given
  const given = (...names: readonly string[]) =>
    values.filter(([name]) => names.includes(name)).map(([, value]) => value)
  return {
    // A remote that stands by itself counts first.
    words: [...words, ...paths, ...given('--repo').slice(-1)],
    settings: given('-c', '--config').map(settingGiven),
    templates: given('--template'),
    unknown: unknown.map(parts => parts.join(' ')),
  }
}
