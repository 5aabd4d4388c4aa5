import type { Connection, ConnectionConfig } from './types.ts'

/** The names of a server's variables whose values are kept with the tokens. */
export function secretVariablesOf(config: ConnectionConfig): readonly string[] {
  const variables = config.method === 'mcp' ? (config.variables ?? []) : []
  return variables.flatMap(({ name, value }) => (value === undefined ? [name] : []))
}

/** Where such a value is kept. The token itself has the connection's id alone. */
export function placeOf(connectionId: string, variable: string): string {
  return `${connectionId}.${variable}`
}

/** Whether the connection works with something that a locked keyring keeps. */
export function keepsSecrets({ hasSecret, config }: Pick<Connection, 'hasSecret' | 'config'>): boolean {
  return hasSecret || secretVariablesOf(config).length > 0
}
