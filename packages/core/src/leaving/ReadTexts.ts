import { defaultRedactor, isLoopback } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import { givenIn } from '../tools/resultText.ts'
import type { Action, ActionClass, Leaving } from '../types/action.ts'
import type { ToolCall } from '../types/toolCall.ts'
import { Decisions } from './Decisions.ts'
import { isOneSite } from './isOneSite.ts'
import { Knowledge, type Source, type Told } from './Knowledge.ts'
import { lettersOf, plainWords, weightOf } from './plainWords.ts'
import { readingsOf } from './readingsOf.ts'
import { LONG_ENTRY, Secrets } from './Secrets.ts'

/** What sends something. */
type Sender =
  /** An address that is opened. Others may have written it. */
  | 'address'
  /** A page, which knows what was entered on pages, and nothing else of the user's. */
  | 'page'
  /** A program that an agent wrote. */
  | 'program'
  /** What a search engine is asked for. */
  | 'search'
  /** A question to a service that the user connected. */
  | 'question'

/** What is about to go to somebody. */
export interface Sending {
  /** Who gets it: a site by its host, or a service by its name. */
  readonly to: string
  readonly text: string
  readonly by: Sender
  /** The site whose page made the address, such as that of a link, out of what it shows anyway. */
  readonly madeOn?: string | undefined
  /** What a step writes on a page, where the user would be asked about that anyway: the question then names its file. */
  readonly written?: readonly string[]
}

/**
 * Where a tool's results come from: the web, the user's own files, a service that knows them, or a site on which the user is
 * signed in.
 */
export type Origin = 'web' | 'user' | { readonly service: string } | { readonly site: string }

/** Whether an agent has ever put the name of a site into a file. */
export type WroteSite = (path: string, site: string) => boolean

interface ReadText {
  readonly source: Source
  /** The file, if it is one. */
  readonly path: string | undefined
  readonly text: string
  readonly words: string
  readonly letters: string
}

/**
 * How much may go unasked, at once and in sum, in letters. Of an address, that is less than a sentence; of a search, as
 * much as a name, a title or a few words in a row have.
 */
const LIMITS: Readonly<Record<Sender, readonly [atOnce: number, inSum: number]>> = {
  address: [48, 160],
  page: [96, 160],
  program: [96, 160],
  search: [60, 360],
  question: [144, 480],
}
/** What tells little one by one, such as the names in a list, may go together up to so many times that. */
const TOGETHER = 1.5
/** About as long as a sentence. */
const LONG_PIECE = 48
/** As many letters may be left out between two parts of it. */
const LEFT_OUT = 12
/** Of a command, as many characters as one reads in a question. */
const MAX_NAMED = 60
/** Some sentences. */
const MOST_LATELY = 500

const LOOKS: readonly ActionClass[] = ['observe', 'navigate']
const ENTERS: readonly ActionClass[] = [
  'input',
  'communicate',
  'publish',
  'purchase',
  'security',
  'credential',
]

/**
 * What a conversation has read of the user's, and what of it would leave. One rule for all ways out: whatever sends
 * something asks it first.
 */
export class ReadTexts {
  readonly #read: ReadText[] = []
  readonly #agents = new Knowledge()
  readonly #pages = new Knowledge()
  /** The steps whose entries pages know. */
  readonly #entered = new Set<string>()
  readonly #secrets = new Secrets()
  readonly #decisions = new Decisions()
  /** By the user. */
  readonly #said: string[] = []
  /** The sites that stand in what agents wrote, typed or ran. */
  readonly #written = new Set<string>()
  #hasSecrets = false
  /** A page could since give back what it was told. */
  #hasTyped = false
  #arePagesTold = false
  /** What has gone already, by its source and receiver: how much each piece told. */
  readonly #gone = new Map<string, ReadonlyMap<string, number>>()
  /** What each receiver got last: a page can send each letter by itself. */
  readonly #lately = new Map<string, string>()

  addSaid(text: string): void {
    this.#decisions.forgetRefused()
    this.#said.push(plainWords(text))
    this.#agents.addFree(text)
  }

  /** The user passed it on, though it could be a secret: no site gets it unasked. */
  addPassedOn(answer: string): void {
    const from = `your answer "${defaultRedactor.beginningOf(answer, MAX_NAMED, '…')}"`
    this.#secrets.addAnswer(answer, { from, isList: false, money: new Set() })
    this.#hasSecrets = true
  }

  /** To be called with each call that has ended, in their order. Without an origin, its result tells nothing here. */
  addCall(call: ToolCall, origin: Origin | undefined): void {
    const { action, input, startedAt, resultText } = call
    if (!action || startedAt === null) return
    if (!LOOKS.includes(action.class)) {
      for (const text of textsIn(input))
        for (const [site] of text.matchAll(SITE)) this.#written.add(receiverOf(site))
    }
    this.addEntry(call)
    const text = givenIn(resultText ?? '')
    if (origin === 'web' && !this.#hasTyped) this.#agents.addFree(text)
    else if (origin && origin !== 'web') this.#addRead(text, action, origin)
  }

  agree(leaves: Leaving): void {
    this.#decisions.agree(leaves)
  }

  /** Until the user says something, they aren't asked about the same once more. */
  refuse(leaves: Leaving): void {
    this.#decisions.refuse(leaves)
  }

  /** What a step enters on a page, which may send it on before the step has ended. */
  addEntry({ id, action, input }: Pick<ToolCall, 'id' | 'action' | 'input'>): void {
    if (!action || !ENTERS.includes(action.class) || this.#entered.has(id)) return
    this.#entered.add(id)
    for (const entry of textsIn(input)) this.#addEntry(entry, action)
  }

  /** What would leave. The user is asked once for each source and receiver: from then on, it is agreed. */
  leaving(sending: Sending, wroteSite: WroteSite): Leaving | undefined {
    const { to, by, written } = sending
    const knowsNothing = this.#read.length === 0 && !this.#hasSecrets
    if (knowsNothing || isLoopback(to) || (by === 'page' && !this.#arePagesTold)) return undefined
    const told = by === 'address' ? this.#toldByAddress(sending, wroteSite) : this.#toldBy(sending)
    const isAgreed = (each: Holding) => this.#decisions.isAgreed(leavingOf(each, to))
    const agreed = told.filter(isAgreed)
    // The same may stand in several files.
    const isKnown = ({ pieces, isMoney }: Told) => {
      const known = agreed.flatMap(each => (each.isMoney || !isMoney ? [...each.pieces.keys()] : []))
      return [...pieces.keys()].every(piece => known.some(each => each.includes(piece)))
    }
    const unasked = told.filter(each => !isAgreed(each) && !isKnown(each))
    const [atOnce, inSum] = LIMITS[by === 'search' && isFromProgram(sending.text) ? 'question' : by]
    const tooMuch = unasked.find(each => {
      const { letters, pieces } = each
      const isLong = letters >= atOnce * (by === 'address' ? 1 : TOGETHER) || sumOf(pieces) >= atOnce
      const isNamed = written !== undefined && [...pieces.values()].some(tells => tells >= LONG_ENTRY)
      const gone = this.#goneWith(each, to)
      return isLong || isNamed || sumOf(gone) >= inSum || this.#isSentence(each, gone, atOnce)
    })
    if (tooMuch) {
      const hasMore = !tooMuch.isMoney && tooMuch.source.money.size > 0
      const leaves = leavingOf(tooMuch, to)
      return {
        ...leaves,
        ...(hasMore && { money: 'stays' }),
        ...(this.#decisions.isRefused(leaves) && { isRefused: true }),
      }
    }
    for (const each of unasked)
      this.#gone.set(pairOf({ from: each.source.from, to }), this.#goneWith(each, to))
    const covers = written ? this.#holding(written).find(isAgreed) : agreed[0]
    return covers && { from: covers.source.from, to, isAgreed: true }
  }

  /** Where what a step writes was read. A page also sends what was written before, which says nothing of that. */
  #holding(written: readonly string[]): readonly Holding[] {
    const isWhole = ({ words }: ReadText) => written.every(text => words.includes(plainWords(text)))
    return written.length > 0 ? [...this.#agents.toldBy(written), ...this.#read.filter(isWhole)] : []
  }

  /** What has gone there of a source, together with what would go now. */
  #goneWith({ source: { from }, pieces }: Told, to: string): ReadonlyMap<string, number> {
    return new Map([...(this.#gone.get(pairOf({ from, to })) ?? []), ...pieces])
  }

  /** Whether a sentence has gone in parts. */
  #isSentence({ source, pieces }: Told, gone: ReadonlyMap<string, number>, atOnce: number): boolean {
    if (gone.size < 2 || sumOf(gone) < atOnce) return false
    // There may be many long texts, few of which hold what goes now.
    const hasPart = ({ letters }: ReadText) => [...pieces.keys()].some(piece => letters.includes(piece))
    return this.#read.some(
      each => each.source === source && hasPart(each) && mostTogether(each, gone) >= atOnce,
    )
  }

  /** Not by an address that the user or a file of theirs names, as long as no agent wrote of its site. */
  #toldByAddress(sending: Sending, wroteSite: WroteSite): readonly Told[] {
    const { to, text } = sending
    const told = this.#toldBy(sending)
    if (told.length === 0) return told
    const given = this.#read.filter(({ source, path }) => {
      const isFound = told.some(each => each.source === source)
      return isFound && !this.#written.has(to) && (path === undefined || !wroteSite(path, to))
    })
    const texts = [...this.#said.map(lettersOf), ...given.map(({ letters }) => letters)]
    return this.#toldBy({ ...sending, text: beyond(text, texts) })
  }

  #toldBy({ to, text, by, madeOn = to }: Sending): readonly Told[] {
    const readings = readingsOf(text, by === 'address')
    const told = by === 'page' ? this.#toldByPage(readings, to) : this.#agents.toldBy(readings)
    const isSaid = (words: string) => this.#said.some(said => said.includes(words))
    return [
      ...told.filter(({ source }) => !isKnownTo(source, to) && !isKnownTo(source, madeOn)),
      ...this.#secretsIn(readings, to, by).flatMap(({ source, words }) =>
        isSaid(words) ? [] : { source, letters: WHOLE, pieces: new Map([[words, WHOLE]]), isMoney: false },
      ),
    ]
  }

  #toldByPage(readings: readonly string[], to: string): readonly Told[] {
    const [, parts = ''] = readings
    const lately = (this.#lately.get(to) ?? '') + lettersOf(parts).slice(-MOST_LATELY)
    this.#lately.set(to, lately.slice(-MOST_LATELY))
    return this.#pages.toldBy([...readings, lately])
  }

  #secretsIn(readings: readonly string[], to: string, by: Sender): ReturnType<Secrets['toldTo']> {
    if (by === 'page') return this.#secrets.sentByPage(readings)
    return by === 'question' || by === 'search'
      ? this.#secrets.askedFor(readings)
      : this.#secrets.toldTo(to, readings)
  }

  #addRead(text: string, action: Action, origin: Exclude<Origin, 'web'>): void {
    const path = action.targets[0]?.kind === 'path' ? action.targets[0].value : undefined
    const from = path ?? sourceName(action, origin)
    const words = plainWords(text)
    const letters = words.replaceAll(' ', '')
    const known = this.#read.filter(each => each.source.from === from)
    if (known.some(each => each.letters === letters)) return
    const knownTo = origin === 'user' ? undefined : 'site' in origin ? origin.site : origin.service
    const own = { from, knownTo, isList: isList(text), money: known[0]?.source.money ?? new Set<string>() }
    // A site shows a list of mails, and then one of them.
    const source = known.find(each => each.source.isList === own.isList)?.source ?? own
    this.#read.push({ source, path, text, words, letters })
    this.#agents.add(text, letters, source)
    if (path && weightOf(letters) < LONG_PIECE) this.#secrets.addFile(text, source)
  }

  #addEntry(entry: string, { targets }: Action): void {
    const page = targets.find(({ kind }) => kind === 'url')
    const site = page && receiverOf(page.value)
    const sources = this.#pages.learn(entry, this.#agents)
    if (this.#secrets.noteEntered(entry) || sources.size > 0) this.#arePagesTold = true
    const own = plainWords(entry)
    // What a site has shown, it can give back anyway.
    const isNew = (source: Source) => site === undefined || !isKnownTo(source, site)
    const read = this.#read.find(
      ({ words, source }) => isNew(source) && (words.includes(own) || sources.has(source)),
    )
    if (!read) return
    this.#hasTyped = true
    this.#arePagesTold = true
    this.#secrets.addEntry(entry, read, site)
  }
}

type Holding = Pick<Told, 'source'> & Partial<Pick<Told, 'isMoney'>>

function sourceName({ targets, summary }: Action, origin: Exclude<Origin, 'web'>): string {
  if (origin !== 'user' && 'site' in origin) return `what was read on ${origin.site}`
  const command = targets.find(({ kind }) => kind === 'text')?.value
  const named = defaultRedactor.beginningOf(command ?? summary, MAX_NAMED, '…')
  return command ? `the output of "${named}"` : `what "${named}" gave`
}

const WHOLE = Number.POSITIVE_INFINITY

/** An address as it is opened. */
export function addressSent(address: string): Sending {
  const text = address.trim().replace(/^[a-z][a-z\d+.-]*:\/+/i, '')
  return { to: receiverOf(text), text, by: 'address' }
}

/** The site of an address, as people name it. */
export function receiverOf(address: string): string {
  const host = /^(?:[a-z][a-z\d+.-]*:\/+)?(?:[^/?#]*@)?(\[[^\]]*\]|[^/?#:]*)/i.exec(address)?.[1] ?? ''
  return host.toLowerCase().replace(/^www\./, '')
}

function isKnownTo({ knownTo }: Source, receiver: string): boolean {
  return knownTo !== undefined && isOneSite(knownTo, receiver)
}

function leavingOf({ source: { from }, isMoney }: Holding, to: string): Leaving {
  return { from, to, ...(isMoney && { money: 'goes' }) }
}

function pairOf({ from, to }: Pick<Leaving, 'from' | 'to'>): string {
  return JSON.stringify([from, to])
}

function sumOf(pieces: ReadonlyMap<string, number>): number {
  return [...pieces.values()].reduce((sum, each) => sum + each, 0)
}

/** How much those pieces tell that follow each other in one sentence. */
function mostTogether({ text, letters }: ReadText, pieces: ReadonlyMap<string, number>): number {
  let ends: readonly number[] | undefined
  const places = [...pieces].map(([piece, tells]) => ({ from: letters.indexOf(piece), piece, tells }))
  let [most, sum, end] = [0, 0, Number.NEGATIVE_INFINITY]
  for (const { from, piece, tells } of places.toSorted((a, b) => a.from - b.from)) {
    const to = from + piece.length
    if (from < 0 || to <= end) continue
    const isNear = from - end <= LEFT_OUT
    if (isNear) ends ??= sentenceEnds(text)
    // Who looks up one question of a list after another sends no sentence in parts.
    const isNext = isNear && !ends?.some(at => at >= end && at <= from)
    sum = isNext ? sum + (tells * (to - Math.max(from, end))) / piece.length : tells
    most = Math.max(most, sum)
    end = to
  }
  return most
}

/** After how many letters each sentence of a text ends. */
function sentenceEnds(text: string): readonly number[] {
  let end = 0
  return text.split(SENTENCE_END).map(sentence => (end += lettersOf(sentence).length))
}

/** Also a blank line, and the next thing in a list. */
const SENTENCE_END = /[.!?…](?!\S)|[。！？]|\n\s*[\n*•-]/

/** What follows the longest part of an address, from its beginning on, that stands in one of the texts. */
function beyond(address: string, texts: readonly string[]): string {
  const ends = [address.length, ...Array.from(address.matchAll(/[/?&#=]/g), ({ index }) => index).reverse()]
  const end = ends.find(end => {
    const letters = lettersOf(address.slice(0, end))
    return texts.some(text => text.includes(letters))
  })
  return address.slice(end ?? 0)
}

/** People search for the whole message of an error, some of whose words nobody writes by hand. */
function isFromProgram(text: string): boolean {
  const words = text.split(/\s+/)
  const share = (form: RegExp) => words.filter(word => form.test(word)).length / words.length
  return share(CODE) >= 1 / 12 || share(JOINED_NAME) >= 1 / 6
}

const CODE = /\p{L}(?:[_\\=][\p{L}\d]|\(\)|::|:\d|@\d)|\d\p{L}+\d|\d\.\d+\.\d+\.\d/u
/** Brands are written so, too. */
const JOINED_NAME = /\p{Ll}\p{Lu}/u

/** Whether most of a text stands in short parts, such as the names and numbers of a table. */
function isList(text: string): boolean {
  const parts = text.split(/[\n,;\t|]+/)
  const long = parts.filter(part => (part.match(/[\p{L}\p{N}]+/gu) ?? []).length >= WORDS_OF_SENTENCE)
  return long.join('').length < text.length / 2
}

const WORDS_OF_SENTENCE = 7

/** Only from the beginning of a word on: long codes would take for ever. */
const SITE = /(?<=\/\/)[^\s/:?#"'<>\\]+|(?<![\p{L}\p{N}-])[\p{L}\p{N}-]+(?:\.[\p{L}\p{N}-]+)+/gu

function textsIn(input: unknown): readonly string[] {
  if (typeof input === 'string') return [input]
  if (Array.isArray(input)) return input.flatMap(textsIn)
  return isRecord(input) ? Object.values(input).flatMap(textsIn) : []
}
