import type {
  ProfileFact,
  ProfileQuestion,
  ProfileTopic,
  ScheduleView,
  Suggestion,
} from '@velmora/core/types'

/** The work profile, and the automations suggested from it. */
export interface DiscoveryMethods {
  /** Those to ask now. */
  discoveryQuestions(): Promise<readonly ProfileQuestion[]>
  answerQuestion(topic: ProfileTopic, answer: string): Promise<ProfileFact>
  dismissQuestion(topic: ProfileTopic): Promise<void>
  /** Everything, oldest first. */
  listProfile(): Promise<{
    readonly facts: readonly ProfileFact[]
    readonly suggestions: readonly Suggestion[]
  }>
  updateProfileFact(factId: string, text: string): Promise<ProfileFact>
  confirmProfileFact(factId: string): Promise<ProfileFact>
  deleteProfileFact(factId: string): Promise<void>
  /** The proposed ones, best first. */
  listSuggestions(): Promise<readonly Suggestion[]>
  suggestWithModel(): Promise<readonly Suggestion[]>
  acceptSuggestion(
    suggestionId: string,
    adjustments?: { readonly cron?: string; readonly prompt?: string },
  ): Promise<{ readonly suggestion: Suggestion; readonly schedule: ScheduleView }>
  dismissSuggestion(suggestionId: string): Promise<Suggestion>
}
