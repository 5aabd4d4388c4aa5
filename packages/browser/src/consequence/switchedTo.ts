import type { Json } from '@velmora/ground'
import type { SentRequest } from '../trial/SentRequest.ts'
import { jsonIn } from './isHarmlessMessage.ts'
import { addressOf } from './linkAddress.ts'

/** Whether what a page sends turns something "on" or "off"; nothing where it doesn't tell, or tells of both. */
export function switchedTo(requests: readonly Pick<SentRequest, 'url' | 'body'>[]): string {
  const states = new Set(requests.flatMap(statesIn))
  return states.size === 1 ? [...states].join() : ''
}

/** The same for what is itself on or off, so that the only "true" or "false" without a name is what it is set to. */
export function setTo(requests: readonly Pick<SentRequest, 'url' | 'body'>[]): string {
  const bare = requests.flatMap(({ body }) => bareStatesIn(jsonIn(body)))
  const [only, ...more] = new Set(bare)
  return switchedTo(requests) || (only === undefined || more.length > 0 ? '' : only ? 'on' : 'off')
}

function bareStatesIn(said: Json | undefined): readonly boolean[] {
  if (typeof said === 'boolean') return [said]
  return Array.isArray(said) ? said.flatMap(bareStatesIn) : []
}

/** The number that a page sends for a slider: one that it calls a value, or the only one without a name. Others may be ids. */
export function numberSentIn(requests: readonly Pick<SentRequest, 'body'>[]): string {
  const numbers = requests.flatMap(({ body }) => numbersIn('', jsonIn(body)))
  const values = numbers.filter(([name]) => /^val(?:ue)?$/i.test(name))
  const found = values.length > 0 ? values : numbers.filter(([name]) => name === '')
  const sent = new Set(found.map(([, number]) => number))
  return sent.size === 1 ? [...sent].join() : ''
}

function numbersIn(name: string, said: Json | undefined): readonly (readonly [string, number])[] {
  if (typeof said === 'number') return [[name, said]]
  if (typeof said !== 'object' || said === null) return []
  const isList = Array.isArray(said)
  return Object.entries(said).flatMap(([key, value]) => numbersIn(isList ? name : key, value))
}

function statesIn({ url, body }: Pick<SentRequest, 'url' | 'body'>): readonly string[] {
  const parameters = addressOf(url).parameters.flatMap(([name, value = '']) => stateOf(name, value))
  const said = jsonIn(body)
  // A program that sends all of its settings says of each whether it is on.
  const isOfOne = countIn(said) <= MAX_SAID
  return [...parameters, ...stateOf('', body), ...(isOfOne ? statesOf('', said) : [])]
}

const MAX_SAID = 20

function countIn(said: Json | undefined): number {
  if (typeof said !== 'object' || said === null) return 1
  return Object.values(said).reduce<number>((sum, part) => sum + countIn(part), 0)
}

function statesOf(name: string, said: Json | undefined): readonly string[] {
  if (Array.isArray(said)) return said.flatMap(part => statesOf(name, part))
  if (typeof said !== 'object' || said === null) return stateOf(name, said)
  return Object.entries(said).flatMap(([key, value]) => statesOf(key, value))
}

/** "turn_on", "OFF", { "value": true } or "active=0". */
function stateOf(name: string, value: Json | undefined): readonly string[] {
  if (typeof value === 'boolean') return STATE.test(name) ? [value ? 'on' : 'off'] : []
  // "value=0" may unlock a door.
  if (COUNTED.test(name) && /^[01]$/.test(String(value))) return [Number(value) === 1 ? 'on' : 'off']
  const [, state] = typeof value === 'string' ? (ORDER.exec(value) ?? []) : []
  return state ? [state.toLowerCase()] : []
}

const STATE = /^(?:val|value|state|on|is_?on|power|active|enabled)$/i
const COUNTED = /^(?:is_?)?(?:active|enabled|on)$/i
const ORDER = /^(?:(?:turn|switch|power|set)[ _-]?)?(on|off)$/i
