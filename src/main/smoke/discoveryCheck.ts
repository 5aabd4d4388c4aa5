import { Scheduler } from '@velmora/core'
import type { AppWindow } from '@velmora/platform'
import type { VelmoraBridge } from '../../shared/bridge/index.ts'
import type { DesktopApp } from '../app/DesktopApp.ts'
import { findService } from '../services/ServicePart.ts'
import type { Services } from '../services/Services.ts'
import { cleanUp, probePage, viewShows } from './pageProbe.ts'

export interface DiscoveryRecord {
  readonly firstQuestions: readonly string[]
  readonly afterAnswers: readonly string[]
  readonly suggestions: readonly string[]
  readonly accepted: {
    readonly status: string
    readonly scheduleEnabled: boolean
    readonly scheduleTested: string
  } | null
  readonly suggestionsRendered: boolean
  readonly profileRendered: boolean
}

const FIRST_TOPICS = ['work', 'repeats', 'tools']

/** Answers the first questions about the user's work, and accepts the first idea that comes of them. */
export async function checkDiscovery(
  desktop: Pick<DesktopApp, 'navigate'>,
  { parts }: Services,
  window: AppWindow,
): Promise<DiscoveryRecord> {
  const { suggestionId, ...asked } = await probePage(window, questionsProbe, null)
  const suggestionsRendered = await viewShows(
    desktop,
    window,
    'profile',
    `document.querySelector('[data-suggestion]') !== null`,
  )
  const taken = suggestionId ? await probePage(window, acceptProbe, suggestionId) : null
  try {
    const facts = `document.querySelectorAll('[data-fact]').length >= 3`
    return {
      ...asked,
      accepted: taken?.accepted ?? null,
      suggestionsRendered,
      profileRendered: await viewShows(desktop, window, 'profile', facts),
    }
  } finally {
    if (taken) await cleanUp(() => findService(parts, Scheduler)?.remove(taken.scheduleId))
  }
}

export function discoveryProblem(record: DiscoveryRecord): string | null {
  const { firstQuestions, afterAnswers, suggestions, accepted } = record
  if (firstQuestions.join() !== FIRST_TOPICS.join())
    return `The first questions were wrong: ${firstQuestions.join(', ')}.`
  if (afterAnswers.length !== 1)
    return 'After the first answers Velmora did not move to one follow-up at a time.'
  if (suggestions[0] !== 'Morning summary of new files in Downloads' || suggestions.length < 3)
    return `Suggestions were missing or badly ranked: ${suggestions.join(' | ')}.`
  if (accepted?.status !== 'accepted' || accepted.scheduleEnabled || accepted.scheduleTested !== 'none')
    return 'Accepting a suggestion did not create an off, untested schedule.'
  if (!record.suggestionsRendered || !record.profileRendered)
    return 'Your profile did not show the suggestions or what Velmora learned.'
  return null
}

async function questionsProbe(velmora: VelmoraBridge) {
  const topics = async () => (await velmora.discoveryQuestions()).map(({ topic }) => topic)
  const firstQuestions = await topics()
  await velmora.answerQuestion('work', 'I run a small design studio')
  await velmora.answerQuestion('repeats', 'Filing invoices from Downloads every Friday')
  await velmora.answerQuestion('tools', 'Gmail and Excel')
  const afterAnswers = await topics()
  const suggestions = await velmora.listSuggestions()
  return {
    firstQuestions,
    afterAnswers,
    suggestions: suggestions.map(({ title }) => title),
    suggestionId: suggestions[0]?.id,
  }
}

async function acceptProbe(velmora: VelmoraBridge, suggestionId: string) {
  const { suggestion, schedule } = await velmora.acceptSuggestion(suggestionId)
  const accepted = {
    status: suggestion.status,
    scheduleEnabled: schedule.enabled,
    scheduleTested: schedule.test.state,
  }
  return { accepted, scheduleId: schedule.id }
}
