import {
  type AgentView,
  createDefaultOperatorAgent,
  type MemoryEntry,
  type ScheduleRunView,
  type ScheduleView,
} from '@velmora/core/types'
import { minutesAgo } from './samples.ts'

const OPERATOR_RECORD = createDefaultOperatorAgent(minutesAgo(60 * 24 * 30))

export const VELMORA: AgentView = {
  ...OPERATOR_RECORD,
  test: { state: 'none', taskId: null, detail: 'Built in.' },
}

/** A specialist that has passed its test run and is on. */
export function sampleAgent(id: string, name: string, fields: Partial<AgentView> = {}): AgentView {
  return {
    ...VELMORA,
    id,
    name,
    purpose: 'Reads new requests each morning and drafts replies. It never sends anything.',
    instructions: 'Write a draft reply for each new request.',
    grants: {
      tools: ['files_list', 'files_read', 'files_write', 'task_*'],
      apps: [],
      directories: ['/home/ana/Requests'],
      domains: [],
      scope: 'strict',
    },
    budget: { perRunUsd: 0.5, perDayUsd: 2, maxSteps: 40, maxDurationMs: 1_200_000 },
    delegation: { canDelegateTo: [], maxDepth: 0 },
    builtIn: false,
    testTaskId: 'task_0mqf4k200000000000000700',
    testPassedAt: minutesAgo(900),
    test: { state: 'passed', taskId: 'task_0mqf4k200000000000000700', detail: 'Test passed.' },
    ...fields,
  }
}

export const UNTESTED = {
  enabled: false,
  testTaskId: null,
  testPassedAt: null,
  test: { state: 'none', taskId: null, detail: 'Not tested yet.' },
} as const

export function sampleMemory(index: number, text: string, fields: Partial<MemoryEntry> = {}): MemoryEntry {
  return {
    id: `mem_0mqf4k2${String(index).padStart(17, '0')}`,
    agentId: 'request-drafter',
    text,
    sourceTaskId: 'task_0mqf4k200000000000000700',
    createdAt: minutesAgo(index * 100),
    ...fields,
  }
}

/** A schedule that has passed its test run and is on. */
export function sampleSchedule(
  index: number,
  name: string,
  fields: Partial<ScheduleView> = {},
): ScheduleView {
  return {
    id: `sched_0mqf4k2${String(index).padStart(17, '0')}`,
    name,
    prompt: 'Summarise the files that arrived in my Downloads folder since yesterday.',
    cron: '0 8 * * 1-5',
    missed: 'run_once',
    agentId: 'operator',
    autonomy: 'guided',
    budgetUsd: 0.5,
    successCriteria: [],
    enabled: true,
    testTaskId: 'task_0mqf4k200000000000000701',
    testPassedAt: minutesAgo(9000),
    checkedThrough: minutesAgo(100),
    createdAt: minutesAgo(9100),
    updatedAt: minutesAgo(100),
    description: 'Weekdays at 08:00',
    nextRunAt: '2026-06-16T08:00:00.000Z',
    test: { state: 'passed', taskId: 'task_0mqf4k200000000000000701', detail: 'Test passed.' },
    lastRun: null,
    runAutonomy: fields.autonomy ?? 'guided',
    lastTask: null,
    isStuck: false,
    steps: [],
    ...fields,
  }
}

export function sampleRun(index: number, fields: Partial<ScheduleRunView>): ScheduleRunView {
  return {
    id: `srun_0mqf4k2${String(index).padStart(17, '0')}`,
    scheduleId: 'sched_0mqf4k200000000000000001',
    decidedAt: minutesAgo(index * 1440),
    scheduledFor: minutesAgo(index * 1440),
    outcome: 'started',
    taskId: 'task_0mqf4k200000000000000702',
    missedCount: 0,
    task: null,
    detail: 'On time.',
    ...fields,
  }
}
