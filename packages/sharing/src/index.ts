// The local model for the user's other devices: they ask through a gateway that can read neither question nor answer.

export * from './GatewayError.ts'
export * from './NodeAgent.ts'
export * from './NodeService.ts'
export type * from './types.ts'
