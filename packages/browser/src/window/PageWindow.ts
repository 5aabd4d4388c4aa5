import { sessionEnv, UserError } from '@velmora/ground'
import { McpServerConnection } from '@velmora/mcp'
import type { BrowserSettings } from '../launch/BrowserOptions.ts'
import { buildServerSpec } from '../launch/serverSpec.ts'
import { setPreferences } from '../launch/setPreferences.ts'
import { RUN_SCRIPT } from '../session/script.ts'
import { BE_DONE, type LeftWindow, showToUser, UNTIL_CLOSED, type Visit, visitIn } from './visit.ts'

const OPENING_MS = 60_000
/** As long as timers reach, which is weeks. */
const ANY_TIME_MS = 2 ** 31 - 1

/**
 * The agent's browser in a window, for the user alone: of what happens there, only how it was left is learnt, and what was sent to
 * places where they had refused something. No other browser may run on the same profile meanwhile.
 */
export class PageWindow {
  /** How it was left, once it is closed; nothing when the browser broke off. */
  readonly closed: Promise<LeftWindow | undefined>
  readonly #server: McpServerConnection

  private constructor(server: McpServerConnection) {
    this.#server = server
    this.closed = this.#untilClosed()
  }

  static async open(
    settings: BrowserSettings,
    visit: Visit,
    refusedPlaces: readonly string[] = [],
  ): Promise<PageWindow> {
    await setPreferences(settings.profileDir, NO_PASSWORDS)
    const session = Object.entries(sessionEnv(process.env)).map(([name, value = '']) => [name, value])
    const env = { ...Object.fromEntries(session), ...settings.env }
    const server = new McpServerConnection(
      buildServerSpec({ ...settings, env, headless: false, idleTimeoutMs: 0 }),
    )
    const answer = await server
      .callTool(RUN_SCRIPT, { code: showToUser(visit, refusedPlaces) }, { timeoutMs: OPENING_MS })
      .catch(() => undefined)
    if (answer && !answer.isError) return new PageWindow(server)
    await server.stop()
    throw new UserError('The browser could not open a window. Try again, or restart Velmora.')
  }

  toFront(): void {
    const code = 'page => page.bringToFront()'
    void this.#server.callTool(RUN_SCRIPT, { code }).catch(() => {})
  }

  async close(): Promise<void> {
    await this.#server.callTool(RUN_SCRIPT, { code: BE_DONE }).catch(() => this.#server.stop())
    await this.closed
  }

  async #untilClosed(): Promise<LeftWindow | undefined> {
    try {
      const answer = await this.#server.callTool(
        RUN_SCRIPT,
        { code: UNTIL_CLOSED },
        { timeoutMs: ANY_TIME_MS },
      )
      return visitIn(answer)
    } catch {
      return undefined
    } finally {
      await this.#server.stop()
    }
  }
}

/** The browser would offer to keep what is typed there, with which the agent could sign in and pay by itself. */
const NO_PASSWORDS = { credentials_enable_service: false, autofill: { credit_card_enabled: false } }
