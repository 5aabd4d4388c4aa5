import { Redactor } from '@velmora/ground'
import { expect, it } from 'vitest'
import { StderrTail } from './StderrTail.ts'

it('keeps the last lines of what comes in pieces, each at a bearable length', () => {
  const tail = new StderrTail(new Redactor())
  const { hear, end } = tail.listen()
  const euro = Buffer.from('€ one\r\n\n  \ntw')
  hear(euro.subarray(0, 1))
  hear(euro.subarray(1))
  hear(Buffer.from('o\n'))
  hear(Buffer.from('x'.repeat(8_001)))
  hear(Buffer.from('the end'))
  end()
  expect(tail.lines()).toEqual(['€ one', 'two', 'x'.repeat(2_000), 'the end'])

  const next = tail.listen()
  next.hear(Buffer.from('line\n'.repeat(199)))
  expect([tail.lines().length, tail.lines()[0]]).toEqual([200, 'the end'])
})
