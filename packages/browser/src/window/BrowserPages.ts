import type { PageEnding, UserPage, UserPages } from '@velmora/core/tools'
import type { McpToolResult } from '@velmora/mcp'
import type { BrowserSettings } from '../launch/BrowserOptions.ts'
import type { BrowserSession } from '../session/BrowserSession.ts'
import { scriptResult } from '../session/script.ts'
import { BROWSER_RESOURCE } from '../tools/browserTool.ts'
import { addressInData } from '../tools/results.ts'
import { PageWindow } from './PageWindow.ts'
import { SiteLogins } from './SiteLogins.ts'
import { READ_VISIT, returnTo, signInAgain, type Visit, visitIn } from './visit.ts'

/** What is done with the browser that only the agent sees. */
interface AgentBrowser {
  run(script: string): Promise<McpToolResult>
  /** Whether it still shows the page that the session knows. */
  isOpen(): boolean
  close(): Promise<void>
  /** Asks again which page it shows. */
  find(): Promise<unknown>
}

/**
 * Hands the agent's page over to the user and back, signed in as they were: one browser at a time can use the profile,
 * and forgets much when it closes.
 */
export class BrowserPages implements UserPages {
  readonly resource = BROWSER_RESOURCE
  readonly addressIn = addressInData
  readonly #settings: BrowserSettings
  readonly #session: BrowserSession
  readonly #browser: AgentBrowser
  readonly #logins: SiteLogins
  /** Where the next step goes on if the browser closes before it. */
  #left: Visit | undefined
  #keeping: Promise<void> | undefined
  #lastTaskId = ''
  /** The page was opened anew, and nobody has looked at it since. */
  #isAnew = false
  #window: PageWindow | undefined

  constructor(settings: BrowserSettings, session: BrowserSession, browser: AgentBrowser) {
    this.#settings = settings
    this.#session = session
    this.#browser = browser
    this.#logins = new SiteLogins(settings.siteLogins)
  }

  keepPlace(): void {
    this.#keeping = this.#keepPlace()
  }

  async open(taskId: string, url: string): Promise<UserPage> {
    await this.#keeping
    await this.#keepPlace()
    const left = this.#left
    const isThere = left && this.#lastTaskId === taskId
    const logins = this.#logins.all()
    const visit = { cookies: [], stored: {}, ...left, logins, url: isThere ? left.url : url }
    this.#left = visit
    await this.#browser.close()
    this.#session.forget('The user has the page in a window.')
    const window = await PageWindow.open(this.#settings, visit)
    this.#window = window
    const closed = window.closed.then(async (left): Promise<PageEnding> => {
      if (left) await this.#logins.keep(left.logins)
      // Not when everything stops.
      if (this.#window !== window) return 'lost'
      this.#window = undefined
      this.#left = left ?? visit
      await this.#comeBack()
      if (!left) return 'lost'
      return left.isChanged ? 'changed' : 'unchanged'
    })
    return { closed, toFront: () => window.toFront(), close: () => window.close() }
  }

  /** Before each step: it finds the browser where it was left. */
  async goOn(taskId: string): Promise<void> {
    await this.#keeping
    await this.#comeBack()
    this.#left = undefined
    this.#lastTaskId = taskId
  }

  /** Whether the page was opened anew since this was last asked. What lived only in the page is gone. */
  takeAnew(): boolean {
    const isAnew = this.#isAnew
    this.#isAnew = false
    return isAnew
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

  async stop(): Promise<void> {
    const window = this.#window
    this.#window = undefined
    this.#left = undefined
    await window?.close()
  }

  async #keepPlace(): Promise<void> {
    if (!this.#browser.isOpen()) return
    const answer = await this.#browser.run(READ_VISIT).catch(() => undefined)
    this.#left = (answer && visitIn(answer)) ?? this.#left
  }

  async #comeBack(): Promise<void> {
    if (!this.#left || this.#session.page().kind !== 'unknown') return
    this.#isAnew = true
    await this.#browser.run(returnTo({ ...this.#left, logins: this.#logins.all() })).catch(() => {})
    await this.#browser.find()
  }
}
