import { UserError } from '@velmora/ground'

/** An agent can't be kept, drafted, tested or turned on as it was asked. */
export class AgentError extends UserError {
  override readonly name = 'AgentError'
}
