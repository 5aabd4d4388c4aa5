/**
 * How much may be entered. The page's forms, the checks of what they send, the engine, the models' tools and the paired
 * devices all hold to these. Texts are counted in characters, money in US dollars; a `RANGE` has the least and the
 * most, a `LIST` the most entries and the longest of them.
 */

/** What a task is asked to do, whether the user starts it, a schedule or a test run. A contract fits with the question. */
export const REQUEST_LIMIT = 100_000
export const CRITERIA_LIST = [20, 500] as const
/** The user's answer to an agent's question. */
export const ANSWER_LIMIT = REQUEST_LIMIT
/** How many answers a question can offer. */
export const ANSWER_OPTIONS = 6
/** Why the user rejected an action. */
export const NOTE_LIMIT = 2_000

/** Of one task. */
export const TASK_BUDGET_RANGE = [0.05, 100] as const
/** Of one day, for the built-in operator and for all agents together. */
export const DAILY_BUDGET_RANGE = [0.5, 1_000] as const

export const AGENT_LIMITS = {
  /** The job in the user's words, from which a specialist is drafted. */
  description: 4_000,
  name: 60,
  purpose: 300,
  instructions: 8_000,
  outputFormat: 2_000,
} as const

/** Of what an agent or a connection is granted: a program's file name, a folder's path and a website. */
export const GRANT_LIMITS = { apps: 120, directories: 260, domains: 253 } as const

export const AGENT_LISTS = {
  tools: [50, 64],
  apps: [50, GRANT_LIMITS.apps],
  directories: [50, GRANT_LIMITS.directories],
  domains: [50, GRANT_LIMITS.domains],
  accounts: [50, 64],
  canDelegateTo: [20, 64],
} as const

export const AGENT_RANGES = {
  perRunUsd: [0.01, 100],
  perDayUsd: [0.01, 1_000],
  maxSteps: [1, 500],
  maxDurationMs: [60_000, 28_800_000],
  delegationDepth: [0, 3],
} as const

export const SCHEDULE_LIMITS = { name: 120, cron: 200 } as const

/** One thing that Velmora knows of the user's work; the answer to a question about it becomes one. */
export const PROFILE_FACT_LIMIT = 1_000

export const EXCLUDED_APPS_LIST = [200, 120] as const
/** How many days observed activity is kept. */
export const RETENTION_RANGE = [1, 90] as const
