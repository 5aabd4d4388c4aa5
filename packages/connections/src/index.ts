// The outside apps and services that agents may use, each in the way that the user set up and that passed its test.

export { ConnectionError } from './ConnectionError.ts'
export { type ConnectionDeps, ConnectionService } from './ConnectionService.ts'
export { keepsSecrets } from './secretVariables.ts'
export { connectionToolName } from './toolName.ts'
export type * from './types.ts'
