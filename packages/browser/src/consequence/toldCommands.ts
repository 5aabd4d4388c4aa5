import { isRecord, type Json, parseJson } from '@velmora/ground'
import type { SentRequest } from '../trial/SentRequest.ts'
import { deedsOf } from './commands.ts'
import { mayWrite } from './isHarmlessCommand.ts'
import {
  addressOf,
  isAboutOne,
  isActionName,
  isId,
  isRoute,
  type LinkAddress,
  type Parameter,
  PROGRAM,
  TOKEN_NAME,
  wordsOf,
} from './linkAddress.ts'

/** What a request says to its site: by its address, and by what it brings. */
export interface RequestSaying {
  readonly addresses: readonly LinkAddress[]
  readonly parameters: readonly Parameter[]
  /** Those that don't stand in its address. */
  readonly brought: readonly Parameter[]
  /** Where its address leads, part by part. */
  readonly route: readonly string[]
  /** How that ends: "search" at "/api/search". */
  readonly end: readonly string[]
  /** What it tells to do, each in its words: "get status" in { "method": "web.get_status" }. */
  readonly commands: readonly (readonly string[])[]
  /** Those words of its end and its commands that may change something. */
  readonly writing: readonly string[]
  /** It names one thing by its number. */
  readonly isAboutOne: boolean
  /** It says no more than where the page left off. */
  readonly isBare: boolean
  /** It brings the fields of a form, and not what the page's code wrote down. */
  readonly isForm: boolean
}

export function sayingOf({ url, body }: SentRequest): RequestSaying {
  const address = addressOf(url)
  const inside = addressesIn(body)
  const addresses = [address, ...inside]
  const brought = inside.flatMap(({ parameters }) => parameters)
  const parameters = [...address.parameters, ...brought]
  const route = routeIn(address).filter(part => !isId(part))
  const end = commandWords((route.at(-1) ?? '').replace(PROGRAM, ''))
  const told = parameters.filter(([name]) => isCommandName(name))
  const commands = told.map(([, value = '']) => commandWords(value)).filter(({ length }) => length > 0)
  return {
    addresses,
    parameters,
    brought,
    route,
    end,
    commands,
    writing: [end, ...commands].flat().filter(mayWrite),
    isAboutOne: addresses.map(withoutTokens).some(isAboutOne),
    isBare:
      !address.path.some(isId) && parameters.every(([name]) => isPlace(name)) && isBare(parseJson(body)),
    isForm: parseJson(body) === undefined,
  }
}

/** What a site knows its own pages by is no thing. */
function withoutTokens({ path, parameters }: LinkAddress): LinkAddress {
  return { path, parameters: parameters.filter(([name]) => !TOKEN_NAME.test(name)) }
}

/** Where an address leads. Many a program is a single file, and gets its own path as a parameter: "index.php?route=/table/search". */
export function routeIn({ path, parameters }: LinkAddress): readonly string[] {
  const [, route = ''] = parameters.find(isRoute) ?? []
  return route && PROGRAM.test(path.at(-1) ?? '') ? route.split('/').filter(Boolean) : path
}

/** Whether a message says no more than where its page left off, beside what it is called. */
export function isBare(said: Json | undefined): boolean {
  if (Array.isArray(said)) return said.every(isBare)
  if (!isRecord(said)) return said === undefined || said === null
  return Object.entries(said).every(
    ([name, value]) => isBare(value) || (typeof value !== 'object' && isPlace(name)),
  )
}

/** "last_id", or what a page makes anew for each request. */
export function isPlace(name: string): boolean {
  return (
    isActionName(name) ||
    TOKEN_NAME.test(name) ||
    wordsOf(name).some(word => PLACE.test(word)) ||
    name === '_'
  )
}

const PLACE = /^(?:since|after|from|last|cursor|offset|seq|position|time|timestamp|timeout|sid)$/

/** "task_id" names one, "mode" says how something is shown, and a "default_action" is yet to be chosen. */
function isCommandName(name: string): boolean {
  return isActionName(name) && !/^default|(?:^|_)(?:mode|step)$|ids?\W*$/i.test(name)
}

/** Whether a parameter is the button that sent its form: "save=Save changes", but not "unlock=loading1798991696000". */
export function isPressedButton([name, value = '']: Parameter): boolean {
  const [only = '', ...more] = buttonWords(name)
  const isCommand = deedsOf(only).some(
    ({ cls, asLink, byCode }) => cls && (byCode === 'does' || asLink === 'adds'),
  )
  return (
    more.length === 0 &&
    isCommand &&
    /^\p{L}{3}/u.test(value) &&
    !isId(value) &&
    !/^(?:true|false|asc|desc)$/i.test(value)
  )
}

/** What a button is called that a form says was pressed: "search" in "submit_search=Go". */
export function buttonWords(name: string): readonly string[] {
  return wordsOf(name).filter(word => !/^(?:btn|button|do|submit)$/.test(word))
}

/** A command without the part of its program that it belongs to: "web.get_status". */
export function commandWords(command: string): readonly string[] {
  return wordsOf(command.split(/[./:]/).findLast(Boolean) ?? '')
}

export function bringsFile(body: string): boolean {
  return /; filename="[^"]/.test(body)
}

/** What a text brings, in the form in which addresses bring it. */
function addressesIn(body: string): readonly LinkAddress[] {
  const value = parseJson(body)
  if (value !== undefined) return (Array.isArray(value) ? value : [value]).flatMap(said)
  // As a form with files is sent.
  const parts = [...body.matchAll(/; name="([^"\r\n]+)"\r?\n\r?\n([^\r\n]*)/g)]
  if (parts.length > 0)
    return [{ path: [], parameters: parts.map(([, name = '', text = '']) => [name, text]) }]
  return [addressOf(`/?${body}`)]
}

function said(call: Json): readonly LinkAddress[] {
  if (!isRecord(call)) return []
  const told = Object.entries(call).filter(([, value]) => value !== null && typeof value !== 'object')
  const parameters = told.map(([name, value]) => {
    return [name === 'operationName' ? 'action' : name, String(value)] as const
  })
  return [{ path: [], parameters }]
}
