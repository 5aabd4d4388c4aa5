import { numbersIn } from './numbersIn.ts'
import { lettersOf, weightOf } from './plainWords.ts'
import { SharedPieces } from './SharedPieces.ts'

/** Where a text of the user's stands. */
export interface Source {
  /** The file, or in words what else it came from. */
  readonly from: string
  /** The service that told it, and knows it already. */
  readonly service?: string | undefined
  /** It holds short things, which people look up one by one. */
  readonly isList: boolean
}

/** What a text tells of a source. */
export interface Told {
  readonly source: Source
  /** How many letters it shares with it. */
  readonly letters: number
  /** By piece, how much that tells, in letters of a plain text. */
  readonly pieces: ReadonlyMap<string, number>
}

interface KnownNumber {
  readonly source: Source
  readonly tells: number
}

/** A telephone number tells as much as so many letters, and that of a card more than anybody may be told unasked. */
const CONTACT = 30
const MONEY = Number.POSITIVE_INFINITY
/** No single thing of a list is so long. */
const LONGEST_ITEM = 60
const ITEM_SHARE = 1 / 8

/** What somebody knows of the user's, such as an agent, or the pages on which it was entered. */
export class Knowledge {
  readonly #texts = new SharedPieces<Source>()
  readonly #numbers = new Map<string, KnownNumber>()
  readonly #free = new Set<string>()

  /** `letters` are those of the text. */
  add(text: string, letters: string, source: Source): void {
    this.#texts.add(letters, source)
    const { money, contacts } = numbersIn(text)
    for (const number of contacts) this.#numbers.set(number, { source, tells: CONTACT })
    for (const number of money) this.#numbers.set(number, { source, tells: MONEY })
  }

  /** What others know as well, or the user said. */
  addFree(text: string): void {
    this.#texts.add(lettersOf(text))
    const { money, contacts } = numbersIn(text)
    for (const number of [...money, ...contacts]) this.#free.add(number)
  }

  /** Takes from a text what somebody else knows, and gives where that stands. */
  learn(text: string, other: Knowledge): ReadonlySet<Source> {
    const pieces = other.#texts.in(lettersOf(text))
    for (const [source, own] of pieces) for (const piece of own) this.#texts.add(piece, source)
    const numbers = other.#numbersIn(text)
    for (const [number, known] of numbers) this.#numbers.set(number, known)
    return new Set([...pieces.keys(), ...numbers.map(([, { source }]) => source)])
  }

  /** What a text tells, read in the way in which it tells most. */
  toldBy(readings: readonly string[]): readonly Told[] {
    const told = new Map<Source, Told>()
    for (const reading of readings) {
      for (const [source, texts] of this.#texts.in(lettersOf(reading))) {
        const pieces = new Map(texts.map(piece => [piece, tellingOf(piece, source)]))
        const letters = texts.reduce((sum, piece) => sum + weightOf(piece), 0)
        if (letters > (told.get(source)?.letters ?? 0)) told.set(source, { source, letters, pieces })
      }
    }
    for (const [number, { source, tells }] of readings.flatMap(reading => this.#numbersIn(reading))) {
      const { letters = 0, pieces = [] } = told.get(source) ?? {}
      const isMoney = tells === MONEY
      told.set(source, {
        source,
        letters: isMoney ? MONEY : letters,
        pieces: new Map([...pieces, [number, tells]]),
      })
    }
    return [...told.values()]
  }

  #numbersIn(text: string): readonly (readonly [string, KnownNumber])[] {
    const { money, contacts } = numbersIn(text)
    return [...money, ...contacts].flatMap(number => {
      const known = this.#free.has(number) ? undefined : this.#numbers.get(number)
      return known ? [[number, known] as const] : []
    })
  }
}

function tellingOf(piece: string, { isList }: Source): number {
  const weight = weightOf(piece)
  return isList && weight <= LONGEST_ITEM ? weight * ITEM_SHARE : weight
}
