import type { Action } from '@velmora/core/types'
import { expect, test } from 'vitest'
import { sampleApproval } from '../testing/samples.ts'
import { askedBecause } from './askedBecause.ts'

const SITE = [{ kind: 'domain', value: 'example.com' }] as const

test.each<[string, Partial<Action>, string]>([
  ['"write_local" asks first by default.', { class: 'write_local' }, 'Velmora asks before it saves a file.'],
  [
    '"purchase" actions always need the user\'s approval.',
    { class: 'purchase' },
    'Velmora always asks before it buys.',
  ],
  [
    'First use of domain "example.com", which is not in this agent\'s allowed list.',
    { class: 'navigate' },
    'Velmora may not use this site without asking.',
  ],
  [
    '"communicate" actions need the user\'s approval.',
    {
      class: 'communicate',
      tool: 'browser_click',
      summary: 'Click button "F8" on a.example (it may send something)',
    },
    'Velmora asks because it may send something.',
  ],
  [
    '"system" actions need the user\'s approval.',
    {
      class: 'system',
      tool: 'desktop_type',
      summary: 'Type into cmd.exe (it can run a command)',
    },
    'Velmora asks because it can run a command.',
  ],
  ['A rule asks first: ask me on Fridays', { class: 'delete' }, 'A rule asks first: ask me on Fridays'],
])('%s', (given, action, reason) => {
  const approval = sampleApproval({ grantTargets: SITE, reason: given })
  expect(askedBecause({ ...approval, action: { ...approval.action, ...action } }).reason).toBe(reason)
})

test('What may have happened already, and what can’t be undone, stays in sight', () => {
  const notes = ['Note: an earlier attempt may already have happened.', 'Note: /home/ana/a leads to /etc/a']
  expect(askedBecause(sampleApproval({ reason: 'A permission rule asks first.', notes }))).toEqual({
    reason: 'A permission rule asks first.',
    warnings: [
      'It may not be possible to undo this.',
      'An earlier attempt may already have happened.',
      '/home/ana/a leads to /etc/a',
    ],
  })
})
