import { expect, it } from 'vitest'
import { RecordText } from './RecordText.ts'

it('reads like the whole record written anew, whatever grows, shrinks or joins', () => {
  const record = {
    id: 't',
    title: 'Größe – 1',
    usage: { calls: 9 },
    result: null,
    prompt: 'You are “Velmora”. '.repeat(40),
  }
  const text = new RecordText(record)
  const changes = [
    {},
    { usage: { calls: 10 } },
    { title: '“€”', result: 'x'.repeat(5_000) },
    { 'a "new" one': [] },
    { result: 0 },
  ]
  for (const change of changes) {
    Object.assign(record, change)
    text.set(change)
    expect(Buffer.from(text.bytes).toString()).toBe(JSON.stringify(record))
  }
})
