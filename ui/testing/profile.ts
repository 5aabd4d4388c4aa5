import type {
  ObservationPattern,
  ObservationSpan,
  ObservationStatus,
  ProfileFact,
  ProfileQuestion,
  Suggestion,
} from '@velmora/core/types'
import { minutesAgo } from './samples.ts'

/** Nobody has turned it on. */
export const NOT_OBSERVING: ObservationStatus = {
  enabled: false,
  consent: null,
  paused: false,
  pausedUntil: null,
  excludedApps: [],
  excludedCategories: [],
  includeTitles: false,
  retentionDays: 14,
  consentVersion: 1,
  consentCurrent: false,
  recording: false,
  supported: true,
  lastSampleAt: null,
  current: null,
  skippedProtected: 0,
  storedSpans: 0,
  oldestDay: null,
}

export const OBSERVING: ObservationStatus = {
  ...NOT_OBSERVING,
  enabled: true,
  consent: { version: 1, at: minutesAgo(9000) },
  consentCurrent: true,
  recording: true,
  lastSampleAt: minutesAgo(0.1),
  current: { name: 'Excel', category: 'spreadsheets' },
  excludedApps: ['spotify.exe', 'signal.exe'],
  excludedCategories: ['games', 'chat'],
  skippedProtected: 12,
  storedSpans: 418,
  oldestDay: '2026-06-09',
}

export const PATTERNS: readonly ObservationPattern[] = [
  {
    id: 'regular:excel.exe',
    kind: 'regular_app',
    topic: 'tools',
    text: 'Uses Excel on most days (5 of 6 days observed), usually from about 09:15.',
    inProfile: true,
  },
  {
    id: 'pair:excel.exe|outlook.exe',
    kind: 'back_and_forth',
    topic: 'repeats',
    text: 'Often switches back and forth between Excel and Outlook (34 times over 5 days) — possibly copying information between them.',
    inProfile: false,
  },
]

export function sampleSpan(index: number, fields: Partial<ObservationSpan> = {}): ObservationSpan {
  return {
    id: `obs_0mqf4k2${String(index).padStart(17, '0')}`,
    app: 'excel.exe',
    name: 'Excel',
    category: 'spreadsheets',
    title: null,
    start: minutesAgo(index * 6),
    end: minutesAgo(index * 6 - 5),
    seconds: 300,
    ...fields,
  }
}

export const QUESTIONS: readonly ProfileQuestion[] = [
  {
    topic: 'work',
    question: 'What do you do?',
    hint: 'Your work in a sentence or two.',
    examples: ['I run a small design studio', 'I’m a freelance accountant'],
  },
  {
    topic: 'repeats',
    question: 'What do you do over and over?',
    hint: 'Jobs that come back every day, week or month.',
    examples: ['Filing invoices from Downloads every Friday'],
  },
  {
    topic: 'tools',
    question: 'Which apps and services do you use most?',
    hint: 'Where your work lives.',
    examples: ['Gmail, Excel, GitHub'],
  },
]

export function sampleFact(index: number, text: string, fields: Partial<ProfileFact> = {}): ProfileFact {
  return {
    id: `fact_0mqf4k2${String(index).padStart(17, '0')}`,
    topic: 'work',
    text,
    provenance: 'user_confirmed',
    createdAt: minutesAgo(3000),
    updatedAt: minutesAgo(3000),
    ...fields,
  }
}

export function sampleSuggestion(index: number, title: string, fields: Partial<Suggestion> = {}): Suggestion {
  return {
    id: `sugg_0mqf4k2${String(index).padStart(17, '0')}`,
    title,
    prompt: 'List the files that arrived in my Downloads folder since yesterday.',
    cron: '0 8 * * 1-5',
    timetable: 'Weekdays at 08:00',
    missed: 'run_once',
    autonomy: 'suggest',
    rationale: 'You mentioned files arriving in Downloads.',
    factIds: [],
    value: 3,
    frequency: 5,
    effort: 1,
    risk: 1,
    score: 15,
    reliability: 'high',
    permissions: ['Read files in your Downloads folder'],
    needs: ['Allow your Downloads folder (asked on first use)'],
    estimatedCostUsd: 0.1,
    status: 'proposed',
    scheduleId: null,
    source: 'rules',
    createdAt: minutesAgo(2900),
    updatedAt: minutesAgo(2900),
    ...fields,
  }
}
