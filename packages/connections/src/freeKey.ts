import type { ToolDescriptor } from '@velmora/core/tools'
import { connectionToolName } from './toolName.ts'
import type { Connection } from './types.ts'

const MAX_KEY = 28

/** A key that no other connection has, and that gives its tools none of the names of Velmora's own. */
export function freeKey(
  base: string,
  connections: readonly Pick<Connection, 'key'>[],
  tools: readonly Pick<ToolDescriptor, 'name' | 'connectionId'>[],
): string {
  const own = tools.filter(({ connectionId }) => connectionId === undefined)
  const isTaken = (key: string) =>
    connections.some(other => other.key === key) ||
    own.some(({ name }) => name.startsWith(connectionToolName(key, '')))
  let key = base
  for (let count = 2; isTaken(key); count++) {
    const ending = `-${count}`
    key = base.slice(0, MAX_KEY - ending.length) + ending
  }
  return key
}
