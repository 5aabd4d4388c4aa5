import { expect, onTestFinished, test, vi } from 'vitest'
import { createDefaultOperatorAgent } from '../types/agent.ts'
import { buildSystemPrompt, buildTaskMessage, type PromptFacts, screensAre, todayIs } from './prompt.ts'

const operator = createDefaultOperatorAgent('2026-01-01T00:00:00.000Z')
const facts: PromptFacts = {
  agent: operator,
  environment: {
    os: 'Debian (6.1, x64)',
    locale: 'fr-FR',
    folders: [
      { name: 'Desktop', path: '~/Bureau' },
      { name: 'Downloads', path: '/data/Téléchargements' },
    ],
  },
  tools: [{ category: 'task' }, { category: 'browser' }, { category: 'files' }, { category: 'browser' }],
}

test('the prompt names the computer and the tool groups, and nothing that changes from day to day', () => {
  expect(buildSystemPrompt(facts).split('\n\n').at(-1)).toBe(
    [
      '# Environment',
      'Operating system: Debian (6.1, x64); locale fr-FR.',
      'Tool groups available to you: browser, files, task.',
      'Paths in the files tools may begin with "~/", the user\'s own folder.',
      'The user\'s folders: Desktop is "~/Bureau", Downloads is "/data/Téléchargements".',
    ].join('\n'),
  )
})

test("the task message knows the user's day and the screens", () => {
  vi.stubEnv('TZ', 'America/Los_Angeles')
  onTestFinished(() => void vi.unstubAllEnvs())
  expect(todayIs(new Date('2026-03-01T01:30:00Z'))).toBe('Today is Saturday, 2026-02-28.')
  const bounds = { x: 0, y: 0, width: 2560, height: 1440 }
  const beside = { x: 2560, y: 0, width: 1920, height: 1080 }
  const displays = [
    { id: '1', primary: true, bounds, scaleFactor: 1.5 },
    { id: '2', primary: false, bounds: beside, scaleFactor: 1 },
  ]
  expect(screensAre(displays)).toBe(
    'Displays: primary 2560x1440 at (0, 0), scale 1.5; secondary 1920x1080 at (2560, 0), scale 1.',
  )
})

test('a specialist has a role, and so has an operator with instructions', () => {
  const specialist = {
    ...operator,
    builtIn: false,
    name: 'Writer',
    purpose: ' ',
    outputFormat: ' One page. ',
  }
  expect(buildSystemPrompt({ ...facts, agent: specialist })).toMatch(
    /\n\n# Your role: Writer\nOutput format: One page\.$/,
  )
  const instructed = { ...operator, instructions: 'Be brief.\n' }
  expect(buildSystemPrompt({ ...facts, agent: instructed })).toMatch(
    /\n\n# Your role: Velmora\n.+\nBe brief\.$/,
  )
})

test('the task message numbers the criteria or says what to do without', () => {
  expect(buildTaskMessage(' Report ', ['Open the file', 'Save it'])).toBe(
    'Task: Report\n\nSuccess criteria:\n1. Open the file\n2. Save it',
  )
  expect(buildTaskMessage('Hi', [])).toMatch(/^Task: Hi\n\nNo success criteria were given\./)
})
