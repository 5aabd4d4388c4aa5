import { isThing } from './addressMeaning.ts'
import { type Deed, deedsOf } from './commands.ts'
import { SEARCH } from './words/index.ts'

/** What is known of a command beside its own words. */
export interface CommandSetting {
  /** It is said, and not only where something is sent to. Pages also send to where they are shown, such as "/view-order". */
  readonly isSaid?: boolean
  /** It names one thing by its number. */
  readonly isAboutOne?: boolean
  /** Nothing is sent with it. */
  readonly isOnlyAsked?: boolean
  /** It is sent while a field is filled in, or left. */
  readonly isFilling?: boolean
  /** The page never hears of an answer. */
  readonly isUnanswered?: boolean
  /** It says no more than where the page left off. */
  readonly isBare?: boolean
  /** It brings something that was typed, as no visit is counted and no sign of life is given. */
  readonly isTyped?: boolean
}

/**
 * Whether what a page tells its server to do is known to change nothing, or only a draft: "getStatus", "torrent-get",
 * "autosave". "getOrCreate" and "search-index-rebuild" may.
 */
export function isHarmlessCommand(words: readonly string[], setting: CommandSetting): boolean {
  const { isSaid = false, isAboutOne = false, isOnlyAsked = false, isFilling = false } = setting
  const { isUnanswered = false, isBare = false, isTyped = false } = setting
  const whole = words.join(' ')
  const [first = '', second = ''] = words
  const ends = [first, words.at(-1) ?? '']
  const isWriting = (word: string) => mayWrite(word) && !(isUnanswered && does(word, 'counts unanswered'))

  if (does(whole, 'lives')) return !isTyped
  if (words.some(word => JOINTS.includes(word))) return false
  if (words.some(word => does(word, 'drafts')))
    return words.every(word => does(word, 'drafts') || does(word, 'keeps') || !isWriting(word))
  if (gets(first)) return !words.some(isGrave)
  if (words.some(isWriting)) return false

  if (isUnanswered && words.some(word => deedsOf(word).length > 0)) return !isTyped
  if (!isSaid && words.some(word => does(word, 'counts'))) return !isTyped
  if (ends.some(word => does(word, 'polls'))) return (isOnlyAsked || isBare) && !isTyped
  if (ends.some(word => does(word, 'checks'))) {
    // "Check in" does something.
    const isAsked = isOnlyAsked || does(first, 'reads') || (isFilling && !isAboutOne)
    return !JOURNEYS.includes(second) && isAsked
  }
  if (ends.some(word => does(word, 'reads')) || isSearch(words)) return true
  return isSaid && (words.at(-1) === 'get' || readsIfSaid(words, isAboutOne))
}

const JOINTS = ['or', 'and', 'then']
const JOURNEYS = ['in', 'out']

function readsIfSaid(words: readonly string[], isAboutOne: boolean): boolean {
  const [first = ''] = words
  const whole = words.join(' ')
  const isAlone = does(whole, 'reads alone') || does(whole, 'lists')
  const isList = does(first, 'lists') && isThing(words.at(-1) ?? '')
  return does(first, 'reads if said') || (isAlone && !isAboutOne) || isList
}

export function isSearch(words: readonly string[]): boolean {
  const last = words.at(-1) ?? ''
  return !words.some(mayWrite) && last !== 'query' && (does(last, 'reads') || SEARCH(last))
}

/** Whether a word of a command may change something. */
export function mayWrite(word: string): boolean {
  return deedsOf(word).some(({ cls }) => cls) && !isThing(word)
}

/** What "getOrders" gets is no command. */
function isGrave(word: string): boolean {
  return deedsOf(word).some(({ asLink }) => asLink === 'does') && !isThing(word)
}

function does(word: string, sent: Deed['sent']): boolean {
  return deedsOf(word).some(deed => deed.sent === sent)
}

/** "getunread", but not "getraenke", by which a German café takes orders. */
function gets(word: string): boolean {
  const got = word.startsWith('get') ? word.slice(3) : undefined
  return got !== undefined && (got === '' || isThing(got) || deedsOf(got).length > 0)
}
