import { stripThinking } from '@velmora/core/types'
import { isRecord, parseJson, parseRecord, textIn } from '@velmora/ground'
import type { ChatToolCall } from './chatMessages.ts'

// A model may lose itself in blanks, so no pattern tries them in more than one way.
const TAGGED = /<tool_call>([\s\S]*?)(?:<\/tool_call>|$)/g
const FENCED = /^```\w*\s([\s\S]*)```$/

interface CallsInText {
  readonly calls: readonly ChatToolCall[]
  /** What the model said beside them. */
  readonly text: string
}

/**
 * The calls that a model wrote into its text, where its server doesn't find them. Between the tags that many models
 * use, a call is one; without them, only where the answer holds nothing else and one of the tools has that name.
 */
export function callsInText(text: string, tools: ReadonlySet<string>): CallsInText | undefined {
  if (tools.size === 0) return undefined
  // What it only thought of calling stays a thought.
  const said = stripThinking(text, 'begun')
  const tagged = [...said.matchAll(TAGGED)].flatMap(([, json = '']) => callIn(parseRecord(json)) ?? [])
  if (tagged.length > 0) return { calls: tagged.map(numbered), text: said.replace(TAGGED, '').trim() }
  const written = parseJson(FENCED.exec(said)?.[1] ?? said)
  const calls = (Array.isArray(written) ? written : [written]).map(callIn)
  const areCalls = calls.length > 0 && calls.every(call => call && tools.has(call.name))
  return areCalls ? { calls: calls.flatMap(call => call ?? []).map(numbered), text: '' } : undefined
}

interface WrittenCall {
  readonly name: string
  readonly arguments: string
}

/** Models differ in what they call the parts. */
function callIn(written: unknown): WrittenCall | undefined {
  if (!isRecord(written)) return undefined
  const call: Readonly<Record<string, unknown>> = isRecord(written.function) ? written.function : written
  const name = textIn(call, 'name')
  const args = call.arguments ?? call.parameters ?? {}
  if (name === '') return undefined
  return { name, arguments: typeof args === 'string' ? args : JSON.stringify(args) }
}

function numbered(called: WrittenCall, index: number): ChatToolCall {
  return { id: `call_${Date.now().toString(36)}_${index}`, type: 'function', function: called }
}
