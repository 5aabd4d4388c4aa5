import { isRecord, type JsonRecord, recordIn, recordsIn, textIn } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import { scriptResult } from '../session/script.ts'
import {
  asksPassword,
  keptFor,
  look,
  open,
  remember,
  show,
  signIn,
  signInInTab,
  untilClosed,
  watchKept,
} from './visitScripts.ts'

/** Where a browser was left, and what it forgets when it closes. */
export interface Visit {
  readonly url: string
  /** Those cookies that last as long as the browser runs: most sites keep a sign-in in one. */
  readonly cookies: readonly JsonRecord[]
  /** What was given to the browser's own question for a name and password, as it is sent to the site. */
  readonly logins: readonly JsonRecord[]
  /** What sites keep for as long as a tab is open, as names with texts by site: some keep a sign-in there. */
  readonly stored: JsonRecord
}

/** How the browser names itself to sites. */
export const READ_NAME = 'page => page.evaluate(() => navigator.userAgent)'

export const READ_VISIT = `page => (${look})(page.context(), page)`

/** Signs in with what the user gave to the site earlier, and tells whether it takes that. */
export function signInAgain(login: JsonRecord): string {
  return `page => (${signInInTab})(page, ${JSON.stringify(login)}, ${signIn})`
}

const RECALL = `(page, visit) => (${remember})(page, visit, ${signIn})`

/** Opens a page as it was left. What the browser knows of others by now, it keeps. */
export function returnTo(visit: Visit): string {
  return `async page => {
    const visit = ${JSON.stringify(visit)}
    if (!page.context().logins) await (${RECALL})(page, visit)
    await (${open})(page, visit)
  }`
}

/** Opens a page for the user alone, and notes what they do there of what they refused the agent. */
export function showToUser(visit: Visit, refusedPlaces: readonly string[]): string {
  return `page => (${show})(page, ${JSON.stringify(visit)}, ${RECALL}, ${open}, ${JSON.stringify(refusedPlaces)})`
}

/** What the browser keeps for sites, by its names alone. */
export const READ_KEPT = `async page => (await (${keptFor})(page)).map(({ name, domain }) => ({ name, domain }))`

/** Ends with the window, and tells how it was left. */
export const UNTIL_CLOSED = `page => (${untilClosed})(page, ${look}, ${watchKept}, ${keptFor}, ${asksPassword})`

export const BE_DONE = 'page => { page.context().isDone = true }'

/** A window that the user had for themselves, as they left it. */
export interface LeftWindow extends Visit {
  /** Whether the user went on to another page there, signed in or the like. */
  readonly isChanged: boolean
  /** Whether it showed a field for a password at last. */
  readonly asksPassword: boolean
  /** What the browser got for the sites where they were, by its names alone. */
  readonly left: readonly JsonRecord[]
  /** What went out to places where the user had refused something, as `SentRequest`s. */
  readonly sent: readonly JsonRecord[]
}

/** What a script above gave. */
export function visitIn(answer: McpToolResult): LeftWindow | undefined {
  const value = scriptResult(answer)
  if (!isRecord(value)) return undefined
  return {
    url: textIn(value, 'url'),
    cookies: recordsIn(value, 'cookies'),
    logins: recordsIn(value, 'logins'),
    stored: recordIn(value, 'stored'),
    isChanged: value.isChanged === true,
    asksPassword: value.asksPassword === true,
    left: recordsIn(value, 'left'),
    sent: recordsIn(value, 'sent'),
  }
}
