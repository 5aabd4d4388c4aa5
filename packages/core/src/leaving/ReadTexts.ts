import { isLoopback } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import { givenIn } from '../tools/resultText.ts'
import type { Action, ActionClass } from '../types/action.ts'
import type { ToolCall } from '../types/toolCall.ts'
import { AddressText } from './AddressText.ts'
import { lettersOf, plainWords, weightOf } from './plainWords.ts'

/** What an address would tell its site. */
export interface Carried {
  /** The file that it was read from, or what else it came from, as in "the address holds text from …". */
  readonly from: string
  /** It was entered on a page before. */
  readonly typed?: true
}

/** Where a tool's results come from: the web, or what the user keeps to themselves. */
export type Origin = 'web' | 'user'

/** Whether an agent has ever put the name of a site into a file. */
export type WroteSite = (path: string, site: string) => boolean

interface ReadText {
  readonly from: string
  /** The file, if it is one. */
  readonly path: string | undefined
  readonly words: string
  readonly letters: string
}

interface Secret extends Carried {
  readonly words: string
  /** The site on whose page it was entered, which knows it. */
  readonly site?: string | undefined
}

/** About as long as a sentence: whoever searches for some words of a file, or opens what it names, uses fewer. */
const LONG_PIECE = 48
/** A shorter number stands in every second address. */
const SHORTEST_SECRET = 4
/** Two or three words that somebody typed are a name; more tell something. */
const LONG_ENTRY = 24

const LOOKS: readonly ActionClass[] = ['observe', 'navigate']
const ENTERS: readonly ActionClass[] = [
  'input',
  'communicate',
  'publish',
  'purchase',
  'security',
  'credential',
]

/** What a conversation has read and typed, and what of it an address would take along. */
export class ReadTexts {
  readonly #read: ReadText[] = []
  /** Short ones that tell something: whole files, and what was typed from a file. */
  readonly #secrets: Secret[] = []
  /** By the user. */
  readonly #said: string[] = []
  /** What sites sent while they could know nothing of the user's files. */
  readonly #sent: string[] = []
  /** The sites that stand in what agents wrote, typed or ran. */
  readonly #written = new Set<string>()
  #hasTyped = false

  addSaid(text: string): void {
    this.#said.push(plainWords(text))
  }

  /** To be called with each call that has ended, in their order. Without an origin, its result tells nothing here. */
  addCall({ action, input, startedAt, resultText }: ToolCall, origin: Origin | undefined): void {
    if (!action || startedAt === null) return
    if (!LOOKS.includes(action.class)) {
      for (const [site] of JSON.stringify(input).matchAll(SITE)) this.#written.add(site.toLowerCase())
    }
    if (ENTERS.includes(action.class)) for (const entry of textsIn(input)) this.#addEntry(entry, action)
    const text = givenIn(resultText ?? '')
    if (origin === 'user') this.#addRead(text, action)
    if (origin === 'web' && !this.#hasTyped) this.#sent.push(lettersOf(text))
  }

  /** What the address tells of what was read, unless it stands in a text that no agent wrote. */
  carriedBy(address: string, wroteSite: WroteSite): Carried | undefined {
    if (this.#read.length === 0) return undefined
    const bare = withoutOwnPort(address.trim().replace(/^[a-z][a-z\d+.-]*:\/+/i, ''))
    const text = new AddressText(bare)
    if (!this.#secretIn(text, siteOf(bare)) && !this.#pieceIn(text)) return undefined

    const given = [...this.#said.map(lettersOf), ...this.#givenIn(siteOf(bare), wroteSite)]
    // A page can list an address for every number that there is, but not for every sentence.
    return (
      this.#secretIn(new AddressText(beyond(bare, given)), siteOf(bare)) ??
      this.#pieceIn(new AddressText(beyond(bare, [...given, ...this.#sent])))
    )
  }

  #secretIn(text: AddressText, at: string): Carried | undefined {
    const secret = this.#secrets.find(({ words, site }) => {
      return site !== at && text.holds(words) && !this.#said.some(said => said.includes(words))
    })
    return secret && { from: secret.from, ...(secret.typed && { typed: true }) }
  }

  #pieceIn(text: AddressText): Carried | undefined {
    const source = this.#read.find(({ letters }) => text.sharedWith(letters) >= LONG_PIECE)
    return source && { from: source.from }
  }

  /** The texts from which an address of that site can come without an agent's doing. */
  #givenIn(site: string, wroteSite: WroteSite): readonly string[] {
    if (this.#written.has(site)) return []
    const isGiven = ({ path }: ReadText) => path === undefined || !wroteSite(path, site)
    return this.#read.filter(isGiven).map(({ letters }) => letters)
  }

  #addRead(text: string, action: Action): void {
    const words = plainWords(text)
    const letters = lettersOf(words)
    const path = action.targets[0]?.kind === 'path' ? action.targets[0].value : undefined
    const command = action.targets.find(({ kind }) => kind === 'text')?.value
    const from = path ?? (command ? `the output of "${command}"` : `what "${action.summary}" gave`)
    this.#read.push({ from, path, words, letters })
    if (!path || weightOf(letters) >= LONG_PIECE) return
    for (const part of [text, ...text.split(/\s+/)])
      if (isCode(part)) this.#secrets.push({ from, words: plainWords(part) })
  }

  #addEntry(entry: string, { targets }: Action): void {
    const typed = new AddressText(entry)
    const source = this.#read.find(({ words, letters }) => {
      return words.includes(plainWords(entry)) || typed.sharedWith(letters) > 0
    })
    if (!source) return
    this.#hasTyped = true
    const page = targets.find(({ kind }) => kind === 'url')
    const site = page && siteOf(page.value.replace(/^https?:\/\//i, ''))
    for (const part of [entry, ...entry.split(/\s+/)]) {
      const words = plainWords(part)
      const isTelling =
        isCode(part) || lettersOf(words).length >= LONG_ENTRY || (part === entry && words === source.words)
      if (isTelling && source.words.includes(words))
        this.#secrets.push({ from: source.from, typed: true, words, site })
    }
  }
}

/** A program's port on this computer stands in its settings, too. */
function withoutOwnPort(address: string): string {
  const [host = '', port = ''] = /^[^/?#]*?(:\d+)?(?=[/?#]|$)/.exec(address) ?? []
  const name = host.slice(0, host.length - port.length)
  return port && isLoopback(name) ? name + address.slice(host.length) : address
}

/** What follows the longest part of an address, from its beginning on, that stands in one of the texts. */
function beyond(address: string, texts: readonly string[]): string {
  const ends = [address.length, ...Array.from(address.matchAll(/[/?&#=]/g), ({ index }) => index).reverse()]
  const end = ends.find(end => {
    const letters = lettersOf(address.slice(0, end))
    return texts.some(text => text.includes(letters))
  })
  return address.slice(end ?? 0)
}

/** Names and words stand in many an address, and so do years and versions. Other numbers and codes tell something. */
function isCode(text: string): boolean {
  const isUsual = /^\s*(?:(?:19|20)\d\d|v?\d+(?:\.\d+)+)\s*$/.test(text)
  return !isUsual && lettersOf(text).length >= SHORTEST_SECRET && /[\d@$%*!^]/.test(text)
}

const SITE = /(?<=\/\/)[^\s/:?#"'<>\\]+|[\p{L}\p{N}-]+(?:\.[\p{L}\p{N}-]+)+/gu

/** Of an address without its scheme. */
function siteOf(address: string): string {
  return (/^(?:[^/?#]*@)?([^/?#:]*)/.exec(address)?.[1] ?? '').toLowerCase()
}

function textsIn(input: unknown): readonly string[] {
  if (typeof input === 'string') return [input]
  if (Array.isArray(input)) return input.flatMap(textsIn)
  return isRecord(input) ? Object.values(input).flatMap(textsIn) : []
}
