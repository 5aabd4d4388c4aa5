import { expect, test } from 'vitest'
import { INITIAL_SNAPSHOT } from '../../store/snapshot.ts'
import { OBSERVING } from '../../testing/profile.ts'
import { sampleApproval, sampleQuestion } from '../../testing/samples.ts'
import { paletteEntries, searchPalette } from './entries.ts'

const actions = { go: () => {}, onNewTask: () => {}, onShortcuts: () => {} }

test('The palette holds every action, view, section and setting once', () => {
  const waiting = { approvals: [sampleApproval()], questions: [sampleQuestion()] }
  const entries = paletteEntries({ ...INITIAL_SNAPSHOT, ...waiting }, null, actions)
  const labels = entries.map(entry => entry.label)
  expect(new Set(entries.map(entry => entry.id)).size).toBe(entries.length)
  expect(labels).toContain('Activity: Needs you (2)')
  expect(labels).toContain('Stop all automation')
  expect(searchPalette(entries, 'budget')[0]?.id).toBe('setting-autonomy-budgets')
})

test('Automation that is off can be turned on, and observation that rests can be resumed', () => {
  const off = { ...INITIAL_SNAPSHOT, automationEnabled: false }
  const paused = { ...OBSERVING, recording: false }
  const ids = paletteEntries(off, paused, actions).map(entry => entry.id)
  expect(ids).toEqual(expect.arrayContaining(['resume-all', 'obs-resume']))
  expect(ids).not.toContain('stop-all')
  expect(ids).not.toContain('obs-pause')
})
