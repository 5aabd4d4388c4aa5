import { domainToUnicode } from 'node:url'
import { plainWords, weightOf } from './plainWords.ts'

/** Pieces are looked up by their first letters. */
const KEY = 6
/** Shorter pieces are words that any two texts have in common. */
const SHORTEST_PIECE = 12
/** A number or code of this length doesn't stand anywhere by chance. */
const LONG_CODE = 8

/** What can be read in an address: as it stands, cut into its parts, and in the codes that programs put texts into. */
export class AddressText {
  /** One for each way of reading it. No piece reaches from one into the next. */
  readonly #letters: readonly string[]
  readonly #words: string
  readonly #places = new Map<string, [reading: number, at: number][]>()

  /** Takes an address from its host on, or any end of one. */
  constructor(address: string) {
    const readings = readingsOf(address).map(plainWords)
    this.#words = readings.join('')
    this.#letters = readings.map(reading => reading.replaceAll(' ', ''))
    for (const [reading, letters] of this.#letters.entries()) {
      for (let at = 0; at + KEY <= letters.length; at++) {
        const key = letters.slice(at, at + KEY)
        const places = this.#places.get(key)
        if (places) places.push([reading, at])
        else this.#places.set(key, [[reading, at]])
      }
    }
  }

  /** How much of the address stands in a text of letters, in pieces that are no single words. */
  sharedWith(letters: string): number {
    const shared = new Map<number, Uint8Array>()
    for (let at = 0; at + KEY <= letters.length; at += KEY) {
      for (const [reading, place] of this.#places.get(letters.slice(at, at + KEY)) ?? []) {
        const own = this.#letters[reading] ?? ''
        const marks = shared.get(reading) ?? new Uint8Array(own.length)
        if (marks[place]) continue
        let before = 0
        while (before < Math.min(at, place) && letters[at - before - 1] === own[place - before - 1]) before++
        let behind = KEY
        while (place + behind < own.length && letters[at + behind] === own[place + behind]) behind++
        const piece = own.slice(place - before, place + behind)
        if (weightOf(piece) < SHORTEST_PIECE) continue
        shared.set(reading, marks.fill(1, place - before, place + behind))
      }
    }
    const weights = Array.from(shared, ([reading, marks]) => {
      const own = this.#letters[reading] ?? ''
      return weightOf([...marks].map((mark, at) => (mark ? own[at] : '')).join(''))
    })
    return Math.max(0, ...weights)
  }

  /** Whether a short text stands there for itself, or in pieces where it is too long for chance. */
  holds(words: string): boolean {
    const letters = words.replaceAll(' ', '')
    return (
      this.#words.includes(words) ||
      (letters.length >= LONG_CODE && this.#letters.some(own => own.includes(letters)))
    )
  }
}

function readingsOf(address: string): readonly string[] {
  const host = /^[^/?#]*/.exec(address)?.[0] ?? ''
  const plain = withoutEscapes((domainToUnicode(host) || host) + address.slice(host.length))
  // The names of parameters stand between the pieces of a text that was cut.
  const parts = plain.replace(/([?&#])[^/?&#=]*=/g, '$1').split(/[/?&#]/)
  const codes = [...(plain.match(/[\w+/-]{12,}/g) ?? []), parts.join('')]
  return [plain, parts.join(' '), codes.map(fromBase64).join(' '), codes.map(fromHex).join(' ')]
}

/** Texts within addresses within addresses are escaped more than once. */
function withoutEscapes(text: string, depth = 3): string {
  const plain = text.replace(/(?:%[\da-f]{2})+/gi, bytes =>
    Buffer.from(bytes.replaceAll('%', ''), 'hex').toString(),
  )
  return plain === text || depth === 0 ? plain : withoutEscapes(plain, depth - 1)
}

/** Nobody knows where the code begins, but there are only four ways to read it. */
function fromBase64(code: string): string {
  const signs = code
    .replaceAll('-', '+')
    .replaceAll('_', '/')
    .replace(/[^\w+/]/g, '')
  return [0, 1, 2, 3].map(from => Buffer.from(signs.slice(from), 'base64').toString()).join(' ')
}

function fromHex(code: string): string {
  const runs = code.match(/[\da-f]{8,}/gi) ?? []
  return runs.flatMap(run => [run, run.slice(1)].map(each => Buffer.from(each, 'hex').toString())).join(' ')
}
