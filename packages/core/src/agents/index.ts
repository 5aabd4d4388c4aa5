// The built-in operator and the specialists beside it.

export { AgentError } from './AgentError.ts'
export { AgentService } from './AgentService.ts'
