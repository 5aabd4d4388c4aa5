import { expect, it } from 'vitest'
import { requestBody } from './requestBody.ts'

it('writes what JSON.stringify would, also when the conversation has grown', async () => {
  const messages = [{ role: 'user', content: '“a”, \ufffd' }]
  const params = { model: 'm', tools: undefined, stream: true }
  const sent = async (conversation: object[]) => {
    const { body, length } = requestBody({ ...params, messages: conversation })
    const text = await new Response(body).text()
    expect(Buffer.byteLength(text)).toBe(length)
    return JSON.parse(text)
  }
  expect(await sent([])).toEqual({ model: 'm', stream: true, messages: [] })
  for (const content of ['one', 'two']) {
    messages.push({ role: 'assistant', content })
    expect(await sent(messages)).toEqual({ model: 'm', stream: true, messages })
  }
})
