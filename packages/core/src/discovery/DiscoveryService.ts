import { newId, type Redactor } from '@velmora/ground'
import { type Clock, systemClock } from '@velmora/ground/clock'
import type { ModelProvider } from '../agent/contract.ts'
import { bookModelStep } from '../budget/bookModelStep.ts'
import type { ScheduleView } from '../schedule/records.ts'
import type { Scheduler } from '../schedule/Scheduler.ts'
import type { SqliteStore } from '../store/SqliteStore.ts'
import { PROFILE_FACT_LIMIT, TASK_BUDGET_RANGE } from '../types/limits.ts'
import { DiscoveryError } from './DiscoveryError.ts'
import { askForIdeas, ideaOf } from './modelIdeas.ts'
import { openQuestions } from './questions.ts'
import {
  type FactProvenance,
  PROFILE_TOPICS,
  type ProfileFact,
  type ProfileQuestion,
  type ProfileTopic,
  type Suggestion,
} from './records.ts'
import { suggestionOf } from './suggestionOf.ts'
import { TEMPLATES } from './templates.ts'

const DISMISSED_SETTING = 'discovery.dismissed'

interface DiscoveryDeps {
  readonly store: SqliteStore
  readonly scheduler: Pick<Scheduler, 'create'>
  readonly redactor: Redactor
  readonly clock?: Clock
}

interface Accepted {
  readonly suggestion: Suggestion
  readonly schedule: ScheduleView
}

/** Learns about the user's work from a few questions, and proposes automations that fit it. */
export class DiscoveryService {
  readonly #store: SqliteStore
  readonly #scheduler: DiscoveryDeps['scheduler']
  readonly #redactor: Redactor
  readonly #clock: Clock

  constructor({ store, scheduler, redactor, clock = systemClock }: DiscoveryDeps) {
    this.#store = store
    this.#scheduler = scheduler
    this.#redactor = redactor
    this.#clock = clock
  }

  /** Those to ask now. */
  questions(): readonly ProfileQuestion[] {
    const answered = this.facts().filter(({ provenance }) => provenance === 'user_confirmed')
    const closed = new Set<string>([...this.#dismissed(), ...answered.map(({ topic }) => topic)])
    return openQuestions(topic => !closed.has(topic))
  }

  /** Keeps the answer, and proposes what it brings to mind. */
  answer(topic: ProfileTopic, text: string): ProfileFact {
    if (!PROFILE_TOPICS.includes(topic)) throw new DiscoveryError('Unknown question.')
    const fact = this.addFact(topic, text)
    this.suggest()
    return fact
  }

  /** It won't be asked again. */
  dismissQuestion(topic: ProfileTopic): void {
    this.#store.setSetting(DISMISSED_SETTING, [...new Set([...this.#dismissed(), topic])])
  }

  /** Oldest first. */
  facts(): readonly ProfileFact[] {
    return this.#store.listProfileFacts()
  }

  addFact(topic: ProfileTopic, text: string, provenance: FactProvenance = 'user_confirmed'): ProfileFact {
    const now = this.#now()
    const fact: ProfileFact = {
      id: newId('fact'),
      topic,
      text: this.#clean(text, 'The answer is empty.'),
      provenance,
      createdAt: now,
      updatedAt: now,
    }
    this.#store.upsertProfileFact(fact)
    return fact
  }

  /** What was observed becomes the user's own words. */
  updateFact(id: string, text: string): ProfileFact {
    return this.#confirmed({ ...this.#fact(id), text: this.#clean(text, 'The text is empty.') })
  }

  confirmFact(id: string): ProfileFact {
    return this.#confirmed(this.#fact(id))
  }

  deleteFact(id: string): void {
    this.#store.deleteProfileFact(this.#fact(id).id)
  }

  /** The proposed ones, best first. */
  suggestions(): readonly Suggestion[] {
    return this.allSuggestions()
      .filter(({ status }) => status === 'proposed')
      .sort((a, b) => b.score - a.score || a.title.localeCompare(b.title))
  }

  /** Whatever became of them; oldest first. */
  allSuggestions(): readonly Suggestion[] {
    return this.#store.listSuggestions()
  }

  /** Proposes what fits the facts, each automation once and never again. */
  suggest(): readonly Suggestion[] {
    const facts = this.#usableFacts()
    const taken = new Set(this.allSuggestions().map(({ title }) => title))
    for (const { words, idea } of TEMPLATES) {
      const factIds = facts.filter(({ text }) => words.test(text)).map(({ id }) => id)
      if (factIds.length === 0 || taken.has(idea.title)) continue
      this.#store.upsertSuggestion(suggestionOf(idea, { factIds, source: 'rules', now: this.#clock.now() }))
    }
    return this.suggestions()
  }

  /** Asks the model for more. */
  async suggestWithModel(
    model: ModelProvider,
    signal = new AbortController().signal,
  ): Promise<readonly Suggestion[]> {
    const facts = this.#usableFacts()
    if (facts.length === 0) throw new DiscoveryError('Tell Velmora a little about your work first.')
    const { proposals, usage } = await askForIdeas(facts, model, signal)
    const now = this.#clock.now()
    bookModelStep(this.#store, usage, { purpose: 'automation suggestions', at: now.toISOString() })

    const factIds = facts.map(({ id }) => id)
    // Another request may have stored some while the model was thinking.
    const taken = new Set(this.allSuggestions().map(({ title }) => title.toLowerCase()))
    for (const proposal of proposals) {
      const idea = ideaOf(proposal, now, this.#redactor)
      if (!idea || taken.has(idea.title.toLowerCase())) continue
      taken.add(idea.title.toLowerCase())
      this.#store.upsertSuggestion(suggestionOf(idea, { factIds, source: 'model', now }))
    }
    return this.suggestions()
  }

  /** What the user wants left alone is nothing to automate, and no model hears of it. */
  #usableFacts(): readonly ProfileFact[] {
    return this.facts().filter(({ topic }) => topic !== 'privacy')
  }

  /** Makes a schedule of it, which is off until the user has watched one run. */
  accept(id: string, overrides: Partial<Pick<Suggestion, 'cron' | 'prompt'>> = {}): Accepted {
    const suggestion = this.#suggestion(id)
    if (suggestion.status === 'accepted' && suggestion.scheduleId !== null)
      throw new DiscoveryError('This suggestion is already a schedule.')
    const { title, prompt, cron, missed, autonomy, estimatedCostUsd } = suggestion
    const schedule = this.#scheduler.create({
      name: title,
      prompt,
      cron,
      ...overrides,
      missed,
      autonomy,
      budgetUsd: budgetFor(estimatedCostUsd),
    })
    return {
      suggestion: this.#changed({ ...suggestion, status: 'accepted', scheduleId: schedule.id }),
      schedule,
    }
  }

  /** A schedule that was made from it stays. */
  dismiss(id: string): Suggestion {
    return this.#changed({ ...this.#suggestion(id), status: 'dismissed' })
  }

  #dismissed(): readonly string[] {
    const topics = this.#store.getSetting(DISMISSED_SETTING)
    return Array.isArray(topics) ? topics.filter(topic => typeof topic === 'string') : []
  }

  #fact(id: string): ProfileFact {
    const fact = this.#store.getProfileFact(id)
    if (!fact) throw new DiscoveryError('That item is no longer in your profile.')
    return fact
  }

  #confirmed(fact: ProfileFact): ProfileFact {
    const confirmed: ProfileFact = { ...fact, provenance: 'user_confirmed', updatedAt: this.#now() }
    this.#store.upsertProfileFact(confirmed)
    return confirmed
  }

  #suggestion(id: string): Suggestion {
    const suggestion = this.#store.getSuggestion(id)
    if (!suggestion) throw new DiscoveryError('That suggestion no longer exists.')
    return suggestion
  }

  #changed(suggestion: Suggestion): Suggestion {
    const changed = { ...suggestion, updatedAt: this.#now() }
    this.#store.upsertSuggestion(changed)
    return changed
  }

  #clean(text: string, ifEmpty: string): string {
    const clean = this.#redactor.redact(text.replace(/\s+/g, ' ').trim()).slice(0, PROFILE_FACT_LIMIT)
    if (!clean) throw new DiscoveryError(ifEmpty)
    return clean
  }

  #now(): string {
    return this.#clock.now().toISOString()
  }
}

/** Room for three usual runs, in whole cents. */
function budgetFor(estimatedCostUsd: number): number {
  // Three times 0.10 is a little more than 0.30, which must not become 0.31.
  const cents = Math.ceil(Number((estimatedCostUsd * 300).toFixed(6)))
  const [least, most] = TASK_BUDGET_RANGE
  return Math.min(most, Math.max(least, cents / 100))
}
