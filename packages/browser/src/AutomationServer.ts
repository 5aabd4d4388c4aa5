import type { ToolInput } from '@velmora/core/tools'
import { textIn } from '@velmora/ground'
import type { McpCallOptions, McpServerConnection, McpToolResult } from '@velmora/mcp'
import { answerText, splitSections } from './session/answerSections.ts'
import { fieldKindsScript, withFieldKinds } from './session/fieldKinds.ts'
import { RUN_SCRIPT } from './session/script.ts'
import { downloadsIn } from './tools/results.ts'

/** A step may not begin while the browser is about to close. */
const IDLE_MARGIN_MS = 5_000
const CLOSE_TIMEOUT_MS = 5_000

/** The outside program that drives the browser, with what its answers and its silence mean for later calls. */
export class AutomationServer {
  readonly #connection: McpServerConnection
  /** After how long without a call the browser closes by itself; 0 for never. */
  readonly #idleCloseMs: number
  #lastCallStarted = 0
  /** It knows only the elements of its last snapshot, and that was of one. */
  #isNarrow = false
  /** Told by answers that the agent didn't get. */
  #downloads: string[] = []

  constructor(connection: McpServerConnection, idleCloseMs: number) {
    this.#connection = connection
    this.#idleCloseMs = idleCloseMs
  }

  /** A snapshot comes with what the page's code says of its fields. */
  async call(name: string, args: ToolInput, options: McpCallOptions): Promise<McpToolResult> {
    const answer = await this.#send(name, args, options)
    if (name !== 'browser_snapshot' || answer.isError) return answer
    const code = fieldKindsScript(answerText(answer.content))
    if (code === undefined) return answer
    const kinds = answerText((await this.ask(RUN_SCRIPT, { code }, options)).content)
    const content = answer.content.map(part =>
      part.type === 'text' ? { ...part, text: withFieldKinds(textIn(part, 'text'), kinds) } : part,
    )
    return { ...answer, content }
  }

  /** For Velmora's own use. What the answer says of downloads, the server says only once. */
  async ask(name: string, args: ToolInput, options: McpCallOptions): Promise<McpToolResult> {
    const answer = await this.call(name, args, options)
    this.#keepDownloads(answer)
    return answer
  }

  /** Before a step that names an element: it must know them all again. */
  async widen(options: McpCallOptions): Promise<void> {
    if (this.#isNarrow) this.#keepDownloads(await this.#send('browser_snapshot', {}, options))
  }

  /** What the agent has yet to hear of files that came. */
  takeDownloads(): readonly string[] {
    return this.#downloads.splice(0)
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

  async #send(name: string, args: ToolInput, options: McpCallOptions): Promise<McpToolResult> {
    // The browser counts its idle time from here.
    this.#lastCallStarted = Date.now()
    const answer = await this.#connection.callTool(name, args, options)
    if (name === 'browser_snapshot' && !answer.isError) this.#isNarrow = args.target !== undefined
    return answer
  }

  #keepDownloads({ content }: McpToolResult): void {
    this.#downloads.push(...downloadsIn(splitSections(answerText(content))))
  }

  #isIdleFor(ms: number): boolean {
    if (this.#idleCloseMs === 0 || this.#lastCallStarted === 0) return false
    return Date.now() - this.#lastCallStarted >= ms
  }
}
