import { expect, test } from 'vitest'
import { parseAgentInput } from './agentInput.ts'
import { parseConnectionConfig } from './connectionInput.ts'
import { startInput } from './council.ts'
import { aiTaskKey, councilIdOf } from './ids.ts'
import { parseScheduleInput, parseSchedulePatch } from './scheduleInput.ts'
import { parseCreateTask, parseTaskQuery } from './taskInput.ts'

const api = { method: 'api', auth: { kind: 'none' }, baseUrl: 'https://api.example.com' }
const schedule = { name: 'Tidy', prompt: 'Tidy Downloads', cron: '0 8 * * *' }

test.each<[sentence: string, parse: () => unknown]>([
  ['The request must be text.', () => parseCreateTask({ autonomy: 'guided' })],
  ['Autonomy must be one of: suggest, guided.', () => parseCreateTask({ intent: 'x', autonomy: 'trusted' })],
  ['The budget must be a number.', () => parseCreateTask({ intent: 'x', budgetUsd: null })],
  ['The task filter states must be a list.', () => parseTaskQuery({ states: Array(12).fill('paused') })],
  ['The task limit must be between 1 and 500.', () => parseTaskQuery({ limit: 0 })],
  [
    'A schedule needs a name, a request and a timetable.',
    () => parseScheduleInput({ ...schedule, cron: undefined }),
  ],
  [
    'The delegation depth must be between 0 and 3.',
    () => parseAgentInput({ name: 'x', delegation: { canDelegateTo: [], maxDepth: 4 } }),
  ],
  ['Action type must be one of', () => parseAgentInput({ name: 'x', alwaysAsk: ['everything'] })],
  [
    'At most 20 fixed headers.',
    () =>
      parseConnectionConfig({
        ...api,
        headers: Object.fromEntries(Array.from({ length: 21 }, (_, i) => [`h${i}`, 'x'])),
      }),
  ],
  [
    'The fixed headers has an unexpected field "__proto__".',
    () => parseConnectionConfig({ ...api, headers: { ' __proto__ ': 'x' } }),
  ],
  [
    'The token variable name must look like MY_SERVICE_TOKEN.',
    () => parseConnectionConfig({ method: 'mcp', command: '/bin/server', secretEnv: 'path' }),
  ],
  ['That is not a download.', () => aiTaskKey('model:a')],
  ['Rounds must be 1 or 2.', () => startInput({ question: 'Why?', rounds: 3 })],
  ['That is not a council id.', () => councilIdOf('cn_1')],
])('%s', (sentence, parse) => {
  expect(parse).toThrow(sentence)
})

test('a new task starts at once, with its budget as the most it may cost', () => {
  expect(parseCreateTask({ intent: ' Post it ', budgetUsd: 1.5, agentId: 'writer' })).toEqual({
    intent: 'Post it',
    successCriteria: [],
    origin: { kind: 'local' },
    execution: 'auto',
    start: true,
    budget: { maxCostUsd: 1.5 },
    agentId: 'writer',
  })
})

test('what was not sent is left out or takes its default', () => {
  expect(parseTaskQuery(null)).toEqual({ parentId: null, limit: 200 })
  expect(parseAgentInput({ name: 'Writer', grants: { apps: ['a', ''] } })).toEqual({
    name: 'Writer',
    purpose: '',
    grants: { apps: ['a'] },
  })
  expect(parseSchedulePatch({ budgetUsd: null })).toEqual({ budgetUsd: null })
  expect(parseScheduleInput(schedule)).toEqual({ ...schedule, agentId: 'operator' })
})

test('a connection keeps only the settings of its method', () => {
  const mcp = { method: 'mcp', command: '/bin/server', tools: ['all'], domains: ['example.com'] }
  expect(parseConnectionConfig(mcp)).toEqual({
    method: 'mcp',
    command: '/bin/server',
    args: [],
    secretEnv: null,
    tools: [],
  })
  expect(parseConnectionConfig({ ...api, headers: { ' accept ': 'text/plain' } })).toEqual({
    ...api,
    testPath: '/',
    headers: { accept: 'text/plain' },
  })
  expect(parseConnectionConfig({ method: 'manual' })).toEqual({ method: 'manual', steps: '' })
})
