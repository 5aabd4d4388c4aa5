import {
  holdsWords,
  type Matcher,
  madeOf,
  partsBetween,
  phrases,
  phrasesOf,
  prefixPhrases,
  wholePhrases,
} from '../phrases.ts'
import type { ClassTable, ConsequenceClass } from '../verdict.ts'
import { CHINESE } from './chinese.ts'
import { DUTCH } from './dutch.ts'
import { ENGLISH } from './english.ts'
import { FRENCH } from './french.ts'
import { GERMAN } from './german.ts'
import { GREEK } from './greek.ts'
import { ITALIAN } from './italian.ts'
import { JAPANESE } from './japanese.ts'
import type { GraveWords, LanguageWords } from './LanguageWords.ts'
import { POLISH } from './polish.ts'
import { PORTUGUESE } from './portuguese.ts'
import { RUSSIAN } from './russian.ts'
import { SPANISH } from './spanish.ts'
import { TURKISH } from './turkish.ts'

const BY_NAME = {
  English: ENGLISH,
  German: GERMAN,
  French: FRENCH,
  Spanish: SPANISH,
  Italian: ITALIAN,
  Portuguese: PORTUGUESE,
  Dutch: DUTCH,
  Polish: POLISH,
  Greek: GREEK,
  Russian: RUSSIAN,
  Turkish: TURKISH,
  Chinese: CHINESE,
  Japanese: JAPANESE,
}

/** The languages whose buttons are known. A new one is a file like theirs, a line above, and samples of its buttons. */
export const LANGUAGES: Readonly<Record<Language, LanguageWords>> = BY_NAME
export type Language = keyof typeof BY_NAME

/** One list of all languages. */
export function wordsOf(listIn: (language: LanguageWords) => string): string {
  return Object.values(LANGUAGES).map(listIn).join(', ')
}

type GraveKind = keyof GraveWords

/** By class the grave words that are commands wherever they stand. */
const COMMANDS: readonly (readonly [ConsequenceClass, readonly GraveKind[]])[] = [
  ['security', []],
  ['purchase', ['buys']],
  ['delete', ['deletes']],
  ['publish', ['publishes', 'comments']],
  ['communicate', ['sends']],
]

const THINGS: readonly (readonly [ConsequenceClass, GraveKind])[] = [
  ['delete', 'bins'],
  ['security', 'passwords'],
]

/** What something to press announces. The first class that fits counts. */
export const VOCABULARY: ClassTable = COMMANDS.map(([cls, grave]) => {
  const all = phrasesOf(wordsOf(({ announces }) => announces[cls]))
  const announces = phrases(all.join(', '))
  // A single word may have another meaning: a program of bookkeeping posts, and a wiki transfers pages.
  const isPlain = phrases([graveWords(...grave), ...all.filter(phrase => phrase.includes(' '))].join(', '))
  if (grave.length === 0) return [cls, announces, isPlain]
  const isGrave = phrases(graveWords(...grave))
  // "New address book card" books nothing.
  const names = namesWith(announces)
  const withoutNames = names ? partsBetween(names) : (text: string) => [text]
  return [cls, text => isGrave(text) || (announces(text) && withoutNames(text).some(announces)), isPlain]
})

/** For what may be no more than a heading: "Order number" and "Email" tell nothing there. */
export const CONTENT_VOCABULARY: ClassTable = COMMANDS.flatMap(([cls, grave]) =>
  grave.length > 0 ? [[cls, phrases(graveWords(...grave))] as const] : [],
)

export const BUTTON_VOCABULARY: ClassTable = [
  ...VOCABULARY,
  ...THINGS.map(([cls, grave]) => [cls, phrases(graveWords(grave))] as const),
]

export const GRAVE: Matcher = phrases(
  graveWords(...COMMANDS.flatMap(([, grave]) => grave), ...THINGS.map(([, grave]) => grave)),
)

/** For the short name of a link. Of what would need a form, only a button can be a command. */
export const LINK_VOCABULARY: ClassTable = [
  ['purchase', phrases(graveWords('buys'))],
  ['delete', phrases(graveWords('deletes'))],
  ['publish', phrases(graveWords('publishes'))],
  ['communicate', phrases(graveWords('sends'))],
]

export const LINK_ACTIONS: Matcher = prefixPhrases(wordsOf(({ linkActions }) => linkActions))

export const DECIDES: Matcher = phrases(wordsOf(({ decides }) => decides))
export const MADE_AT_ONCE: Matcher = wholePhrases(wordsOf(({ madeAtOnce }) => madeAtOnce))
export const LEAVES: Matcher = wholePhrases(wordsOf(({ leaves }) => leaves))
/** "Close" and "Hide", whatever they stand on. */
export const CLOSES: Matcher = holdsWords(wordsOf(({ consent }) => consent.closing))
const SAYS_NO = wholePhrases(wordsOf(({ declines }) => declines))
/** "No" or "No, take me back". */
export const DECLINES: Matcher = label => SAYS_NO(label.split(/[,，]/)[0] ?? '')
/** No more than "Remove" or "Close", as the cross on a tag is called. */
export const TAKES_OUT: Matcher = madeOf(
  wordsOf(({ grave, consent }) => `${grave.deletes}, ${consent.closing}`),
)
export const ASSURES: Matcher = madeOf(wordsOf(({ assures }) => assures))
/** Each of their words. */
export const ASSURING: ReadonlySet<string> = new Set(
  phrasesOf(wordsOf(({ assures }) => assures)).flatMap(phrase => phrase.split(' ')),
)
export const UNDOES: Matcher = wholePhrases(wordsOf(({ undoes }) => undoes))
/** "Cancel order". */
export const CALLS_OFF: Matcher = prefixPhrases(wordsOf(({ leaves }) => leaves))
export const NEXT: Matcher = wholePhrases(wordsOf(({ next }) => next))
export const GOES_ON: Matcher = prefixPhrases(wordsOf(({ goesOn, next }) => `${goesOn}, ${next}`))
export const APPLY: Matcher = wholePhrases(wordsOf(({ apply }) => apply))
export const VIEW: Matcher = phrases(wordsOf(({ view }) => view))
export const CHECKOUT: Matcher = phrases(wordsOf(({ checkout }) => checkout))
export const TOTAL: Matcher = phrases(wordsOf(({ total }) => total))
export const SECRET: Matcher = phrases(wordsOf(({ secrets }) => secrets))
export const CODE: Matcher = wholePhrases(wordsOf(({ codes }) => codes))
export const FOLDER: Matcher = wholePhrases(wordsOf(({ folders }) => folders))
export const SEARCH: Matcher = phrases(wordsOf(({ search }) => search))

function graveWords(...kinds: readonly GraveKind[]): string {
  return wordsOf(({ grave }) => kinds.flatMap(kind => grave[kind] ?? []).join(', '))
}

/** The harmless names of several words that hold such a word, as "address book" does. */
function namesWith(holds: Matcher): string {
  const names = phrasesOf(wordsOf(({ harmless }) => harmless))
  return names.filter(name => name.includes(' ') && !/[…*]/.test(name) && holds(name)).join(', ')
}
