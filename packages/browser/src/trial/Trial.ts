import { isRecord, parseJson, textIn } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import type { Question } from '../foresight/Foreseer.ts'
import { answerText } from '../session/answerSections.ts'
import type { PageState } from '../session/BrowserSession.ts'
import { onlyReads } from './onlyReads.ts'
import type { SentRequest } from './SentRequest.ts'
import { END, GO_ON, LOOK, NOTHING, RELEASE, tryScript, WAIT, WANTS } from './trialScripts.ts'

type Run = (code: string) => Promise<McpToolResult>

/** The user didn't agree to it, or wasn't asked. */
export type KeptBack = 'refused' | 'unasked'

/**
 * Does what nobody can tell the effect of: a click, a key, a choice, a drag. What the page then wants to send is kept back
 * until it is known what it is. Most such steps only open something, and nobody has to be asked about them.
 */
export class Trial {
  #isOn = false
  /** Where it was done. */
  #page: PageState = { kind: 'blank' }
  /** What waits for the user's decision. */
  #held: { readonly toolCallId: string; readonly question: Question } | undefined

  /** The question about what a call has done already, and what the page now wants to send. */
  heldFor(toolCallId: string): Question | undefined {
    return this.#held?.toolCallId === toolCallId ? this.#held.question : undefined
  }

  /**
   * Runs a script that acts on the page, and gives the answer to it, or nothing when the page wants to send what may change
   * something. That waits for `release`.
   */
  async act(code: string, page: PageState, run: Run): Promise<McpToolResult | undefined> {
    this.#isOn = true
    this.#page = page
    return await this.#letRead(await run(tryScript(code)), run)
  }

  hold(toolCallId: string, question: Question): void {
    this.#held = { toolCallId, question }
  }

  /** Gives nothing when the page no longer wants to send it. */
  async release(run: Run): Promise<McpToolResult | undefined> {
    this.#isOn = false
    this.#held = undefined
    const answer = await run(RELEASE)
    return answerText(answer.content).includes(NOTHING) ? undefined : answer
  }

  /**
   * Makes way for another step. While that only reads, what the last one put off is still kept back; else it is waited for.
   * Gives why something never went out, if so.
   */
  async makeWay(isReading: boolean, run: Run): Promise<KeptBack | undefined> {
    if (!this.#isOn) return undefined
    const isDecided = this.#held !== undefined
    this.#held = undefined
    if (!isDecided) {
      const rest = await this.#letRead(await run(isReading ? LOOK : WAIT), run)
      if (rest && isReading) {
        this.#isOn = !answerText(rest.content).includes(NOTHING)
        return undefined
      }
    }
    const mayHaveActed = await this.end(run)
    return mayHaveActed ? (isDecided ? 'refused' : 'unasked') : undefined
  }

  /** From here on, nothing is kept back, and what was never goes out. Gives whether that may have changed something. */
  async end(run: Run): Promise<boolean> {
    if (!this.#isOn) return false
    const answer = await run(END)
    // While a dialog is open, nothing can be ended.
    this.#isOn = ![WANTS, NOTHING].some(told => answerText(answer.content).includes(told))
    return !this.#areReading(wantedIn(answer))
  }

  /** Lets out what changes nothing. Gives the last answer, or nothing when something else waits, too. */
  async #letRead(first: McpToolResult, run: Run): Promise<McpToolResult | undefined> {
    let answer = first
    for (let wanted = wantedIn(answer); wanted.length > 0; wanted = wantedIn(answer)) {
      if (!this.#areReading(wanted)) return undefined
      answer = await run(GO_ON)
    }
    return answer
  }

  #areReading(wanted: readonly SentRequest[]): boolean {
    return wanted.every(request => onlyReads(request, this.#page))
  }
}

function wantedIn({ content, isError }: McpToolResult): readonly SentRequest[] {
  const [, list = ''] = isError ? answerText(content).split(WANTS) : []
  const wanted = parseJson(list.split('\n')[0] ?? '')
  return Array.isArray(wanted)
    ? wanted.filter(isRecord).map(request => ({
        method: textIn(request, 'method'),
        url: textIn(request, 'url'),
        kind: textIn(request, 'kind'),
        body: textIn(request, 'body'),
      }))
    : []
}
