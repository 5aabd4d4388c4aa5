import type { ToolInput } from '@velmora/core/tools'
import type { McpCallOptions, McpServerConnection, McpToolResult } from '@velmora/mcp'
import { answerText, splitSections } from './session/answerSections.ts'
import { EMPTY_FRAMES } from './session/emptyFrames.ts'
import { factsScript } from './session/factsScript.ts'
import { factsIn } from './session/pageFacts.ts'
import { RUN_SCRIPT } from './session/script.ts'
import type { PageAnswer } from './tools/browserTool.ts'
import { downloadsIn } from './tools/results.ts'

/** A step may not begin while the browser is about to close. */
const IDLE_MARGIN_MS = 5_000
const CLOSE_TIMEOUT_MS = 5_000
/** A frame that never loads, such as an advertisement, would keep the whole page from being read. */
const FRAME_PATIENCE_MS = 8_000

/** The outside program that drives the browser, with what its answers and its silence mean for later calls. */
export class AutomationServer {
  readonly #connection: McpServerConnection
  /** After how long without a call the browser closes by itself; 0 for never. */
  readonly #idleCloseMs: number
  #lastCallStarted = 0
  /** Told by answers that the agent didn't get. */
  #downloads: string[] = []

  constructor(connection: McpServerConnection, idleCloseMs: number) {
    this.#connection = connection
    this.#idleCloseMs = idleCloseMs
  }

  async call(name: string, args: ToolInput, options: McpCallOptions): Promise<McpToolResult> {
    // The browser counts its idle time from here.
    this.#lastCallStarted = Date.now()
    return await this.#connection.callTool(name, args, options)
  }

  /** For Velmora's own use. What the answer says of downloads, the server says only once. */
  async ask(name: string, args: ToolInput, options: McpCallOptions): Promise<McpToolResult> {
    const answer = await this.call(name, args, options)
    this.#downloads.push(...downloadsIn(splitSections(answerText(answer.content))))
    return answer
  }

  /** Reads the whole page, with the hints of the elements that a step names. Some pages still build themselves meanwhile. */
  async read(named: readonly string[], options: McpCallOptions, tries = 3): Promise<PageAnswer> {
    const emptyFrames = () => void this.call(RUN_SCRIPT, { code: EMPTY_FRAMES }, options).catch(() => {})
    const timer = setTimeout(emptyFrames, FRAME_PATIENCE_MS)
    const outline = this.ask('browser_snapshot', { boxes: true }, options)
    const answer = await outline.finally(() => clearTimeout(timer))
    const code = factsScript(answerText(answer.content), named)
    const facts = factsIn(answer.isError ? answer : await this.ask(RUN_SCRIPT, { code }, options))
    return facts.isChanging && tries > 1 ? await this.read(named, options, tries - 1) : { answer, facts }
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

  #isIdleFor(ms: number): boolean {
    if (this.#idleCloseMs === 0 || this.#lastCallStarted === 0) return false
    return Date.now() - this.#lastCallStarted >= ms
  }
}
