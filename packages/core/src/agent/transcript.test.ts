import { expect, test } from 'vitest'
import { blockMessages } from './transcript.ts'

test('stored messages hold whole characters, and an error holds only text', () => {
  const half = '😀'.slice(0, 1)
  const image = { type: 'image', mediaType: 'image/png', dataBase64: 'AA==' } as const
  const source = { type: 'base64', media_type: 'image/png', data: 'AA==' }
  expect(blockMessages.userMessage(`a${half}`).content).toEqual([{ type: 'text', text: 'a\uFFFD' }])
  expect(blockMessages.operatorNote(half)).toEqual({ role: 'system', content: '\uFFFD' })
  expect(
    blockMessages.toolResultsMessage(
      [
        { modelCallId: '1', isError: true, content: [{ type: 'text', text: half }, image] },
        { modelCallId: '2', isError: false, content: [image] },
      ],
      ['Stop.'],
    ).content,
  ).toEqual([
    { type: 'tool_result', tool_use_id: '1', is_error: true, content: [{ type: 'text', text: '\uFFFD' }] },
    { type: 'tool_result', tool_use_id: '2', content: [{ type: 'image', source }] },
    { type: 'image', source },
    { type: 'text', text: 'Velmora note: Stop.' },
  ])
})
