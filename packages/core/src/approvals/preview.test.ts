import { homedir } from 'node:os'
import { join } from 'node:path'
import { Redactor } from '@velmora/ground'
import { expect, it } from 'vitest'
import { sampleAction } from '../testing/records.ts'
import { previewFor, reasonsIn } from './preview.ts'

it('shows code that looks like a secret, and says how much of a long text is missing', () => {
  const code = 'token=eval(atob(location.hash))'
  const action = sampleAction({ targets: [{ kind: 'text', value: `${code}${'x'.repeat(469)}…` }] })
  const call = { input: { content: `${code}${'x'.repeat(3_000)}` } }
  const decision = { effect: 'ask', layer: 'default', alwaysAsk: false, reason: 'A rule.' } as const
  const preview = previewFor({ action, call, decision }, new Redactor(), true)
  expect(preview).toContain(`text: ${code}xxx`)
  expect(preview).toContain('x…[1031 more characters]\nWhy')
  expect(reasonsIn(preview)).toEqual({ reason: 'A rule.', notes: [expect.stringContaining('already')] })
})

it('tells a text once where a detail says what it is', () => {
  const texts = ['old', 'new'].map(value => ({ kind: 'text', value }) as const)
  const action = sampleAction({ summary: 'Change it', targets: texts })
  const call = { input: { replace: 'old', content: 'new' } }
  const decision = { effect: 'ask', layer: 'default', alwaysAsk: false, reason: 'A rule.' } as const
  const preview = previewFor({ action, call, decision }, new Redactor(), false, [
    { label: 'With', value: 'new' },
  ])
  expect(preview).toBe('Change it\ntext: old\nWith: new\nWhy Velmora is asking: A rule.')
})

it('names a path once, however the agent has written it', () => {
  const path = join(homedir(), 'a.txt')
  const action = sampleAction({
    class: 'delete',
    summary: `Delete ${path}`,
    targets: [{ kind: 'path', value: path }],
  })
  const decision = { effect: 'ask', layer: 'default', alwaysAsk: false, reason: 'A rule.' } as const
  const preview = previewFor(
    { action, call: { input: { path: '~/a.txt' } }, decision },
    new Redactor(),
    false,
  )
  expect(preview).toBe(`Delete ${path}\npath: ${path}\nWhy Velmora is asking: A rule.`)
})

it('tells of a list that is to be emptied', () => {
  const targets = [{ kind: 'url', value: 'choir.example' }] as const
  const action = sampleAction({ class: 'communicate', summary: 'Set the members', targets })
  const decision = { effect: 'ask', layer: 'default', alwaysAsk: false, reason: 'A rule.' } as const
  const preview = previewFor({ action, call: { input: { members: [] } }, decision }, new Redactor(), false)
  expect(preview).toContain('members:')
})
