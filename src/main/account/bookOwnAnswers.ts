import { bookModelStep, costOf, type SqliteStore, type StepTokens } from '@velmora/core'
import { type Logger, messageOf } from '@velmora/ground'

/** Stands where an agent would. No agent has it, since their ids are without spaces. */
const THE_USER = 'the user'

/**
 * Books what the user spends on their own Anthropic key without an agent. It counts toward the daily budget over all,
 * and leaves every agent its own.
 */
export function bookOwnAnswers(
  { store, log }: { readonly store: Pick<SqliteStore, 'addUsage'>; readonly log: Pick<Logger, 'warn'> },
  purpose: string,
) {
  return (model: string, tokens: StepTokens): void => {
    const usage = { model, costUsd: costOf(model, tokens) }
    try {
      bookModelStep(store, usage, { purpose, at: new Date().toISOString(), agentId: THE_USER })
    } catch (error) {
      // The answer is paid for, and the user shall have it.
      log.warn(`budget: the cost of an answer (${purpose}) could not be written down: ${messageOf(error)}`)
    }
  }
}
