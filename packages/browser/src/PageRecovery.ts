import { advised, failure, type ToolResult } from '@velmora/core/tools'
import type { JsonRecord } from '@velmora/ground'
import type { PageServer } from './page/PageServer.ts'
import { siteOf } from './session/addresses.ts'
import type { BrowserSession } from './session/BrowserSession.ts'
import type { BrowserMapping } from './tools/browserTool.ts'
import { pageData, wholeSeconds } from './tools/results.ts'

export const RECOVERY_TIMEOUT_MS = 10_000

const ANSWER_TIMEOUT_MS = 3_000
const CLOSING_MS = 7_000

interface Deps {
  readonly server: Pick<PageServer, 'call' | 'closeStuck' | 'find'>
  readonly session: BrowserSession
  readonly navigationTimeoutMs: number
  /** Ends the server, and the browser with it. The next step starts another. */
  readonly stopServer: () => Promise<void>
}

/** Finds the page again that Velmora has lost track of, and stops one that keeps the browser busy. */
export class PageRecovery {
  readonly #deps: Deps

  constructor(deps: Deps) {
    this.#deps = deps
  }

  /** Asks only for the tabs, which tells the page's address without its content. */
  async findPage(): Promise<void> {
    const { server, session } = this.#deps
    try {
      const answer = await server.find({ timeoutMs: RECOVERY_TIMEOUT_MS })
      session.apply('browser_tabs', answer, { action: 'list' })
    } catch {
      // The page stays unknown, which the caller says.
    }
  }

  /** In place of a step on a page that is lost. */
  async insteadOfStep(): Promise<ToolResult> {
    await this.findPage()
    const { session } = this.#deps
    const page = session.page()
    if (page.kind === 'blank') {
      const fact = 'The page of this task was closed meanwhile, so this step was not run.'
      const next = session.address
        ? `It showed ${session.address}: open that again with browser_navigate if it is still needed.`
        : 'Open it again with browser_navigate if it is still needed.'
      return { ...failure(advised(fact, next)), data: pageData(page) }
    }
    return {
      ...failure(
        page.kind === 'unknown'
          ? advised(
              'Velmora has lost track of the browser page, so this step was not run.',
              'Open an address with browser_navigate to continue.',
            )
          : advised(
              'Velmora had lost track of the browser page, so this step was not run.',
              `It has found the page again (the tab shows ${siteOf(page.url)}): take a new snapshot, then repeat the step if it still applies.`,
            ),
      ),
      data: pageData(page),
    }
  }

  /** The server didn't answer in time. */
  async afterStuckCall({
    readOnly,
    timeoutMs,
  }: Pick<BrowserMapping, 'readOnly' | 'timeoutMs'>): Promise<ToolResult> {
    const silence = `The browser did not answer within ${wholeSeconds(timeoutMs)} seconds`
    if (await this.#dismissDialog()) {
      return {
        ...failure(
          advised(
            `${silence}, since a page asked something. Velmora answered with "Cancel".`,
            'Take a new snapshot to see how things are.',
          ),
          readOnly ? 'none' : 'unknown',
        ),
        data: pageData(this.#deps.session.page()),
      }
    }
    const fact = `${silence}; the page may still be loading.`
    return {
      ...failure(
        (await this.#stopLoading())
          ? `${fact} Velmora stopped it, and the tab now shows a blank page.`
          : advised(fact, 'Open another address to continue.'),
        readOnly ? 'none' : 'unknown',
      ),
      data: pageData(this.#deps.session.page()),
    }
  }

  /** The page didn't finish loading in time. */
  async afterSlowLoad({ requestedUrl }: JsonRecord): Promise<ToolResult> {
    const { navigationTimeoutMs, session } = this.#deps
    const stoppedLoading = await this.#stopLoading()
    const fact = `The page did not finish loading within ${wholeSeconds(navigationTimeoutMs)} seconds,`
    return {
      ...failure(
        stoppedLoading
          ? advised(
              `${fact} so Velmora stopped it.`,
              'The tab now shows a blank page; open another address, or try this one again later.',
            )
          : advised(`${fact} and Velmora could not stop it.`, 'Open another address to continue.'),
      ),
      data: {
        ...pageData(session.page()),
        ...(requestedUrl !== undefined && { requestedUrl }),
        loadTimedOut: true,
        stoppedLoading,
      },
    }
  }

  /** While a page asks something, the whole browser may stand still. True once it goes on. */
  async #dismissDialog(): Promise<boolean> {
    const { server, session } = this.#deps
    const input = { accept: false }
    try {
      const answer = await server.call('browser_handle_dialog', input, { timeoutMs: ANSWER_TIMEOUT_MS })
      if (session.apply('browser_handle_dialog', answer, input).isError) return false
      await this.findPage()
      return session.page().kind === 'page'
    } catch {
      return false
    }
  }

  /** Many a page asks whether one really wants to go, which a hanging one can't be asked about for long. */
  async #leave(): Promise<boolean> {
    const { server, session } = this.#deps
    const input = { accept: true }
    const answer = await server.call('browser_handle_dialog', input, { timeoutMs: ANSWER_TIMEOUT_MS })
    if (session.apply('browser_handle_dialog', answer, input).isError) return false
    await this.findPage()
    return session.page().kind === 'blank'
  }

  async #stopLoading(): Promise<boolean> {
    const { server, session, stopServer } = this.#deps
    const input = { url: 'about:blank' }
    try {
      // A page that hangs takes no other address, and other tasks still need theirs.
      if (await server.closeStuck({ timeoutMs: CLOSING_MS })) {
        await this.findPage()
        return session.page().kind === 'blank'
      }
      const answer = await server.call('browser_navigate', input, { timeoutMs: RECOVERY_TIMEOUT_MS })
      const isTaken = !session.apply('browser_navigate', answer, input).isError
      if (isTaken && (!session.modalState() || (await this.#leave()))) return true
    } catch {
      // As if it had refused.
    }
    // It would block every later step too.
    await stopServer()
    session.forget('Velmora could not stop a page that kept loading.')
    return false
  }
}
