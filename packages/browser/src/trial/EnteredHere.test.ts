import { expect, it } from 'vitest'
import { Entries, type KnownEntry } from '../session/Entries.ts'
import { EnteredHere } from './EnteredHere.ts'
import { Habits } from './Habits.ts'

const POST = { method: 'POST', url: 'https://books.example/bills', kind: 'document' } as const

function entry(ref: string, label: string, value: string): KnownEntry {
  return { ref, label, value }
}

it('counts a text that stood in the wrong field at first only where it belongs', () => {
  const entries = new Entries()
  const here = new EnteredHere(entries, new Habits())
  entries.add([
    entry('e1', 'Number', '145.50'),
    entry('e1', 'Number', '2027-001'),
    entry('e2', 'Amount', '145.50'),
  ])
  const sent = here.in({ ...POST, body: 'number=2027-001&amount=145.50' })
  expect(sent.map(({ label }) => label)).toEqual(['Number', 'Amount'])
  // Nobody has written it anywhere else, so the page has kept it.
  entries.add([entry('e2', 'Amount', '90.25')])
  const kept = here.in({ ...POST, body: 'draft=145.50' })
  expect(kept.map(({ value }) => value)).toContain('145.50')
})
