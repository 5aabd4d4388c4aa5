import type { ToolInput } from '@velmora/core/tools'
import type { McpCallOptions, McpServerConnection, McpToolResult } from '@velmora/mcp'

/** A step may not begin while the browser is about to close. */
const IDLE_MARGIN_MS = 5_000
const CLOSE_TIMEOUT_MS = 5_000

/** The outside program that drives the browser, with what its silence means for later calls. */
export class AutomationServer {
  readonly #connection: McpServerConnection
  /** After how long without a call the browser closes by itself; 0 for never. */
  readonly #idleCloseMs: number
  #lastCallStarted = 0

  constructor(connection: McpServerConnection, idleCloseMs: number) {
    this.#connection = connection
    this.#idleCloseMs = idleCloseMs
  }

  async call(name: string, args: ToolInput, options: McpCallOptions): Promise<McpToolResult> {
    // The browser counts its idle time from here.
    this.#lastCallStarted = Date.now()
    return await this.#connection.callTool(name, args, options)
  }

  mayHaveClosed(): boolean {
    return this.#isIdleFor(this.#idleCloseMs - IDLE_MARGIN_MS)
  }

  /** Whether the browser should hear something, if it is to stay open. */
  isHalfIdle(): boolean {
    return this.#isIdleFor(this.#idleCloseMs / 2)
  }

  /** In order, so that the browser keeps what sites stored. */
  async closeBrowser(): Promise<void> {
    if (this.#connection.state !== 'ready') return
    await this.#connection.callTool('browser_close', {}, { timeoutMs: CLOSE_TIMEOUT_MS }).catch(() => {})
  }

  /** Ends the program, and the browser with it. The next call starts another. */
  stop(): Promise<void> {
    return this.#connection.stop()
  }

  #isIdleFor(ms: number): boolean {
    if (this.#idleCloseMs === 0 || this.#lastCallStarted === 0) return false
    return Date.now() - this.#lastCallStarted >= ms
  }
}
