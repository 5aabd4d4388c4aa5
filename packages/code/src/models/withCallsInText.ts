import { isRecord, parseRecord, textIn } from '@velmora/ground'
import type { CodeToolCall } from './conversation.ts'

const CALL = /<tool_call>\s*([\s\S]*?)\s*(?:<\/tool_call>|$)/g

/** Some models on this computer write their calls into the text, where their server doesn't find them. */
export function withCallsInText(
  text: string,
  calls: readonly CodeToolCall[],
): { readonly text: string; readonly calls: readonly CodeToolCall[] } {
  if (calls.length > 0) return { text, calls }
  const written = [...text.matchAll(CALL)].flatMap(([, json = ''], index): CodeToolCall[] => {
    const call = parseRecord(json) ?? {}
    const name = textIn(call, 'name')
    const args = isRecord(call.arguments) ? call.arguments : parseRecord(textIn(call, 'arguments'))
    return name ? [{ id: `call_${Date.now()}_${index}`, name, args: args ?? {} }] : []
  })
  return written.length > 0 ? { text: text.replace(CALL, '').trim(), calls: written } : { text, calls }
}
