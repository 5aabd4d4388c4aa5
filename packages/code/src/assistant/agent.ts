import { toolStep } from '../models/clients.ts'
import { AGENT_TOOLS } from './agentTools.ts'
import { askInRoom } from './askInRoom.ts'
import { Declined, type OpenRequest, type Outcome } from './OpenRequests.ts'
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
  const ask = askInRoom(model, system, talk)
  let tokens = 0
  for (let step = 1; step <= MAX_STEPS; step++) {
    signal.throwIfAborted()
    const {
      text,
      calls,
      reasoning,
      cut,
      declined,
      tokens: used,
    } = await ask(target => toolStep(target, system, turns, AGENT_TOOLS, signal))
    tokens += used ?? 0
    if (reasoning !== '') tell({ t: 'reasoning', content: reasoning })
    if (text !== '') tell({ t: 'delta', content: step === 1 ? text : `\n\n${text}` })
    if (declined) throw new Declined()
    turns.push({ role: 'assistant', content: text, calls })
    if (calls.length === 0) return { tokens: tokens || null, steps: step, ...(cut && { cut }) }
    for (const call of calls) {
      signal.throwIfAborted()
      turns.push(await tools.run(call, cut && call === calls.at(-1)))
    }
  }
  const content = `I stopped after ${MAX_STEPS} steps. Tell me to continue if there is more to do.`
  tell({ t: 'delta', content: `\n\n${content}` })
  turns.push({ role: 'assistant', content })
  return { tokens: tokens || null, steps: MAX_STEPS }
}
