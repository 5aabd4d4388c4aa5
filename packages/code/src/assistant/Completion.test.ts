import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { until } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import { startChatServer } from '@velmora/inference/testing'
import { expect, onTestFinished, test } from 'vitest'
import { localModels, openCode } from '../testing/openCode.ts'
import { tidyCompletion } from './tidyCompletion.ts'

/** A server that fills in, and answers every prefix that ends in "slow" only when the connection is gone. */
async function startInfillServer() {
  const asked: string[] = []
  let isLoading = true
  const server = createServer(async (request, response) => {
    let text = ''
    for await (const piece of request) text += piece
    const body: unknown = JSON.parse(text)
    const prefix = isRecord(body) ? String(body.input_prefix) : ''
    asked.push(`${request.url} ${prefix}`)
    if (isLoading) {
      isLoading = false
      response.writeHead(503).end('{"error":{"message":"Loading model"}}')
    } else if (!prefix.endsWith('slow')) response.end(JSON.stringify({ content: ` + 1;\n${prefix}` }))
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    server.close()
    server.closeAllConnections()
  })
  const { port } = server.address() as AddressInfo
  return { asked, baseUrl: `http://127.0.0.1:${port}/v1` }
}

test('the smallest running model for code completes, and only the newest place', async () => {
  const { asked, baseUrl } = await startInfillServer()
  const endpoint = { baseUrl, apiKey: 'key', model: 'm', context: 4_096 }
  const nowhere = { ...endpoint, baseUrl: 'http://127.0.0.1:1/v1' }
  const ai = localModels([
    { modelId: 'chat', variantId: 'q4', endpoint: nowhere, parameters: 1 },
    { modelId: 'big', variantId: 'q4', endpoint: nowhere, parameters: 9, coding: true },
    { modelId: 'small', variantId: 'q4', endpoint, parameters: 3, coding: true },
  ])
  const { code } = await openCode({}, { ai })
  // The first request loads the HTTP client, and a busy computer may need longer for that than a completion has.
  expect(await code('complete', { prefix: 'first', suffix: '' })).toEqual({ text: '' })
  const slow = code('complete', { prefix: 'slow', suffix: '' })
  await until(() => asked.includes('/infill slow'), 20_000)
  expect(await code('complete', { prefix: 'a', suffix: '\n  b' })).toEqual({ text: ' + 1;\na' })
  expect(await slow).toEqual({ text: '' })
  expect(asked.slice(-2)).toEqual(['/infill slow', '/infill a'])
})

test('a model that can’t fill in is asked in words, from then on at once', async () => {
  const { endpoint, requests, refusals, close } = await startChatServer([
    { text: '```ts\nx + 1\n```' },
    { text: 'return y' },
  ])
  onTestFinished(close)
  const model = { modelId: 'small', variantId: 'q4', endpoint: { ...endpoint, context: 4_096 } }
  const { code } = await openCode({}, { ai: localModels([model]) })
  expect(await code('complete', { prefix: 'return ', suffix: '' })).toEqual({ text: 'x + 1' })
  expect(await code('complete', { prefix: 'return ', suffix: '' })).toEqual({ text: 'y' })
  // There is no third answer.
  expect(await code('complete', { prefix: 'return ', suffix: '' })).toEqual({ text: '' })
  expect(requests).toHaveLength(3)
  expect(refusals.filter(refusal => refusal.includes('/infill'))).toHaveLength(1)
})

test('without a model on this computer there is nothing to propose', async () => {
  const { code } = await openCode({}, { anthropicKey: () => 'key' })
  expect(await code('complete', { prefix: 'a', suffix: '' })).toEqual({ text: '' })
})

test.each([
  ['stops where the code goes on', 'a()\r\nb()\r\n}\r\nc()', '\n}\n', 'a()\nb()'],
  ['keeps a first line that comes again', '}', '\n}\n', '}'],
  ['compares the rest of the cursor’s line', 'a\n) + b', ') + b\n', 'a'],
  ['drops what only closes it', 'a = 1\n\n ;', '', 'a = 1'],
  ['drops blanks at its end', 'a = \t', 'x', 'a ='],
  ['leaves a closing bracket on its own line', '\n    a()\n  ', '}\n', '\n    a()\n  '],
  ['doesn’t close a bracket twice', '\n    a()\n  }', '})\n', '\n    a()\n  '],
  ['doesn’t close it twice on the same line either', 'a, b(c)) + d', ')\n', 'a, b(c)'],
  ['ends with the quotation that it stands in', "./a'", "'\n", './a'],
  ['ends with its element', 'Hi <b>you</b></p>\n<p>', '</p>\n', 'Hi <b>you</b>'],
  [
    'closes the brackets that it opens',
    '\n    if (a) {\n      b()\n    }\n  ',
    '}',
    '\n    if (a) {\n      b()\n    }\n  ',
  ],
])('a completion %s', (_, text, suffix, tidy) => {
  expect(tidyCompletion(text, suffix)).toBe(tidy)
})
