import { digestOf } from '@velmora/ground'
import type { Agent } from '../types/agent.ts'

/** A digest of all that decides what an agent does. One that passed a test run passed it with this behaviour. */
export function behaviour(agent: Agent): string {
  const { instructions, grants, autonomy, memoryScope, model, outputFormat, successCriteria, delegation } =
    agent
  return digestOf({
    instructions,
    grants,
    autonomy,
    alwaysAsk: agent.alwaysAsk.toSorted(),
    memoryScope,
    model,
    outputFormat,
    successCriteria,
    delegation,
    accounts: agent.accounts.toSorted(),
  })
}
