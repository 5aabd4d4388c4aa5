import { sha256Hex } from '@velmora/ground'

const MAX_TOOL_NAME = 64
const MARK_LENGTH = 6

/** What a connection's tool is called: the connection's key, and the tool's own name. */
export function connectionToolName(key: string, suffix: string): string {
  const name = `${key.replace(/[^A-Za-z0-9]/g, '_')}_${suffix.replace(/[^\w-]/g, '_')}`
  return name.slice(0, MAX_TOOL_NAME)
}

/**
 * What the tools of one server are called, by their own names. Where these only differ in what is cut off or replaced,
 * each gets a mark of its own: it depends on nothing else, so that no permission ever passes to another tool.
 */
export function serverToolNames(key: string, own: readonly string[]): ReadonlyMap<string, string> {
  const names = [...new Set(own)].map(ownName => ({ ownName, name: connectionToolName(key, ownName) }))
  const isShared = (name: string) =>
    names.filter(other => other.name.toLowerCase() === name.toLowerCase()).length > 1
  return new Map(
    names.map(({ ownName, name }) => [ownName, isShared(name) ? marked(name, ownName) : name] as const),
  )
}

function marked(name: string, ownName: string): string {
  return `${name.slice(0, MAX_TOOL_NAME - MARK_LENGTH - 1)}_${sha256Hex(ownName).slice(0, MARK_LENGTH)}`
}
