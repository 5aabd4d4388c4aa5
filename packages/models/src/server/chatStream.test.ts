import { expect, test } from 'vitest'
import { type ChatChunk, parseChatStream } from './chatStream.ts'

/** Reads a stream whose blocks end after every few bytes, also within a character. */
async function read(text: string, blockSize = 3): Promise<ChatChunk[]> {
  const bytes = new TextEncoder().encode(text)
  async function* blocks() {
    for (let at = 0; at < bytes.length; at += blockSize) yield bytes.subarray(at, at + blockSize)
  }
  const chunks: ChatChunk[] = []
  for await (const chunk of parseChatStream(blocks())) chunks.push(chunk)
  return chunks
}

test('An answer comes apart from its reasoning, however the network cuts it', async () => {
  const chunks = await read(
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
  expect(chunks).toEqual([
    { type: 'delta', reasoning: 'Hm…' },
    { type: 'delta', content: 'Grüße 👋' },
    { type: 'done', finish: 'length', usage: { promptTokens: 7, completionTokens: 0 } },
  ])
})

test('A stream that just closes still ends, without its incomplete last event', async () => {
  expect(await read('data: {"choices":[{"delta":{"content":"a"}}]}\n\ndata: {"choi')).toEqual([
    { type: 'delta', content: 'a' },
    { type: 'done', finish: 'stop', usage: null },
  ])
})

test.for([
  ['data: {"error":{"message":"Out of luck"}}\n\n', 'engine_failed', 'Out of luck'],
  ['data: {oops\n\n', 'bad_response', 'llama-server sent an unreadable stream event.'],
])('%s fails with a reason', async ([text = '', code, message]) => {
  await expect(read(text)).rejects.toMatchObject({ code, message })
})
