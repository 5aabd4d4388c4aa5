import { isRecord, type Json, type JsonRecord, parseJson } from '@velmora/ground'
import type { PageState } from '../session/BrowserSession.ts'
import type { SentRequest } from '../trial/SentRequest.ts'
import { mayWrite } from './isHarmlessCommand.ts'
import { commandsOf } from './isHarmlessMessage.ts'
import { addressOf, type Parameter, wordsOf } from './linkAddress.ts'
import { type RequestSaying, sayingOf } from './toldCommands.ts'

/**
 * Whether a page only keeps for its user how it is shown, such as which panels are open and how far it is zoomed, or where they
 * were last.
 */
export function arrangesPage(request: SentRequest): boolean {
  const { url, body } = request
  const words = addressOf(url).path.flatMap(wordsOf)
  const said = parseJson(body)
  if (said === undefined) return setsPart(sayingOf(request))
  if (!isRecord(said) || Object.keys(said).length === 0) return false
  if (words.some(word => PRESETS.test(word))) return keepsList(said)
  if (!words.some(word => USER.test(word))) return false
  const isKept = words.some(word => SETTINGS.test(word)) && isArrangement(said, false)
  return isKept || (!words.some(mayWrite) && Object.entries(said).every(tellsWhere))
}

/** "key=Console/Mode&value=show", sent to where settings are kept, and "index=side_menu&value=true". */
function setsPart({ route, brought }: RequestSaying): boolean {
  const names = wordsOf(brought.find(([name]) => KEY.test(name))?.[1] ?? '')
  const value = brought.find(([name]) => name === 'value')?.[1]?.replaceAll('"', '') ?? ''
  const known = /^(?:show|hide|collapse|expand)$/.test(value)
    ? PART
    : /^(?:true|false|on|off)$/.test(value)
      ? ON_SCREEN
      : undefined
  const said = [...route, ...brought.map(([, text = '']) => text)].flatMap(wordsOf)
  const isSetting = said.some(word => SETTINGS.test(word))
  return isSetting && known?.test(names.join(' ')) === true && !names.some(mayWrite)
}

/** Whether it only keeps that a part of the page was closed: "/tips/7", "/notices/7/dismiss", or "/consent" to nothing. */
export function tellsOfPart(request: SentRequest): boolean {
  const { addresses, parameters, commands } = sayingOf(request)
  const words = [...(addresses[0]?.path ?? []).flatMap(wordsOf), ...commands.flat()]
  const said = parseJson(request.body)
  if (words.some(word => CONSENT.test(word)) && isRecord(said))
    return Object.keys(said).length > 0 && Object.entries(said).every(isRefused)
  const isSize = ([name, value = '']: Parameter) => KEY.test(name) && SIZE.test(wordsOf(value).at(-1) ?? '')
  return words.some(word => SHOWN.test(word) || SEEN.test(word)) || parameters.some(isSize)
}

/** "key=NavigationWidth&value=0" */
const KEY = /^(?:key|name|option|setting|index)$/
const SIZE = /^(?:width|height|collapsed|expanded|folded)$/

/** Whether a page on which nothing was written only keeps how it is shown: ["save-layout", …]. */
export function keepsLook({ kind, body }: SentRequest, page: PageState): boolean {
  const isUntouched = page.kind === 'page' && page.isWrittenOn !== true
  const words = kind === 'message' ? commandsOf(body).flat() : []
  return (
    isUntouched &&
    words.some(word => SHOWN.test(word)) &&
    words.every(word => SHOWN.test(word) || /^(?:save|store|keep|set|update)$/.test(word))
  )
}

const CONSENT = /^(?:consents?|cookies?|gdpr)$/

/** "all": false. No site asks about what it can't do without. */
function isRefused([name, value]: readonly [string, Json | undefined]): boolean {
  return value === false || (value === true && /^(?:necessary|essential|required)$/.test(name))
}

const SEEN = /^(?:dismiss(?:ed)?|seen|closed|notices?|hints?|popups?|pointers?|announcements?)$/

const SETTINGS = /^(?:settings?|config|preferences?|prefs)$/
const PART = /\b(?:console|panel|sidebar|toolbar|menu)\b/
/** A house may have panels that are switched on. */
const ON_SCREEN = /\b(?:theme|sidebar|toolbar|menu|full screen|snap to grid)\b/
const PRESETS = /^presets?$/
const USER = /^(?:users?|me|my|own)$/
const SHOWN =
  /^(?:views?|dialogs?|menu|sidebars?|panels?|toolbars?|layout|columns?|theme|zoom|tours?|tips|collapsed|expanded)$/

/**
 * Whether settings that stay in the browser are only about how a page is shown there: "save-prefs" with
 * { "categoriesExpanded": true } or { "id": "hide-paid", "value": "true" }. What was pressed for that may tell it, too.
 */
export function setsLook(
  command: readonly string[],
  settings: readonly JsonRecord[],
  pressed: string,
): boolean {
  const isOfLook = (each: JsonRecord) => {
    const names = Object.keys(settingsIn(each))
    const isShown =
      TELLS_LOOK.test(pressed) || names.every(name => /^(?:show|hide)$/.test(wordsOf(name)[0] ?? ''))
    return names.length > 0 && isArrangement(settingsIn(each), isShown)
  }
  return command.some(word => SETTINGS.test(word)) && settings.length > 0 && settings.every(isOfLook)
}

/** What settings are called, and what they are set to. */
export function settingsIn(said: JsonRecord): JsonRecord {
  return typeof said.id === 'string' ? { [said.id]: said.value } : said
}

/** "Enable privacy mode", "Number of months shown at a time" */
const TELLS_LOOK = /\b(?:(?:privacy|dark|light|compact) mode|(?:shown|displayed)(?! to\b))\b/i

/** Whether all that it holds is on, off or a number, under a name for a part of the page. */
function isArrangement(said: Json | undefined, isShown: boolean): boolean {
  if (!isRecord(said)) return isShown && /^(?:true|false|null|[\d.]*)$/.test(String(said))
  return Object.entries(said).every(([name, value]) =>
    isArrangement(value, isShown || wordsOf(name).some(word => SHOWN.test(word))),
  )
}

/** "last_page": "/content/boats/4" */
function tellsWhere([name, value]: readonly [string, Json | undefined]): boolean {
  return (
    /^(?:last|current) (?:visited )?(?:page|path|route|url|location)$/.test(wordsOf(name).join(' ')) &&
    typeof value === 'string' &&
    /^\/[^\s?]*$/.test(value)
  )
}

/** How a list was searched, sorted and laid out last, for one user alone. What has a name there was saved under it by hand. */
function keepsList(said: Readonly<Record<string, Json | undefined>>): boolean {
  const isOfList = ([name, value]: readonly [string, Json | undefined]) =>
    value === null || wordsOf(name).some(word => LISTED.test(word))
  return Boolean(said.user) && Object.entries(said).every(isOfList)
}

const LISTED = /^(?:user|collection|icon|layout|search|filters?|sort|query|columns?)$/
