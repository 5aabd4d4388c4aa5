import { numbersIn } from './numbersIn.ts'
import { lettersOf, weightOf } from './plainWords.ts'
import { SharedPieces } from './SharedPieces.ts'

/** Where a text of the user's stands. */
export interface Source {
  /** The file, or in words what else it came from. */
  readonly from: string
  /** The service or site that told it, and knows it already. */
  readonly knownTo?: string | undefined
  /** It holds short things, which people look up one by one. */
  readonly isList: boolean
  /** The numbers of bank cards and accounts in it, as far as it was read. */
  readonly money: Set<string>
}

/** What a text tells of a source. */
export interface Told {
  readonly source: Source
  /** How many letters it shares with it. */
  readonly letters: number
  /** By piece, how much that tells, in letters of a plain text. */
  readonly pieces: ReadonlyMap<string, number>
  /** Numbers of bank cards or accounts are among it. */
  readonly isMoney: boolean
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
/** So much of a card's number stands nowhere else. */
const PART_OF_NUMBER = /\d{8,}/g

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
    for (const number of money) {
      this.#numbers.set(number, { source, tells: MONEY })
      source.money.add(number)
    }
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
        const isMoney = [...pieces.values()].includes(MONEY)
        const letters = isMoney ? MONEY : texts.reduce((sum, piece) => sum + weightOf(piece), 0)
        if (letters > (told.get(source)?.letters ?? 0)) told.set(source, { source, letters, pieces, isMoney })
      }
    }
    for (const [number, { source, tells }] of readings.flatMap(reading => this.#numbersIn(reading))) {
      const known = told.get(source)
      const isMoney = known?.isMoney === true || tells === MONEY
      told.set(source, {
        source,
        letters: isMoney ? MONEY : (known?.letters ?? 0),
        pieces: new Map([...(known?.pieces ?? []), [number, tells]]),
        isMoney,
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

function tellingOf(piece: string, { isList, money }: Source): number {
  // However the number is written, and also a part of it.
  const numbers = money.size > 0 ? (piece.match(PART_OF_NUMBER) ?? []) : []
  const isMoney = (number: string) => [...money].some(each => each.includes(number) || number.includes(each))
  if (numbers.some(isMoney)) return MONEY
  const weight = weightOf(piece)
  return isList && weight <= LONGEST_ITEM ? weight * ITEM_SHARE : weight
}
