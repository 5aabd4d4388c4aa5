import type {
  Connection,
  ConnectionInput,
  ConnectionPatch,
  ConnectionPlan,
  ToolChoice,
} from '@velmora/connections/types'

export * from '@velmora/connections/types'

export interface ConnectionMethods {
  /** The ways to reach an app or service by its name. */
  planConnection(service: string): Promise<ConnectionPlan>
  /** Oldest first. */
  listConnections(): Promise<readonly Connection[]>
  /** It can't be used before its test. */
  createConnection(input: ConnectionInput): Promise<Connection>
  updateConnection(connectionId: string, patch: ConnectionPatch): Promise<Connection>
  /** What the test found stands in the connection. */
  testConnection(connectionId: string): Promise<Connection>
  setConnectionTools(connectionId: string, choices: readonly ToolChoice[]): Promise<Connection>
  deleteConnection(connectionId: string): Promise<void>
  /** Null when the user chose none. */
  chooseProgram(): Promise<string | null>
}
