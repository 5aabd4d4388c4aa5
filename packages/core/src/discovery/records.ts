import type { Schedule } from '../schedule/records.ts'

export const PROFILE_TOPICS = [
  'work',
  'repeats',
  'tools',
  'pain_points',
  'files',
  'channels',
  'good_output',
  'never_without_asking',
  'contact',
  'cost',
  'privacy',
] as const
export type ProfileTopic = (typeof PROFILE_TOPICS)[number]

export interface ProfileQuestion {
  readonly topic: ProfileTopic
  readonly question: string
  readonly hint: string
  /** Answers that others might give. */
  readonly examples: readonly string[]
}

/** Said, edited or confirmed by the user, or added from observed activity. */
export type FactProvenance = 'user_confirmed' | 'observed'

/** One thing that Velmora knows about the user's work. */
export interface ProfileFact {
  readonly id: string
  readonly topic: ProfileTopic
  readonly text: string
  readonly provenance: FactProvenance
  readonly createdAt: string
  readonly updatedAt: string
}

/** An automation that fits the user's work. Accepting it makes a schedule. */
export interface Suggestion extends Pick<Schedule, 'prompt' | 'cron' | 'missed' | 'autonomy'> {
  readonly id: string
  readonly title: string
  /** The timetable in words. */
  readonly timetable: string
  /** One sentence on why it was proposed. */
  readonly rationale: string
  /** The facts that it rests on. */
  readonly factIds: readonly string[]
  /** Grades from 1 to 5. */
  readonly value: number
  readonly frequency: number
  readonly effort: number
  readonly risk: number
  readonly score: number
  readonly reliability: 'high' | 'medium'
  /** What it may touch. */
  readonly permissions: readonly string[]
  /** What the user has to set up first. */
  readonly needs: readonly string[]
  /** Of one run. */
  readonly estimatedCostUsd: number
  readonly status: 'proposed' | 'accepted' | 'dismissed'
  readonly scheduleId: string | null
  readonly source: 'rules' | 'model'
  readonly createdAt: string
  readonly updatedAt: string
}
