import type { Source } from './Knowledge.ts'
import { lettersOf, plainWords } from './plainWords.ts'

interface Secret {
  readonly source: Source
  readonly words: string
}

/** A shorter number stands in every second address. */
const SHORTEST = 4
/** A number or code of this length doesn't stand anywhere by chance. */
const LONG_CODE = 8
/** Two or three words that somebody typed are a name; more tell something. */
export const LONG_ENTRY = 24

/** Short texts that tell something all the same. */
export class Secrets {
  /** From files, with the site on whose page one was entered, which knows it. */
  readonly #read: (Secret & { readonly site?: string | undefined })[] = []
  /** From answers that the user passed on, though their questions looked like ones for a secret. */
  readonly #passedOn: (Secret & { isEntered: boolean })[] = []

  /** Codes in a file that holds little else. */
  addFile(text: string, source: Source): void {
    for (const part of partsOf(text)) if (isCode(part)) this.#read.push({ source, words: plainWords(part) })
  }

  addAnswer(answer: string, source: Source): void {
    const parts = answer.split(/\s+/)
    // "I don't have one" tells nothing.
    const isTelling = (part: string) =>
      lettersOf(part).length >= (/\d/.test(part) ? 3 : parts.length > 1 ? 6 : SHORTEST)
    for (const part of parts.filter(isTelling))
      this.#passedOn.push({ source, words: plainWords(part), isEntered: false })
  }

  /** What was entered on a page out of a text. */
  addEntry(entry: string, { words: text, source }: Secret, site: string | undefined): void {
    // Of what a site shows, people look up the names and places.
    const parts = source.knownTo === undefined ? partsOf(entry) : entry.split(/\s+/)
    for (const part of parts) {
      const words = plainWords(part)
      const isTelling =
        isCode(part) || lettersOf(words).length >= LONG_ENTRY || (part === entry && words === text)
      if (isTelling && text.includes(words)) this.#read.push({ source, words, site })
    }
  }

  /** Tells whether that holds an answer, which pages know from then on. */
  noteEntered(entry: string): boolean {
    const entered = this.#passedOn.filter(({ words }) => plainWords(entry).includes(words))
    for (const each of entered) each.isEntered = true
    return entered.length > 0
  }

  /** Those in what a page sends, which knows only what was entered. */
  sentByPage(readings: readonly string[]): readonly Secret[] {
    return foundIn(
      readings,
      this.#passedOn.filter(({ isEntered }) => isEntered),
    )
  }

  /** Those in a question to a service: whoever looks something up names it, but not what may be a password. */
  askedFor(readings: readonly string[]): readonly Secret[] {
    return foundIn(readings, this.#passedOn)
  }

  /** Those that somebody is told, unless their own pages know them. */
  toldTo(site: string, readings: readonly string[]): readonly Secret[] {
    const isKnown = ({ words }: Secret) =>
      this.#read.some(each => each.site === site && each.words.includes(words))
    const unknown = foundIn(readings, this.#read).filter(secret => !isKnown(secret))
    return [...foundIn(readings, this.#passedOn), ...unknown]
  }
}

/** A short one stands there for itself, a longer one also in pieces. */
function foundIn(readings: readonly string[], secrets: readonly Secret[]): readonly Secret[] {
  if (secrets.length === 0) return []
  const all = readings.map(plainWords)
  const letters = all.map(words => words.replaceAll(' ', ''))
  const sent = all.join('')
  return secrets.filter(({ words }) => {
    const own = words.replaceAll(' ', '')
    const isInPieces = own.length >= LONG_CODE && letters.some(each => each.includes(own))
    return sent.includes(words) || sent.includes(` ${own} `) || isInPieces
  })
}

function partsOf(text: string): readonly string[] {
  return [text, ...text.split(/\s+/)]
}

/** Names and words stand in many an address, and so do years and versions. Other numbers and codes tell something. */
function isCode(text: string): boolean {
  const isUsual = /^\s*(?:(?:19|20)\d\d|v?\d+(?:\.\d+)+)\s*$/.test(text)
  return !isUsual && lettersOf(text).length >= SHORTEST && /[\d@$%*!^]/.test(text)
}
