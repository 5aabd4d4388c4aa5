import type { AgentDraft, AgentInput, AgentView } from '@velmora/core/types'

/** A specialist as it is being filled in. */
export interface FilledForm {
  readonly input: AgentInput
  /** Lists that are written one item a line. */
  readonly apps: string
  readonly sites: string
  readonly criteria: string
  /** Where it comes from, unless it is the user's own. */
  readonly draft: AgentDraft | null
}

export function agentForm(input: AgentInput, draft: AgentDraft | null = null): FilledForm {
  return {
    input,
    apps: input.grants?.apps?.join('\n') ?? '',
    sites: input.grants?.domains?.join('\n') ?? '',
    criteria: input.successCriteria?.join('\n') ?? '',
    draft,
  }
}

export const AGENT_FORMS = 'specialist/'
export const NEW_AGENT = 'new'

/** Where the form of an agent, or of a new one, is kept until it is saved. */
export function agentPlace(agent?: Pick<AgentView, 'id'>): string {
  return AGENT_FORMS + (agent?.id ?? NEW_AGENT)
}
