// Outside programs that offer tools over the Model Context Protocol, on their standard input and output.

export * from './McpServerConnection.ts'
export * from './McpToolProvider.ts'
export { errorLineIn } from './reasonIn.ts'
export * from './serverResult.ts'
export type * from './spec.ts'
