import type { Autonomy } from '../types/agent.ts'
import type { RunPermission } from '../types/runPermission.ts'
import type { Task } from '../types/task.ts'
import type { TestRun, TestState } from '../types/testRun.ts'

export const MISSED_POLICIES = ['skip', 'run_once'] as const
/** What happens to runs that fell due while Velmora was closed or the computer slept. */
export type MissedPolicy = (typeof MISSED_POLICIES)[number]

/** Work that repeats on a timetable. */
export interface Schedule extends TestRun {
  readonly id: string
  readonly name: string
  /** The request that each run carries out. */
  readonly prompt: string
  readonly cron: string
  readonly missed: MissedPolicy
  readonly agentId: string
  /** Unattended work is never fully trusted. */
  readonly autonomy: Exclude<Autonomy, 'trusted'>
  /** For one run; null leaves the limit to the agent. */
  readonly budgetUsd: number | null
  readonly successCriteria: readonly string[]
  readonly enabled: boolean
  /** What the user lets its runs do without asking. Older records have none. */
  readonly allowed?: readonly RunPermission[]
  readonly allowedAt?: string
  /** Until when it has been decided what falls due. */
  readonly checkedThrough: string | null
  /** Since when its timetable counts: it was turned on then, or changed. Older records lack it. */
  readonly countsFrom?: string
  readonly createdAt: string
  readonly updatedAt: string
}

export type RunOutcome =
  | 'test'
  | 'started'
  /** Started, and ended by the next run because it was still paused. */
  | 'interrupted'
  | 'missed_run'
  | 'missed_skipped'
  | 'skipped_automation_off'
  | 'skipped_unavailable'
  | 'skipped_overlap'
  | 'failed'

/** One decision about a schedule, also when nothing was started. */
export interface ScheduleRun {
  readonly id: string
  readonly scheduleId: string
  readonly decidedAt: string
  /** Null for a test run, and where the clock may have been wrong. */
  readonly scheduledFor: string | null
  /** What the clock showed then, where the computer was: "2026-02-01 08:00". Older records lack it. */
  readonly localTime?: string
  readonly outcome: RunOutcome
  readonly taskId: string | null
  /** How many more times this decision stands for. */
  readonly missedCount: number
  /** One sentence. */
  readonly detail: string
}

type Optional = 'missed' | 'agentId' | 'autonomy' | 'budgetUsd' | 'successCriteria'

export type ScheduleInput = Pick<Schedule, 'name' | 'prompt' | 'cron'> & Partial<Pick<Schedule, Optional>>

/** What is absent stays as it is; a budget of null is taken away. */
export type SchedulePatch = Partial<ScheduleInput>

/** With what has become of its task. */
export interface ScheduleRunView extends ScheduleRun {
  readonly task: RunTask | null
}

export type RunTask = Pick<Task, 'id' | 'state' | 'stateReason' | 'cause' | 'passingReason'>

/** Something that a run does, and about which the user was asked. */
export interface RunStep {
  readonly id: string
  /** One sentence, without its full stop. */
  readonly what: string
  /**
   * Whether a run stops there until the user approves, and whether the user can change that ahead. One of `asks_again` waits
   * right now, though the user had allowed the step: it leads elsewhere since.
   */
  readonly state: 'asks' | 'always_asks' | 'asks_again' | 'allowed'
  /** Why it can't be allowed ahead, where that isn't plain from what it does. */
  readonly why?: 'writes_programs' | 'writes_texts' | 'runs_programs' | 'follows_texts' | 'unclear'
}

export interface ScheduleView extends Omit<Schedule, 'allowed' | 'allowedAt'> {
  /** A run is due, and can't start because nothing can be saved. */
  readonly isStuck: boolean
  /** Empty until the test run has passed. */
  readonly steps: readonly RunStep[]
  /** The timetable in words. */
  readonly description: string
  /** Null while the schedule is off. */
  readonly nextRunAt: string | null
  readonly test: TestState
  /** Its own, or that of a specialist who may do less. */
  readonly runAutonomy: Schedule['autonomy']
  readonly lastRun: ScheduleRunView | null
  /** What it started last and has not ended, or else the last run's. Never the test run's. */
  readonly lastTask: RunTask | null
}

export type SchedulerEvent =
  | { readonly type: 'schedule.updated'; readonly schedule: Schedule }
  | { readonly type: 'schedule.run'; readonly run: ScheduleRun }
  | { readonly type: 'schedule.stuck'; readonly scheduleId: string }
  | { readonly type: 'schedule.deleted'; readonly scheduleId: string }
