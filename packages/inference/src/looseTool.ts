import type { ModelToolSpec } from '@velmora/core/types'

/**
 * A tool whose schema a model service refuses: any input is allowed, and the schema stands in words. The engine checks
 * every input against the whole schema anyway.
 */
export function looseTool({ name, description, inputSchema }: ModelToolSpec): ModelToolSpec {
  const words = `${description}\nJSON Schema of its input: ${JSON.stringify(inputSchema)}`
  return { name, description: words, inputSchema: { type: 'object' } }
}
