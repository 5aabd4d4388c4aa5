import { isOneSite, type PageEnding, type UserPage, type UserPages } from '@velmora/core/tools'
import type { McpToolResult } from '@velmora/mcp'
import type { BrowserSettings } from '../launch/BrowserOptions.ts'
import type { TaskPage } from '../page/TaskPage.ts'
import { hostnameOf } from '../session/addresses.ts'
import { scriptResult } from '../session/script.ts'
import { BROWSER_RESOURCE } from '../tools/browserTool.ts'
import { addressInData } from '../tools/results.ts'
import { requestIn } from '../trial/Gatekeeper.ts'
import { NameBoundSites } from './NameBoundSites.ts'
import { PageWindow } from './PageWindow.ts'
import { SignedInSites } from './SignedInSites.ts'
import { SiteLogins } from './SiteLogins.ts'
import { READ_NAME, READ_VISIT, returnTo, signInAgain, type Visit, visitIn } from './visit.ts'

/** The browser that only the agent sees. */
interface AgentBrowser {
  /** The page of a task. */
  pageOf(taskId: string): TaskPage
  pages(): readonly TaskPage[]
  unsentBeside(taskId: string): readonly string[]
  /** Does something once no step is under way. */
  inTurn<Result>(work: () => Promise<Result>): Promise<Result>
  /** Runs a script on any page. */
  run(script: string): Promise<McpToolResult>
  close(): Promise<void>
  /** How long a script may take that opens a page. */
  readonly timeoutMs: number
}

/**
 * Hands the agent's page over to the user and back, signed in as they were: one browser at a time can use the profile,
 * and forgets much when it closes.
 */
export class BrowserPages implements UserPages {
  readonly resource = BROWSER_RESOURCE
  readonly addressIn = addressInData
  readonly #settings: BrowserSettings
  readonly #browser: AgentBrowser
  readonly #logins: SiteLogins
  readonly #signedIn: SignedInSites
  readonly #nameBound: NameBoundSites
  /** What the browser forgets when it closes. */
  #left: Visit | undefined
  #window: PageWindow | undefined
  /** Where the user's last window no longer asked for a password, and whether it had the agent's name. */
  #signedInAt: { readonly url: string; readonly isAgentsName: boolean } | undefined

  constructor(settings: BrowserSettings, browser: AgentBrowser) {
    this.#settings = settings
    this.#browser = browser
    this.#logins = new SiteLogins(settings.siteLogins)
    this.#signedIn = new SignedInSites(settings.profileDir)
    this.#nameBound = new NameBoundSites(settings.profileDir)
  }

  keepPlace(taskId: string): void {
    this.#browser.inTurn(() => this.#keepPlace(this.#browser.pageOf(taskId))).catch(() => {})
  }

  unsentBeside(taskId: string): readonly string[] {
    return this.#browser.unsentBeside(taskId)
  }

  async open(taskId: string, url: string): Promise<UserPage> {
    const own = this.#browser.pageOf(taskId)
    const { visit, userAgent } = await this.#browser.inTurn(async () => {
      await this.#keepPlace(own)
      const logins = this.#logins.all()
      const visit = { cookies: [], stored: {}, ...this.#left, logins, url: own.returnsTo ?? url }
      const userAgent = (await this.#nameBound.has(visit.url)) ? await this.#nameIn(own) : undefined
      for (const page of this.#browser.pages()) page.leave()
      await this.#browser.close()
      return { visit, userAgent }
    })
    const window = await PageWindow.open({ ...this.#settings, userAgent }, visit, own.refusedPlaces)
    this.#window = window
    await this.#signedIn.begin(visit.url)
    const closed = window.closed.then(async (left): Promise<PageEnding> => {
      if (left) await Promise.all([this.#logins.keep(left.logins), this.#signedIn.end(left.left)])
      // Not when everything stops.
      if (this.#window !== window) return 'lost'
      this.#window = undefined
      if (left) own.noteDoneByUser(left.sent.map(requestIn))
      this.#left = left ?? visit
      this.#signedInAt =
        left && !left.asksPassword ? { url: left.url, isAgentsName: userAgent !== undefined } : undefined
      own.returnsTo = this.#left.url
      // The agent's browser takes a while to begin. Whatever is done there next waits for that, but the user needn't.
      this.#browser.inTurn(() => this.goOn(own)).catch(() => {})
      if (!left) return 'lost'
      return left.isChanged ? 'changed' : 'unchanged'
    })
    return { closed, toFront: () => window.toFront(), close: () => window.close() }
  }

  /** Before each step: it finds its page where that was left. */
  async goOn(page: TaskPage): Promise<void> {
    const left = this.#left
    const script = (url: string) =>
      returnTo({ cookies: [], stored: {}, ...left, url, logins: this.#logins.all() })
    await page.comeBack(script, this.#browser.timeoutMs)
  }

  /** For a site that asks for a name and password. True once it takes those that the user gave it earlier. */
  async signInAgain(url: string): Promise<boolean> {
    const login = this.#logins.for(url)
    if (!login) return false
    const answer = await this.#browser.run(signInAgain({ ...login, url })).catch(() => undefined)
    const isTaken = answer && scriptResult(answer)
    if (isTaken === false) await this.#logins.forget(url)
    return isTaken === true
  }

  /**
   * A page that was opened anew asks for a password. Where the user had just signed in, their next window has the name of the
   * agent's browser, unless that was in vain, too: some sites refuse a sign-in under it.
   */
  async noteAskedAgain(url: string): Promise<void> {
    const last = this.#signedInAt
    this.#signedInAt = undefined
    if (last && isOneSite(hostnameOf(last.url) ?? '', hostnameOf(url) ?? ''))
      await this.#nameBound.note(url, !last.isAgentsName)
  }

  /** The site that a page shows, if the user is signed in there. */
  async signedInOn(url: string, page: TaskPage): Promise<string | undefined> {
    if (this.#logins.for(url)) return hostnameOf(url) ?? undefined
    return await this.#signedIn.siteOf(url, script => page.ask(script))
  }

  async stop(): Promise<void> {
    const window = this.#window
    this.#window = undefined
    this.#left = undefined
    await window?.close()
  }

  /** How the agent's browser names itself to sites. */
  async #nameIn(page: TaskPage): Promise<string | undefined> {
    const answer = await page.run(READ_NAME, this.#browser.timeoutMs).catch(() => undefined)
    const name = answer && scriptResult(answer)
    return typeof name === 'string' ? name : undefined
  }

  async #keepPlace(page: TaskPage): Promise<void> {
    if (!page.isShown()) return
    await page.refuseHeld()
    const answer = await page.run(READ_VISIT, this.#browser.timeoutMs).catch(() => undefined)
    const visit = answer && visitIn(answer)
    if (!visit) return
    this.#left = visit
    page.returnsTo = visit.url
  }
}
