import { isRecord, type JsonRecord, recordIn, recordsIn, textIn } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import { scriptResult } from '../session/script.ts'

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

const LOOK = `async context => {
  const page = context.pages().at(-1)
  const cookies = await context.cookies()
  // A page behind a dialog doesn't answer.
  const late = new Promise((_, fail) => setTimeout(fail, 1000))
  const stored = page.evaluate(() => ({ [location.origin]: { ...sessionStorage } }))
  context.stored = { ...context.stored, ...(await Promise.race([stored, late]).catch(() => {})) }
  return {
    url: page.url(),
    cookies: cookies.filter(({ expires }) => expires === -1),
    logins: context.logins ?? [],
    stored: context.stored,
  }
}`

export const READ_VISIT = `page => (${LOOK})(page.context())`

/** Names and passwords never become part of an address, which is noted. Tells whether the site takes them, if it answers. */
const SIGN_IN = `async (page, { url, basic }) => {
  const context = page.context()
  const { origin } = new URL(url)
  const [username, ...password] = Buffer.from(basic, 'base64').toString().split(':')
  await context.setHTTPCredentials({ username, password: password.join(':'), origin })
  let status
  const note = response => { if (response.request().isNavigationRequest()) status = response.status() }
  page.on('response', note)
  await page.goto(url).catch(() => {})
  page.off('response', note)
  await context.setHTTPCredentials(null)
  const isTaken = status && status !== 401
  if (isTaken) context.signedIn = [...(context.signedIn ?? []), origin]
  return isTaken
}`

/**
 * Signs in where the browser has ended since. Where it hasn't, the site has signed the user out. In a tab of its own:
 * the server reports only what is new in the agent's.
 */
export function signInAgain(login: JsonRecord): string {
  return `async page => {
    const login = ${JSON.stringify(login)}
    const context = page.context()
    if (context.signedIn?.includes(new URL(login.url).origin)) return false
    const tab = await context.newPage()
    try {
      return await (${SIGN_IN})(tab, login)
    } finally {
      await tab.close()
    }
  }`
}

/** What closing the browser has taken from it. */
const REMEMBER = `async (page, { url, cookies, logins, stored }) => {
  const context = page.context()
  Object.assign(context, { logins, stored })
  // One that the browser no longer takes mustn't cost the others.
  await Promise.allSettled(cookies.map(cookie => context.addCookies([cookie])))
  const login = logins.find(each => new URL(each.url).origin === new URL(url).origin)
  if (login) await (${SIGN_IN})(page, login)
}`

/** One that doesn't load says so itself. */
const OPEN = `async (page, { url, stored }) => {
  const script = await page.addInitScript(stored => {
    if (window !== top) return
    for (const [name, text] of Object.entries(stored[location.origin] ?? {})) sessionStorage[name] ??= text
  }, stored)
  await page.goto(url).catch(() => {})
  await script.dispose()
}`

/** Opens a browser as it was left. */
export function returnTo(visit: Visit): string {
  return `async page => {
    const visit = ${JSON.stringify(visit)}
    await (${REMEMBER})(page, visit)
    await (${OPEN})(page, visit)
  }`
}

/**
 * Opens a page for the user alone. The server no longer listens to what happens there: it would note what pages log,
 * and keep back their dialogs and file choosers.
 */
export function showToUser(visit: Visit): string {
  return `async page => {
    const leaveAlone = each => {
      for (const event of ['console', 'pageerror', 'filechooser', 'dialog'])
        for (const listener of each.listeners(event)) each.off(event, listener)
      // Without anybody who listens, dialogs would be dismissed.
      each.on('dialog', () => {})
    }
    const visit = ${JSON.stringify(visit)}
    leaveAlone(page)
    const context = page.context()
    context.on('page', leaveAlone)
    await (${REMEMBER})(page, visit)
    context.on('request', async request => {
      if (!request.isNavigationRequest()) return
      const { authorization = '' } = await request.allHeaders().catch(() => ({}))
      const [kind, basic] = authorization.split(' ')
      const url = request.url()
      const others = context.logins.filter(login => new URL(login.url).origin !== new URL(url).origin)
      if (kind === 'Basic') context.logins = [...others, { url, basic }]
    })
    context.on('response', response => {
      const { origin } = new URL(response.url())
      const isRefused = response.status() === 401 && response.request().isNavigationRequest()
      if (isRefused) context.logins = context.logins.filter(({ url }) => new URL(url).origin !== origin)
    })
    // It may first ask for a name and password.
    context.opened = (${OPEN})(page, visit)
  }`
}

/** Ends with the window, and tells how it was left; `isDone` of its browser ends it sooner. */
export const UNTIL_CLOSED = `async page => {
  const context = page.context()
  const look = () => (${LOOK})(context)
  const logins = JSON.stringify(context.logins)
  let isOpen = true
  context.on('close', () => { isOpen = false })
  let first
  context.opened.then(async () => { first = JSON.stringify(await look()) }).catch(() => {})
  let last = await look()
  while (isOpen && !context.isDone && context.pages().length > 0) {
    await new Promise(resolve => setTimeout(resolve, 250))
    last = await look().catch(() => last)
  }
  // In order, so that it keeps what sites stored.
  await context.close().catch(() => {})
  const hasMoved = first !== undefined && first !== JSON.stringify(last)
  return { ...last, isChanged: hasMoved || logins !== JSON.stringify(last.logins) }
}`

export const BE_DONE = 'page => { page.context().isDone = true }'

/** What a script above gave. */
export function visitIn(answer: McpToolResult): (Visit & { readonly isChanged: boolean }) | undefined {
  const value = scriptResult(answer)
  if (!isRecord(value)) return undefined
  return {
    url: textIn(value, 'url'),
    cookies: recordsIn(value, 'cookies'),
    logins: recordsIn(value, 'logins'),
    stored: recordIn(value, 'stored'),
    isChanged: value.isChanged === true,
  }
}
