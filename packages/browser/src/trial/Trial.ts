import { isRecord, parseJson, textIn } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import { judgeRequest } from '../consequence/judgeRequest.ts'
import { HARMLESS } from '../consequence/verdict.ts'
import type { Question } from '../foresight/Foreseer.ts'
import { answerText } from '../session/answerSections.ts'
import type { PageState } from '../session/BrowserSession.ts'
import type { JudgedRequest, SentRequest } from './SentRequest.ts'
import { END, GO_ON, LOOK, NOTHING, RELEASE, tryScript, WAIT, WANTS } from './trialScripts.ts'

type Run = (code: string) => Promise<McpToolResult>

/** The user didn't agree to it, or wasn't asked. */
export type KeptBack = 'refused' | 'unasked'

/** What a step did, and what the page now wants to send for it. */
export interface HeldStep {
  readonly toolCallId: string
  /** As it would have been asked before the step. */
  readonly question: Question
  readonly wanted: readonly JudgedRequest[]
}

type Tried =
  | { readonly answer: McpToolResult; readonly wanted?: undefined }
  | { readonly wanted: readonly JudgedRequest[]; readonly answer?: undefined }

/**
 * Does what nobody can tell the effect of: a click, a key, a choice, a drag. What the page then wants to send is kept back
 * until it is known what it is. Most such steps only open something, and nobody has to be asked about them.
 */
export class Trial {
  #isOn = false
  /** Where it was done. */
  #page: PageState = { kind: 'blank' }
  /** What waits for the user's decision. */
  #held: HeldStep | undefined

  /** What a call has done already, if the page now wants to send something for it. */
  heldFor(toolCallId: string): HeldStep | undefined {
    return this.#held?.toolCallId === toolCallId ? this.#held : undefined
  }

  /**
   * Runs a script that acts on the page, and gives the answer to it, or what the page wants to send when that may change
   * something. It waits for `release`.
   */
  async act(code: string, page: PageState, run: Run): Promise<Tried> {
    this.#isOn = true
    this.#page = page
    return await this.#letRead(await run(tryScript(code)), run)
  }

  hold(step: HeldStep): void {
    this.#held = step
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
      const { answer } = await this.#letRead(await run(isReading ? LOOK : WAIT), run)
      if (answer && isReading) {
        this.#isOn = !answerText(answer.content).includes(NOTHING)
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
    return this.#consequential(wantedIn(answer)).length > 0
  }

  /** Lets out what changes nothing. Gives the last answer, unless something else waits, too. */
  async #letRead(first: McpToolResult, run: Run): Promise<Tried> {
    let answer = first
    for (let sent = wantedIn(answer); sent.length > 0; sent = wantedIn(answer)) {
      const wanted = this.#consequential(sent)
      if (wanted.length > 0) return { wanted }
      answer = await run(GO_ON)
    }
    return { answer }
  }

  #consequential(wanted: readonly SentRequest[]): readonly JudgedRequest[] {
    return wanted
      .map(request => ({ request, verdict: judgeRequest(request, this.#page) }))
      .filter(({ verdict }) => verdict !== HARMLESS)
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
