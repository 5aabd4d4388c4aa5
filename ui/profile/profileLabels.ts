import type { FactProvenance, ProfileTopic, Suggestion } from '@velmora/core/types'
import type { StatusInfo } from '../text/index.ts'

export const PROFILE_TOPIC_LABELS: Readonly<Record<ProfileTopic, string>> = {
  work: 'What you do',
  repeats: 'What repeats',
  tools: 'Apps and services',
  pain_points: 'What takes too long',
  files: 'Where files live',
  channels: 'How people reach you',
  good_output: 'What good work looks like',
  never_without_asking: 'Never without asking',
  contact: 'When to get your attention',
  cost: 'Spending',
  privacy: 'Keep out of',
}

export const FACT_PROVENANCE_LABELS: Readonly<Record<FactProvenance, StatusInfo>> = {
  user_confirmed: { label: 'You said', tone: 'ok' },
  observed: { label: 'Observed', tone: 'idle' },
}

export const RELIABILITY_LABELS: Readonly<Record<Suggestion['reliability'], string>> = {
  high: 'Reliable',
  medium: 'Usually reliable',
}
