import { toolStep } from '../models/clients.ts'
import {
  CHARACTERS_PER_TOKEN,
  type CodeModelTarget,
  type CodeTurn,
  tokensOf,
} from '../models/conversation.ts'
import { AGENT_TOOLS } from './agentTools.ts'
import { Declined, type OpenRequest, type Outcome } from './OpenRequests.ts'
import type { ToolRunner } from './ToolRunner.ts'

const MAX_STEPS = 30
const FULL = 0.75
const SHORT_RESULT = 400

interface AgentTask {
  readonly target: CodeModelTarget
  /** How much the model can take in, in tokens. */
  readonly window: number
  readonly system: string
  readonly turns: readonly CodeTurn[]
  readonly tools: ToolRunner
}

/** Lets the model work with its tools until it has nothing more to do. */
export async function agent(
  { signal, tell }: OpenRequest,
  { target, window, system, turns: asked, tools }: AgentTask,
): Promise<Outcome> {
  const turns = [...asked]
  let tokens = 0
  for (let step = 1; step <= MAX_STEPS; step++) {
    signal.throwIfAborted()
    shortenResults(turns, window * FULL - tokensOf(system))
    const {
      text,
      calls,
      reasoning,
      cut,
      declined,
      tokens: used,
    } = await toolStep(target, system, turns, AGENT_TOOLS, signal)
    tokens += used ?? 0
    if (reasoning !== '') tell({ t: 'reasoning', content: reasoning })
    if (text !== '') tell({ t: 'delta', content: step === 1 ? text : `\n\n${text}` })
    if (declined) throw new Declined()
    turns.push({ role: 'assistant', content: text, calls })
    if (calls.length === 0) return { tokens: tokens || null, steps: step, ...(cut && { cut }) }
    for (const call of calls) {
      signal.throwIfAborted()
      const content = await tools.run(call, cut && call === calls.at(-1))
      turns.push({ role: 'tool', callId: call.id, name: call.name, content })
    }
  }
  const content = `\n\nI stopped after ${MAX_STEPS} steps. Tell me to continue if there is more to do.`
  tell({ t: 'delta', content })
  return { tokens: tokens || null, steps: MAX_STEPS }
}

/**
 * Makes room by shortening what tools gave, the oldest first. What the model has not read yet is shortened last, and
 * keeps as much as fits.
 */
export function shortenResults(turns: CodeTurn[], room: number): void {
  let size = turns.reduce((sum, { content }) => sum + tokensOf(content), 0)
  const read = turns.findLastIndex(({ role }) => role === 'assistant')
  for (const [index, turn] of turns.entries()) {
    if (size <= room) return
    if (turn.role !== 'tool' || turn.content.length <= SHORT_RESULT) continue
    const missing = index > read ? (size - room) * CHARACTERS_PER_TOKEN : Number.POSITIVE_INFINITY
    const kept = Math.max(300, Math.floor(turn.content.length - missing))
    turns[index] = { ...turn, content: `${turn.content.slice(0, kept)}\n… (shortened to save room)` }
    size -= tokensOf(turn.content.slice(kept)) - 20
  }
}
