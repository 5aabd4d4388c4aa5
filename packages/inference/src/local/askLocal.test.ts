import { expect, test } from 'vitest'
import type { AnswerPiece } from '../Answer.ts'
import { parseChatStream } from './askLocal.ts'
import { sse } from './sse.ts'

/** Reads a stream whose blocks end after every few bytes, also within a character. */
async function read(text: string, blockSize = 3): Promise<AnswerPiece[]> {
  const bytes = new TextEncoder().encode(text)
  async function* blocks() {
    for (let at = 0; at < bytes.length; at += blockSize) yield bytes.subarray(at, at + blockSize)
  }
  const pieces: AnswerPiece[] = []
  for await (const piece of parseChatStream(sse(blocks(), 'The model'))) pieces.push(piece)
  return pieces
}

test('An answer comes apart from its reasoning, however the network cuts it', async () => {
  const pieces = await read(
    [
      'data: {"choices":[{"delta":{"role":"assistant","content":null}}]}',
      ': keep-alive',
      'data: {"choices":[{"delta":{"reasoning_content":"Hm…"}}]}',
      'data: {"choices":[{"delta":{"content":"Grüße 👋"},"finish_reason":"length"}]}',
      'data: {"choices":[],"usage":{"prompt_tokens":7}}',
      'data: [DONE]',
      'data: not read',
      '',
    ].join('\r\n\r\n'),
  )
  const usage = { inputTokens: 7, outputTokens: 0, cacheWriteTokens: 0, cacheReadTokens: 0 }
  expect(pieces).toEqual([
    { type: 'delta', reasoning: 'Hm…' },
    { type: 'delta', content: 'Grüße 👋' },
    { type: 'done', stopReason: 'max_tokens', usage },
  ])
})

test('A stream that just closes still ends, without its incomplete last event', async () => {
  expect(await read('data: {"choices":[{"delta":{"content":"a"}}]}\n\ndata: {"choi')).toEqual([
    { type: 'delta', content: 'a' },
    { type: 'done', stopReason: 'other', usage: null },
  ])
})

test.for([
  ['data: {"error":{"message":"Out of luck"}}\n\n', 'stopped', 'Out of luck'],
  ['data: {"error":{}}\n\n', 'stopped', 'The model stopped the answer.'],
  ['data: {oops\n\n', 'unreadable', "The model sent an answer that can't be read. Try again."],
])('%s fails with a reason', async ([text = '', kind, message]) => {
  await expect(read(text)).rejects.toMatchObject({ kind, message })
})
