import type { UserPage, UserPages } from '@velmora/core/tools'
import type { McpToolResult } from '@velmora/mcp'
import type { BrowserSettings } from '../launch/BrowserOptions.ts'
import type { BrowserSession } from '../session/BrowserSession.ts'
import { BROWSER_RESOURCE } from '../tools/browserTool.ts'
import { PageWindow } from './PageWindow.ts'
import { READ_VISIT, returnTo, type Visit, visitIn } from './visit.ts'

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
  readonly #settings: BrowserSettings
  readonly #session: BrowserSession
  readonly #browser: AgentBrowser
  /** Where the next step goes on if the browser closes before it. */
  #left: Visit | undefined
  #keeping: Promise<void> | undefined
  #lastTaskId = ''
  #window: PageWindow | undefined

  constructor(settings: BrowserSettings, session: BrowserSession, browser: AgentBrowser) {
    this.#settings = settings
    this.#session = session
    this.#browser = browser
  }

  keepPlace(): void {
    this.#keeping = this.#keepPlace()
  }

  async open(taskId: string, url: string): Promise<UserPage> {
    await this.#keeping
    await this.#keepPlace()
    const left = this.#left
    const isThere = left && this.#lastTaskId === taskId
    const visit = { cookies: [], logins: [], stored: {}, ...left, url: isThere ? left.url : url }
    this.#left = visit
    await this.#browser.close()
    this.#session.forget('The user has the page in a window.')
    const window = await PageWindow.open(this.#settings, visit)
    this.#window = window
    const closed = window.closed.then(async left => {
      // Not when everything stops.
      if (this.#window !== window) return false
      this.#window = undefined
      this.#left = left ?? visit
      await this.#comeBack()
      return left?.isChanged === true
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
    await this.#browser.run(returnTo(this.#left)).catch(() => {})
    await this.#browser.find()
  }
}
