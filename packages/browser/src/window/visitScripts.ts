import type { JsonRecord } from '@velmora/ground'
import type { LeftWindow, Visit } from './visit.ts'

// They run in the automation server, and get there as their own source text: none can use anything from outside itself but
// what it is given, and these types.

type Listener = (...given: readonly never[]) => unknown

/** As much of the server's page as is used here. */
interface VisitedPage {
  context(): VisitedBrowser
  url(): string
  goto(url: string): Promise<unknown>
  bringToFront(): Promise<void>
  close(): Promise<void>
  evaluate<Result>(run: () => Result): Promise<Result>
  addInitScript<Given>(run: (given: Given) => void, given: Given): Promise<{ dispose(): Promise<void> }>
  listeners(event: string): readonly Listener[]
  on(event: string, listener: Listener): void
  off(event: string, listener: Listener): void
}

/** The server's browser, with what the scripts note there for each other. */
interface VisitedBrowser {
  stored?: JsonRecord
  logins?: readonly JsonRecord[]
  /** The sites that have taken a name and password since it began. */
  signedIn?: readonly string[]
  /** Once the first page has loaded. */
  opened?: Promise<void>
  isDone?: boolean
  /** What went out to places where the user had refused something, as `SentRequest`s. */
  sent?: readonly JsonRecord[]
  /** The cookies that it had before the user saw a page. */
  first?: readonly JsonRecord[]
  pages(): readonly VisitedPage[]
  newPage(): Promise<VisitedPage>
  cookies(): Promise<readonly JsonRecord[]>
  addCookies(cookies: readonly JsonRecord[]): Promise<void>
  setHTTPCredentials(
    login: { readonly username: string; readonly password: string; readonly origin: string } | null,
  ): Promise<void>
  on(event: string, listener: Listener): void
  close(): Promise<void>
}

interface SiteRequest {
  url(): string
  method(): string
  postData(): string | null
  resourceType(): string
  isNavigationRequest(): boolean
  allHeaders(): Promise<Readonly<Record<string, string>>>
}

interface SiteResponse {
  url(): string
  status(): number
  request(): SiteRequest
}

declare const location: { readonly origin: string }
declare const sessionStorage: Record<string, string>
declare const localStorage: Record<string, string>
declare const window: object
declare const document: { querySelectorAll(selector: string): Iterable<{ checkVisibility(): boolean }> }
declare const top: object

export async function look(
  browser: VisitedBrowser,
  page: VisitedPage | undefined = browser.pages().at(-1),
): Promise<Visit> {
  if (!page) throw new Error('No page is open.')
  const cookies = await browser.cookies()
  // A page behind a dialog doesn't answer.
  const late = new Promise<never>((_, fail) => setTimeout(fail, 1000))
  // Of two tabs on one site, the page's own counts.
  const pages = [...browser.pages().filter(each => each !== page), page]
  const storedIn = (each: VisitedPage) => {
    const stored = each.evaluate(() => ({ [location.origin]: { ...sessionStorage } }))
    return Promise.race([stored, late]).catch(() => ({}))
  }
  const stored: JsonRecord = Object.assign({}, browser.stored, ...(await Promise.all(pages.map(storedIn))))
  browser.stored = stored
  return {
    url: page.url(),
    cookies: cookies.filter(({ expires }) => expires === -1),
    logins: browser.logins ?? [],
    stored,
  }
}

/** Names and passwords never become part of an address, which is noted. Tells whether the site takes them, if it answers. */
export async function signIn(page: VisitedPage, login: JsonRecord): Promise<boolean | undefined> {
  const browser = page.context()
  const url = String(login.url)
  const { origin } = new URL(url)
  const [username = '', ...password] = Buffer.from(String(login.basic), 'base64').toString().split(':')
  await browser.setHTTPCredentials({ username, password: password.join(':'), origin })
  let status: number | undefined
  const note = (response: SiteResponse) => {
    if (response.request().isNavigationRequest()) status = response.status()
  }
  page.on('response', note)
  await page.goto(url).catch(() => {})
  page.off('response', note)
  await browser.setHTTPCredentials(null)
  if (!status) return undefined
  if (status === 401) return false
  browser.signedIn = [...(browser.signedIn ?? []), origin]
  return true
}

/**
 * Signs in where the browser has ended since. Where it hasn't, the site has signed the user out. In a tab of its own:
 * the server reports only what is new in the agent's.
 */
export async function signInInTab(
  page: VisitedPage,
  login: JsonRecord,
  enter: typeof signIn,
): Promise<boolean | undefined> {
  const browser = page.context()
  if (browser.signedIn?.includes(new URL(String(login.url)).origin)) return false
  const tab = await browser.newPage()
  try {
    return await enter(tab, login)
  } finally {
    await tab.close()
  }
}

/** What closing the browser has taken from it. */
export async function remember(page: VisitedPage, visit: Visit, enter: typeof signIn): Promise<void> {
  const browser = page.context()
  const { url, cookies, logins, stored } = visit
  Object.assign(browser, { logins, stored })
  // One that the browser no longer takes mustn't cost the others.
  await Promise.allSettled(cookies.map(cookie => browser.addCookies([cookie])))
  const login = logins.find(each => new URL(String(each.url)).origin === new URL(url).origin)
  if (login) await enter(page, login)
}

/** One that doesn't load says so itself. */
export async function open(page: VisitedPage, { url, stored }: Visit): Promise<void> {
  const script = await page.addInitScript(stored => {
    if (window !== top) return
    for (const [name, text] of Object.entries(stored[location.origin] ?? {}))
      sessionStorage[name] ??= String(text)
  }, stored)
  await page.goto(url).catch(() => {})
  await script.dispose()
}

/**
 * Opens a page for the user alone. The server no longer listens to what happens there: it would note what pages log,
 * and keep back their dialogs and file choosers.
 */
export async function show(
  page: VisitedPage,
  visit: Visit,
  recall: (page: VisitedPage, visit: Visit) => Promise<void>,
  load: typeof open,
  refusedPlaces: readonly string[],
): Promise<void> {
  const leaveAlone = (each: VisitedPage) => {
    for (const event of ['console', 'pageerror', 'filechooser', 'dialog'])
      for (const listener of each.listeners(event)) each.off(event, listener)
    // Without anybody who listens, dialogs would be dismissed.
    each.on('dialog', () => {})
  }
  leaveAlone(page)
  // On a blank page, the browser's address line has the keyboard, and sends what is typed there to a search engine.
  await page.bringToFront()
  const browser = page.context()
  browser.on('page', leaveAlone)
  await recall(page, visit)
  // Some sites sign people in as soon as they are seen.
  browser.first = await browser.cookies()
  const isOf = (login: JsonRecord, url: string) => new URL(String(login.url)).origin === new URL(url).origin
  const without = (url: string) => (browser.logins ?? []).filter(login => !isOf(login, url))
  browser.on('request', async (request: SiteRequest) => {
    if (!request.isNavigationRequest()) return
    const { authorization = '' } = await request.allHeaders().catch((): Record<string, string> => ({}))
    const [kind, basic] = authorization.split(' ')
    const url = request.url()
    if (kind === 'Basic') browser.logins = [...without(url), { url, basic }]
  })
  browser.on('request', (request: SiteRequest) => {
    const [method, url] = [request.method(), request.url()]
    if (!refusedPlaces.includes(`${method} ${url.replace(/[?#].*/s, '')}`)) return
    // Where requests wait, the browser calls both so.
    const kind = request.resourceType().replace('fetch', 'xhr')
    const sent = { method, url, kind, body: (request.postData() ?? '').slice(0, 50_000) }
    browser.sent = [...(browser.sent ?? []), sent].slice(-200)
  })
  browser.on('response', (response: SiteResponse) => {
    const isRefused = response.status() === 401 && response.request().isNavigationRequest()
    if (isRefused) browser.logins = without(response.url())
  })
  // It may first ask for a name and password.
  browser.opened = load(page, visit)
}

/** The browser's cookies, and what a page stores for its site: some sign-ins are no cookies. */
export async function keptFor(page: VisitedPage): Promise<readonly JsonRecord[]> {
  const domain = /^https?:\/\/([^/:]+)/.exec(page.url())?.[1]
  // A page behind a dialog doesn't answer.
  const late = new Promise<string[]>(resolve => setTimeout(resolve, 1000, []))
  const stored = await Promise.race([page.evaluate(() => Object.keys(localStorage)).catch(() => []), late])
  return [...(await page.context().cookies()), ...stored.map(name => ({ name: `stored ${name}`, domain }))]
}

/** Gives what finds, by its name alone, what the browser has got since for the sites that were open. */
export function watchKept(
  browser: VisitedBrowser,
  find: typeof keptFor,
): () => Promise<readonly JsonRecord[]> {
  const keyOf = ({ name, domain, value }: JsonRecord) => JSON.stringify([name, domain, value])
  const first = new Set(browser.first?.map(keyOf))
  const visited = new Set<string>()
  const left = new Map<string, JsonRecord>()
  return async () => {
    for (const page of browser.pages()) {
      const kept = await find(page)
      const host = `.${/^https?:\/\/([^/:]+)/.exec(page.url())?.[1]}`
      const isStored = ({ name, domain }: JsonRecord) =>
        /^stored /.test(String(name)) && `.${domain}` === host
      if (!visited.has(host)) for (const each of kept.filter(isStored)) first.add(keyOf(each))
      visited.add(host)
      for (const { name, domain, value } of kept) {
        const isOf = (site: string) => site.endsWith(`.${String(domain).replace(/^\./, '')}`)
        if (!first.has(keyOf({ name, domain, value })) && [...visited].some(isOf))
          left.set(keyOf({ name, domain }), { name, domain })
      }
    }
    return [...left.values()]
  }
}

/** Whether the page in front shows a field for a password. */
export async function asksPassword(browser: VisitedBrowser): Promise<boolean> {
  const look = () =>
    [...document.querySelectorAll('input[type=password]')].some(field => field.checkVisibility())
  // A page behind a dialog doesn't answer.
  const late = new Promise<never>((_, fail) => setTimeout(fail, 1000))
  return await Promise.race([browser.pages().at(-1)?.evaluate(look) ?? late, late])
}

/** Ends with the window, and tells how it was left; `isDone` of its browser ends it sooner. */
export async function untilClosed(
  page: VisitedPage,
  find: typeof look,
  watch: typeof watchKept,
  findKept: typeof keptFor,
  findAsking: typeof asksPassword,
): Promise<LeftWindow> {
  const browser = page.context()
  const findLeft = watch(browser, findKept)
  let left: readonly JsonRecord[] = []
  let asksPassword = false
  const logins = JSON.stringify(browser.logins)
  let isOpen = true
  browser.on('close', () => {
    isOpen = false
  })
  let first: string | undefined
  const noteFirst = async () => {
    await browser.opened
    first = JSON.stringify(await find(browser))
  }
  noteFirst().catch(() => {})
  const isThere = () => isOpen && browser.pages().length > 0
  let last = await find(browser)
  let next = last
  const noteAsking = async () => {
    asksPassword = await findAsking(browser).catch(() => asksPassword)
  }
  while (isThere() && !browser.isDone) {
    await new Promise(resolve => setTimeout(resolve, 250))
    // A browser that is closing has no cookies any more, and doesn't say that it is.
    if (isThere()) last = next
    next = await find(browser).catch(() => next)
    left = await findLeft().catch(() => left)
    await noteAsking()
  }
  if (isThere()) {
    last = next
    await noteAsking()
  }
  // In order, so that it keeps what sites stored.
  await browser.close().catch(() => {})
  const hasMoved = first !== undefined && first !== JSON.stringify(last)
  const isChanged = hasMoved || logins !== JSON.stringify(last.logins)
  return { ...last, left, asksPassword, isChanged, sent: browser.sent ?? [] }
}
