import type { PolicyRule } from '@velmora/core/types'
import { expect, test } from 'vitest'
import { acceleratorOf } from './acceleratorOf.ts'
import { describeRule } from './describeRule.ts'
import { searchSettings } from './searchSettings.ts'
import { SETTINGS_INDEX } from './settingsIndex.ts'

test.for([
  ['Ctrl Alt KeyS', 'Control+Alt+S'],
  ['Alt Ctrl Escape', 'Control+Alt+Escape'],
  ['Shift Backquote', 'Shift+`'],
  ['Meta Shift Digit7', 'Shift+Super+7'],
  ['Ctrl Alt NumpadAdd', 'Control+Alt+numadd'],
  ['Ctrl Numpad0', 'Control+num0'],
  ['NumpadEnter', 'Return'],
  ['Ctrl F24', 'Control+F24'],
  ['Ctrl F25', null],
  ['Ctrl ControlLeft', null],
  ['AudioVolumeMute', null],
] as const)('%s is stored as %s', ([keys, accelerator]) => {
  const held = keys.split(' ')
  const code = held.pop() ?? ''
  expect(
    acceleratorOf({
      code,
      ctrlKey: held.includes('Ctrl'),
      altKey: held.includes('Alt'),
      shiftKey: held.includes('Shift'),
      metaKey: held.includes('Meta'),
    }),
  ).toBe(accelerator)
})

test('A rule says what it is about and where it holds', () => {
  const rule: PolicyRule = { id: 'r', createdAt: '2026-06-01T10:00:00.000Z', effect: 'allow', tools: [] }
  expect(describeRule(rule)).toEqual({ what: 'everything', scope: 'everywhere' })
  expect(
    describeRule({
      ...rule,
      tools: ['files_write', 'files_move'],
      classes: ['write_local'],
      targets: [
        { kind: 'path', pattern: '/srv/**' },
        { kind: 'domain', pattern: '*.example.com' },
      ],
      agentIds: ['operator'],
      origins: ['schedule', 'remote'],
      taskId: 'task_1',
    }),
  ).toEqual({
    what: 'tools files_write, files_move · actions: write_local · path /srv/**, domain *.example.com',
    scope: 'agents operator · from schedule, remote · task task_1',
  })
})

test('A search lists what fits every word, the best first', () => {
  const found = (query: string) => searchSettings(query).map(entry => entry.label)
  expect(found('budget')[0]).toBe('Budgets')
  expect(found('launch login')).toEqual(['Launch at login'])
  expect(found('budget zebra')).toEqual([])
  expect(searchSettings('garden', () => 'Garden')).toHaveLength(SETTINGS_INDEX.length)
})
