import { isRecord, type Json, parseJson } from '@velmora/ground'
import { deedsOf } from './commands.ts'
import { isHarmlessCommand, mayWrite } from './isHarmlessCommand.ts'
import type { RequestCause } from './judgeRequest.ts'
import { wordsOf } from './linkAddress.ts'
import { commandWords, isBare } from './toldCommands.ts'

/**
 * Whether what a page says over an open connection only greets, signs in by itself, takes its leave, tells that it is still there,
 * listens or reads. Many begin with what the connection's own library means: "2", "40", or the "42" in 42["open",7].
 */
export function isHarmlessMessage(
  message: string,
  {
    isTyped: isCarried,
    isFilling,
    entered = [],
    tells,
  }: Pick<RequestCause, 'isTyped' | 'isFilling' | 'entered' | 'tells'>,
): boolean {
  if (GREETING.test(message)) return !isCarried
  const said = jsonIn(message)
  const isTyped = isCarried && !(entered.length > 0 && entered.every(text => standsInNames(text, said)))
  const names = commandsIn(said)
  const isShort = isBare(Array.isArray(said) ? said.slice(1) : said)
  const setting = { isSaid: true, isBare: isShort, isTyped, isFilling }
  // Whoever listens may say so to leave off: "end" alone names nothing that could end.
  const isKnown = (name: string) =>
    name === tells ||
    (greets(name) && !isTyped) ||
    (name === 'end' && setting.isBare) ||
    (name === 'resize' && SIZE.test(message)) ||
    isHarmlessCommand(commandWords(name), setting)
  return names.length > 0 && names.every(isKnown)
}

/** Whether a text only stands in names that a message tells its site of the things there. */
export function isOfNames(message: string, text: string): boolean {
  return message.toLowerCase().includes(text.toLowerCase()) && standsInNames(text, jsonIn(message) ?? message)
}

/** Whoever looks for "light", "0_user" or "house.ba" has the page listen to "house.bath.light", which its site has told it. */
function standsInNames(text: string, said: Json | undefined): boolean {
  if (typeof said === 'object' && said !== null)
    return Object.values(said).every(part => standsInNames(text, part))
  const [word, value] = [text.toLowerCase(), String(said).toLowerCase()]
  const isPart = WORD.test(word) || (BEGINNING.test(word) && value.startsWith(word))
  return !value.includes(word) || (isPart && value !== word && NAME.test(value))
}

const NAME = /^[\w-]+(?:[.:/][\w-]+)+$/

/** Has a letter, as codes and sums don't. */
const WORD = /^(?=.*\p{L})[\p{L}\d_]+$/u

/** "house.", "house.ba" */
const BEGINNING = /^[\w-]+[.:/][\w.:/-]*$/

/** What a message says it is for, each in its words. */
export function commandsOf(message: string): readonly (readonly string[])[] {
  return commandsIn(jsonIn(message)).map(commandWords)
}

/** What a message holds behind the signs of its connection's library. */
export function jsonIn(message: string): Json | undefined {
  const text = message.replace(/^\d+(?:\/[^,[{"]*,\d*)?(?=[[{])/, '').replace(/\u001e$/, '')
  return withoutCount(parseJson(text))
}

/** Whether a message listens, or signs somebody in. */
export function isGreeting(message: string): boolean {
  return commandsIn(jsonIn(message)).some(greets)
}

/** "subscribe", "room:subscribe" or "auth:perform". */
function greets(name: string): boolean {
  const [command = ''] = commandWords(name)
  const [part = '', ...more] = wordsOf(name)
  return (
    deedsOf(command).some(({ inMessage }) => inMessage) ||
    (deedsOf(part).some(({ inMessage }) => inMessage === 'signs in') && !more.some(mayWrite))
  )
}

const GREETING = /^(?:[2356](?:probe)?|\[\d\]|4[01](?:\/[^,]*,)?(?:\{.*\})?|\s+)$/s

/** How much fits into the part of the page that shows something: {"cols":80,"rows":24}. */
const SIZE = /\["resize",\{"(?:cols|rows)":\d+,"(?:cols|rows)":\d+\}\]$/

/** Many count their messages first: [3, 50, "getStates", ["lamp"]]. */
function withoutCount(said: Json | undefined): Json | undefined {
  return Array.isArray(said) ? said.slice(said.findIndex(part => typeof part !== 'number')) : said
}

/** What a message is called, in the ways in which many programs do it. */
function commandsIn(said: Json | undefined): readonly string[] {
  if (Array.isArray(said)) {
    // Some say first to which of their earlier messages it belongs: [null, "7", "phoenix", "heartbeat", {}].
    const name = said.length === 5 ? said[3] : said[0]
    if (typeof name !== 'string') return []
    // Some only pass on what another is to do: ["sendToHost", ["cellar", "getLogs"]].
    const [, order] = /^sendTo/.test(name) ? said.slice(1).flat() : [undefined, name]
    return typeof order === 'string' ? [order] : []
  }
  if (!isRecord(said)) return []
  const names = Object.entries(said).filter(([name]) =>
    /^(?:type|event|action|msg|op|method|command|cmd)$/.test(name),
  )
  return names.flatMap(([, name]) => (typeof name === 'string' ? [name] : []))
}
