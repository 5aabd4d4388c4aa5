import { expect, test } from 'vitest'
import type { ModelRequest, TranscriptMessage } from './contract.ts'
import { type Script, ScriptedProvider } from './ScriptedProvider.ts'
import { blockMessages } from './transcript.ts'

const signal = new AbortController().signal
const request = (...messages: TranscriptMessage[]): ModelRequest => {
  return { system: '', tools: [], messages, maxTokens: 16_000, effort: 'medium' }
}
const callWait = { name: 'wait', input: { seconds: 1 } }

test('a script plays turn by turn and says when it has none left', async () => {
  const model = new ScriptedProvider([{ toolCalls: [callWait, callWait] }, () => ({ text: 'Done.' })])
  const first = await model.step(request(), signal)
  expect(first).toMatchObject({ stopReason: 'tool_use', text: '' })
  expect(first.assistant.content).toEqual([
    { type: 'tool_use', id: 'toolu_s1', ...callWait },
    { type: 'tool_use', id: 'toolu_s2', ...callWait },
  ])
  expect(await model.step(request(), signal)).toMatchObject({
    stopReason: 'end_turn',
    assistant: { content: [{ type: 'text', text: 'Done.' }] },
  })
  await expect(model.step(request(), signal)).rejects.toThrow('Scripted provider ran out of turns at step 2.')
})

test('a turn that is cancelled while it waits is played again', async () => {
  const model = new ScriptedProvider([{ text: 'Late.', delayMs: 20 }])
  const controller = new AbortController()
  const step = model.step(request(), controller.signal)
  controller.abort(new Error('paused'))
  await expect(step).rejects.toThrow('paused')
  expect(model.stepsTaken).toBe(0)
  expect((await model.step(request(), signal)).text).toBe('Late.')
})

test('a turn sees the newest tool results and every call id that was cited', async () => {
  const results = (id: string, text: string, isError = false) =>
    blockMessages.toolResultsMessage(
      [{ modelCallId: id, isError, content: [{ type: 'text', text }] }],
      ['Hurry.'],
    )
  const script: Script = view => ({
    text: JSON.stringify([view.lastToolResults(), view.allCallIds()]),
  })
  const transcript = [
    results('toolu_1', 'call_id: tc_1\nstatus: ok'),
    { role: 'user', content: { kind: 'tool_results', results: [], notes: [] } },
    results('toolu_2', 'no id', true),
    blockMessages.userMessage('call_id: tc_9'),
  ] as const
  const { text } = await new ScriptedProvider(script).step(request(...transcript), signal)
  expect(JSON.parse(text)).toEqual([[{ modelCallId: 'toolu_2', isError: true, text: 'no id' }], ['tc_1']])
})
