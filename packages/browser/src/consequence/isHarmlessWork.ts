import { isRecord, type Json, type JsonRecord, parseJson } from '@velmora/ground'
import type { SentRequest } from '../trial/SentRequest.ts'
import { isThing } from './addressMeaning.ts'
import { setsLook, settingsIn } from './arrangesPage.ts'
import { isHarmlessCommand, mayWrite } from './isHarmlessCommand.ts'
import { commandsOf } from './isHarmlessMessage.ts'
import { wordsOf } from './linkAddress.ts'
import { writes } from './queries.ts'
import { commandWords } from './toldCommands.ts'

/** Whether what a page tells its own worker to do, for a press on what is called so, only reads what is kept in the browser. */
export function isHarmlessWork(message: string, pressed = ''): boolean {
  const said = parseJson(message)
  const brought = broughtBy(said)
  const { type, name, method, ...more } = isRecord(said) ? said : {}
  const isForNothing = saysOnlyWhich(more)
  // Whoever validates an invoice may approve it. What has no place yet is only checked.
  const setting = { isSaid: true, isFilling: !brought.some(namesKept) }
  const reads = (words: readonly string[]) =>
    ASKS.test(words[0] ?? '') ||
    isHarmlessCommand(words, setting) ||
    (QUERIES.test(words.join(' ')) && !textsIn(said).some(writes)) ||
    (isForNothing && isThing(words.at(-1) ?? '') && !words.some(mayWrite))
  const commands = commandsToldIn({ body: message, isWork: true })
  if (brought.length > 0 && brought.every(holdsOnlyEmptyLists)) return true
  // Rules that run on a thing without a place of its own only fill in the form for that.
  const isForForm = isAboutDraft(more) && commands.every(words => words.every(isRunOrHarmless))
  return (
    looksKeptBy(message, pressed).length > 0 || (commands.length > 0 && (isForForm || commands.every(reads)))
  )
}

/** What those settings are called that a worker is to keep, if they all only say how the page is shown. */
export function looksKeptBy(message: string, pressed = ''): readonly string[] {
  const said = parseJson(message)
  const { type, name, method } = isRecord(said) ? said : {}
  const called = [type, name, method].flatMap(each => (typeof each === 'string' ? wordsOf(each) : []))
  const settings = broughtBy(said)
  return setsLook(called, settings, pressed) ? settings.flatMap(each => Object.keys(settingsIn(each))) : []
}

function broughtBy(said: Json | undefined): readonly JsonRecord[] {
  return Object.values(isRecord(said) ? said : {}).flatMap(each => (isRecord(each) ? [each] : []))
}

/** "updated": [] */
function holdsOnlyEmptyLists(said: object): boolean {
  const parts = Object.values(said)
  return parts.length > 0 && parts.every(part => Array.isArray(part) && part.length === 0)
}

function isRunOrHarmless(word: string): boolean {
  return word === 'run' || !mayWrite(word)
}

/** Whether it says which thing it is about, and not only what others are to be like. */
function namesKept(said: Json | undefined): boolean {
  if (typeof said !== 'object' || said === null) return false
  return Object.entries(said).some(([name, value]) => name === 'id' || namesKept(value))
}

/** Whether a message holds a thing that has yet to be added, and nothing that is kept. */
function isAboutDraft(said: Json | undefined): boolean {
  if (typeof said !== 'object' || said === null) return false
  const parts = Object.values(said)
  return isRecord(said) && typeof said.id === 'string' && !WHICH.test(said.id)
    ? /^(?:temp|preview)(?:\b|[\da-f]{8}-)/.test(said.id)
    : parts.some(isAboutDraft)
}

/** What a site or a worker is told to do, each in its words. Only of a worker, "name" calls what it is to do. */
export function commandsToldIn({
  body,
  isWork = false,
}: Pick<SentRequest, 'body' | 'isWork'>): readonly (readonly string[])[] {
  const said = isWork ? parseJson(body) : undefined
  const name = isRecord(said) && typeof said.name === 'string' ? [commandWords(said.name)] : []
  return [...commandsOf(body), ...name]
}

/** "must-category-transfer" only asks whether something has to be done first. */
const ASKS = /^(?:must|should|can|needs?|is|has)$/

const QUERIES = /^(?:(?:create|make|run) )?query$|^make filters?\b/

/** Whether a message to a worker brings nothing but a text or a sum that is kept already: its page saves whatever a field holds. */
export function saysOnlyAgain(message: string, text: string): boolean {
  const { type, name, method, ...more } = Object(parseJson(message))
  return saysOnlyWhich(more, text) && valuesIn(more).some(said => isAgain(said, text))
}

/** Whether all that a message holds beside its name tells which thing it is about. */
function saysOnlyWhich(said: Json | undefined, text = ''): boolean {
  if (typeof said !== 'object' || said === null)
    return !said || isAgain(said, text) || WHICH.test(String(said))
  return Object.entries(said).every(([name, value]) => name === 'id' || saysOnlyWhich(value, text))
}

/** What a thing is known by, or its month. */
const WHICH = /^(?:[\da-f]{8}-[\da-f-]{27}|\d{4}-\d\d)$/

/** A program may count in cents. */
function isAgain(said: Json, text: string): boolean {
  const countedIn = (sum: string) => Number(sum.replace(/\D/g, ''))
  return typeof said === 'number' ? text !== '' && countedIn(String(said)) === countedIn(text) : said === text
}

function textsIn(said: Json | undefined): readonly string[] {
  return valuesIn(said).filter(value => typeof value === 'string')
}

function valuesIn(said: Json | undefined): readonly Json[] {
  if (said === undefined) return []
  return typeof said === 'object' && said !== null ? Object.values(said).flatMap(valuesIn) : [said]
}
