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

  add(text: string, source: Source): void {
    this.#texts.add(lettersOf(text), source)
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

  /** What a text tells, in whichever way it is read. */
  toldBy(readings: readonly string[]): readonly Told[] {
    const told = new Map<Source, Told>()
    const add = (source: Source, letters: number, pieces: readonly (readonly [string, number])[]) => {
      const before = told.get(source)
      told.set(source, {
        source,
        letters: Math.max(letters, before?.letters ?? 0),
        pieces: new Map([...(before?.pieces ?? []), ...pieces]),
      })
    }
    for (const reading of readings) {
      for (const [source, pieces] of this.#texts.in(lettersOf(reading))) {
        const weights = pieces.map(piece => [piece, weightOf(piece)] as const)
        const isItem = (weight: number) => source.isList && weight <= LONGEST_ITEM
        add(
          source,
          weights.reduce((sum, [, weight]) => sum + weight, 0),
          weights.map(([piece, weight]) => [piece, isItem(weight) ? weight * ITEM_SHARE : weight]),
        )
      }
      for (const [number, { source, tells }] of this.#numbersIn(reading)) {
        add(source, tells === MONEY ? MONEY : 0, [[number, tells]])
      }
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
