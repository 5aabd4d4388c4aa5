import { blockMessages, type TranscriptMessage } from '@velmora/core'
import { expect, test } from 'vitest'
import { toAnthropic } from './anthropicMessages.ts'

function steps(count: number, chars: number): TranscriptMessage[] {
  const image = { type: 'image', mediaType: 'image/png', dataBase64: 'A'.repeat(chars) } as const
  return Array.from({ length: count }, (_, i) => [
    { role: 'assistant' as const, content: [{ type: 'tool_use', id: `${i}`, name: 'look', input: {} }] },
    blockMessages.toolResultsMessage([
      { modelCallId: `${i}`, isError: i % 5 === 0, content: [image], summary: `Look at page ${i}` },
    ]),
  ]).flat()
}

test.each([
  ['many', 60, 4],
  ['large', 9, 5_000_000],
])('of %s pictures the latest few are sent, and the beginning mostly stays the same', (_, count, chars) => {
  const conversation = steps(count, chars)
  let changes = 0
  let before = ''
  for (let length = 2; length <= conversation.length; length += 2) {
    const sent = JSON.stringify(toAnthropic(conversation.slice(0, length))).slice(0, -1)
    const pictures = sent.match(/"type":"image"/g)?.length ?? 0
    expect(pictures).toBeGreaterThanOrEqual(Math.min(length / 2, 2))
    expect(pictures).toBeLessThanOrEqual(10)
    expect(sent.length).toBeLessThan(32_000_000)
    if (!sent.startsWith(before)) changes++
    before = sent
  }
  expect(changes).toBeLessThan(count / 2)
  expect(before).toContain('[A picture stood here: Look at page 1. To see it again, take a new one.]')
  expect(before).not.toContain('"shows"')
})
