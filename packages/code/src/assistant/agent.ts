import { MAX_EQUAL_FAILURES } from '@velmora/core'
import { toolStep } from '../models/clients.ts'
import type { CodeToolCall, ToolTurn } from '../models/conversation.ts'
import { AGENT_TOOLS } from './agentTools.ts'
import { askAbout } from './askAbout.ts'
import { NO_ANSWER, type OpenRequest, type Outcome, refuseUseless } from './OpenRequests.ts'
import type { Talk } from './Talk.ts'
import type { ToolRunner } from './ToolRunner.ts'
import type { PatientModel } from './untilAnswered.ts'

const MAX_STEPS = 30

interface AgentTask {
  readonly model: PatientModel
  readonly system: string
  readonly talk: Talk
  readonly tools: ToolRunner
}

/** Lets the model work with its tools until it has nothing more to do. */
export async function agent(
  { signal, tell }: OpenRequest,
  { model, system, talk, tools }: AgentTask,
): Promise<Outcome> {
  const { turns } = talk
  const ask = askAbout(talk, model, system)
  let tokens = 0
  /** How the latest step failed, and how often in a row. */
  let failure: string | undefined
  let times = 0
  let wasLost = false
  const stop = (steps: number, why: string): Outcome => {
    tell({ t: 'delta', content: `\n\n${why}` })
    turns.push({ role: 'assistant', content: why })
    return { tokens: tokens || null, steps }
  }
  for (let step = 1; step <= MAX_STEPS; step++) {
    signal.throwIfAborted()
    const reply = await ask(target => toolStep(target, system, turns, AGENT_TOOLS, signal))
    const { text, calls, reasoning, cut } = reply
    tokens += reply.tokens ?? 0
    if (reasoning !== '') tell({ t: 'reasoning', content: reasoning })
    if (text !== '') tell({ t: 'delta', content: step === 1 ? text : `\n\n${text}` })
    // Code may repeat itself, too. A call that was cut off can be made in smaller steps.
    const isLost = reply.gotNowhere && (wasLost || calls.length === 0)
    refuseUseless({ ...reply, gotNowhere: isLost ? reply.gotNowhere : undefined })
    wasLost = reply.gotNowhere !== undefined
    // After its work, a model may leave it at that.
    if (step === 1 && text === '' && calls.length === 0) throw new Error(NO_ANSWER)
    turns.push({ role: 'assistant', content: text, calls })
    if (calls.length === 0) return { tokens: tokens || null, steps: step, ...(cut && { cut }) }
    const outcomes = new Set<string | undefined>()
    for (const call of calls) {
      signal.throwIfAborted()
      const result = await tools.run(call, cut && call === calls.at(-1))
      turns.push(result)
      outcomes.add(failureOf(call, result))
    }
    // Of calls that were made at once, the model hasn't read yet why the first one failed.
    const latest = outcomes.size === 1 ? [...outcomes][0] : undefined
    times = latest === failure ? times + 1 : 1
    failure = latest
    if (failure && times >= MAX_EQUAL_FAILURES) return stop(step, FAILS_AGAIN)
  }
  return stop(MAX_STEPS, `I stopped after ${MAX_STEPS} steps. Tell me to continue if there is more to do.`)
}

const FAILS_AGAIN = `I stopped, because the same step failed ${MAX_EQUAL_FAILURES} times in a row. Tell me how to go on, or choose another model.`

/** What makes a failure the same as the one before. Different commands may all end without a word. */
function failureOf({ name, args }: CodeToolCall, { content }: ToolTurn): string | undefined {
  if (content.startsWith('Error: ')) return `${name} ${content}`
  return /^Exit code: (?!0\n)/.test(content) ? `${JSON.stringify(args)} ${content}` : undefined
}
