const MAX_TOOL_NAME = 64

/** What a connection's tool is called: the connection's key, and the tool's own name. */
export function connectionToolName(key: string, suffix: string): string {
  const name = `${key.replace(/[^A-Za-z0-9]/g, '_')}_${suffix.replace(/[^\w-]/g, '_')}`
  return name.slice(0, MAX_TOOL_NAME)
}
