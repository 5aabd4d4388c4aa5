import type { Action, DecisionCause } from '@velmora/core/types'
import { expect, test } from 'vitest'
import { sampleApproval } from '../testing/samples.ts'
import { askedBecause } from './askedBecause.ts'

const SITE = [{ kind: 'domain', value: 'example.com' }] as const

test.each<[DecisionCause | undefined, Partial<Action>, string]>([
  [
    { kind: 'class', class: 'write_local' },
    { class: 'write_local' },
    'Velmora asks before it saves this file.',
  ],
  [
    { kind: 'class', class: 'purchase' },
    { class: 'purchase' },
    'Velmora always asks before it buys or moves money.',
  ],
  [
    { kind: 'outside_grants', targets: SITE },
    { class: 'navigate' },
    'Velmora asks before it first uses this site.',
  ],
  [
    { kind: 'class', class: 'communicate' },
    {
      class: 'communicate',
      because: { words: 'it may send something', isClause: true },
    },
    'Velmora asks because it may send something.',
  ],
  [
    { kind: 'class', class: 'delete' },
    { class: 'delete', because: { words: 'deletes or cancels something' } },
    'Velmora always asks before it deletes.',
  ],
  [{ kind: 'rule', note: 'ask me on Fridays' }, { class: 'delete' }, 'As it was recorded.'],
  [undefined, { class: 'delete' }, 'As it was recorded.'],
])('%j', (cause, action, reason) => {
  const { cause: _, ...asked } = sampleApproval({ grantTargets: SITE, reason: 'As it was recorded.' })
  const approval = { ...asked, ...(cause && { cause }) }
  expect(askedBecause({ ...approval, action: { ...approval.action, ...action } }).reason).toBe(reason)
})

test('What may have happened already, and what can’t be undone, stays in sight', () => {
  const notes = ['Note: an earlier attempt may already have happened.', 'Note: /home/ana/a leads to /etc/a']
  expect(askedBecause(sampleApproval({ notes }))).toEqual({
    reason: 'Velmora always asks before it deletes.',
    warnings: [
      'An earlier attempt may already have happened.',
      '/home/ana/a leads to /etc/a',
      'It may not be possible to undo this.',
    ],
  })
})

test('A program that is allowed in a folder opens it; in the home folder it opens nothing', () => {
  const folder = { kind: 'path', value: '/home/ana/boats', is: 'folder' } as const
  const targets = [{ kind: 'command', value: 'node' } as const, folder]
  const { action } = sampleApproval()
  const asked = sampleApproval({
    action: { ...action, class: 'execute', reversible: true, targets },
    cause: { kind: 'outside_grants', targets: [folder] },
  })
  const reasonFor = (grantTargets: typeof asked.grantTargets) =>
    askedBecause({ ...asked, grantTargets }).reason
  expect(reasonFor([folder])).toBe('Velmora asks before it first uses this folder.')
  expect(reasonFor([])).toBe('Velmora asks before it runs a program.')
})
