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

test('an image that the service would refuse does not spoil the conversation', () => {
  const png = (width: number) => {
    const start = Buffer.from('\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\0\0\0\0\0\x01', 'latin1')
    start.writeUInt32BE(width, 16)
    return start.toString('base64')
  }
  const sent = [png(8_000), png(8_001), 'A'.repeat(6_000_000)].map(dataBase64 => {
    const image = { type: 'image', mediaType: 'image/jpeg', dataBase64 } as const
    return blockMessages.toolResultsMessage([{ modelCallId: '1', isError: false, content: [image] }]).content
  })
  expect(sent).toMatchObject([
    [{ content: [{ type: 'image', source: { media_type: 'image/png' } }] }],
    [{ content: [{ type: 'text', text: expect.stringContaining('too large') }] }],
    [{ content: [{ type: 'text' }] }],
  ])
})
