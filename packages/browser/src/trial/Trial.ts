import { isRecord, parseJson, textIn } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import type { Question } from '../foresight/Foreseer.ts'
import { answerText } from '../session/answerSections.ts'
import { onlyReads } from './onlyReads.ts'
import type { SentRequest } from './SentRequest.ts'
import { END, GO_ON, NOTHING, RELEASE, tryScript, WANTS } from './trialScripts.ts'

type Run = (code: string) => Promise<McpToolResult>

/**
 * Does what nobody can tell the effect of: a click, a key, a choice, a drag. What the page then wants to send is kept back
 * until it is known what it is. Most such steps only open something, and nobody has to be asked about them.
 */
export class Trial {
  #isOn = false
  /** What waits for the user's decision. */
  #held: { readonly toolCallId: string; readonly question: Question } | undefined

  /** The question about what a call has pressed already, and what the page now wants to send. */
  heldFor(toolCallId: string): Question | undefined {
    return this.#held?.toolCallId === toolCallId ? this.#held.question : undefined
  }

  /**
   * Runs a script that acts on the page, and gives the answer to it, or nothing when the page wants to send what may change
   * something. That waits for `release`.
   */
  async press(act: string, isWrittenOn: boolean, run: Run): Promise<McpToolResult | undefined> {
    this.#isOn = true
    let answer = await run(tryScript(act))
    for (let wanted = wantedIn(answer); wanted.length > 0; wanted = wantedIn(answer)) {
      if (!wanted.every(request => onlyReads(request, isWrittenOn))) return undefined
      answer = await run(GO_ON)
    }
    return answer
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

  /** From here on, nothing is kept back, and what was never goes out. Gives whether the user should know of that. */
  async end(run: Run): Promise<boolean> {
    if (!this.#isOn) return false
    const isDecided = this.#held !== undefined
    this.#held = undefined
    const answer = await run(END)
    const wanted = wantedIn(answer)
    // While a dialog is open, nothing can be ended.
    this.#isOn = wanted.length === 0 && !answerText(answer.content).includes(NOTHING)
    return !isDecided && !wanted.every(request => onlyReads(request, false))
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
