import type { DiscoveryService, ModelProvider } from '@velmora/core'
import {
  PROFILE_FACT_LIMIT,
  PROFILE_TOPICS,
  type ProfileTopic,
  REQUEST_LIMIT,
  SCHEDULE_LIMITS,
} from '@velmora/core/types'
import { entityId, InvalidInput, oneOf, optionalRecord, str, whenSent } from '@velmora/ground/validate'
import type { DiscoveryMethods } from '../../shared/bridge/index.ts'
import type { Handlers } from './registerIpc.ts'

interface DiscoveryServices {
  readonly discovery: DiscoveryService
  /** The built-in operator's, which also has ideas. */
  readonly model: () => ModelProvider
  readonly discoveryChanged: () => void
}

export function discoveryMethods({
  discovery,
  model,
  discoveryChanged,
}: DiscoveryServices): Handlers<DiscoveryMethods> {
  const changed = <T>(result: T): T => {
    discoveryChanged()
    return result
  }
  return {
    discoveryQuestions: () => discovery.questions(),
    answerQuestion: (topic, answer) =>
      changed(discovery.answer(topicOf(topic), str(answer, 'The answer', { max: PROFILE_FACT_LIMIT }))),
    dismissQuestion: topic => changed(discovery.dismissQuestion(topicOf(topic))),
    listProfile: () => ({ facts: discovery.facts(), suggestions: discovery.allSuggestions() }),
    updateProfileFact: (id, text) =>
      changed(discovery.updateFact(factId(id), str(text, 'The text', { max: PROFILE_FACT_LIMIT }))),
    confirmProfileFact: id => changed(discovery.confirmFact(factId(id))),
    deleteProfileFact: id => changed(discovery.deleteFact(factId(id))),
    listSuggestions: () => discovery.suggestions(),
    suggestWithModel: async () => {
      const ideas = model()
      const readiness = ideas.ready()
      if (!readiness.ok)
        throw new InvalidInput(
          `More ideas from the model need a model key. ${readiness.plain ?? readiness.reason} The suggestions above work without one.`,
        )
      return changed(await discovery.suggestWithModel(ideas))
    },
    acceptSuggestion: (id, overrides) => {
      const adjustments = whenSent(optionalRecord(overrides, 'The adjustments', ['cron', 'prompt']), {
        cron: value => str(value, 'The timetable', { max: SCHEDULE_LIMITS.cron }),
        prompt: value => str(value, 'The request', { max: REQUEST_LIMIT }),
      })
      return changed(discovery.accept(suggestionId(id), adjustments))
    },
    dismissSuggestion: id => changed(discovery.dismiss(suggestionId(id))),
  }
}

function topicOf(value: unknown): ProfileTopic {
  return oneOf(value, 'The question', PROFILE_TOPICS)
}

function factId(value: unknown): string {
  return entityId(value, 'Profile item id')
}

function suggestionId(value: unknown): string {
  return entityId(value, 'Suggestion id')
}
