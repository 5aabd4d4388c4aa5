import type { ModelToolSpec } from '@velmora/core/types'
import { isRecord } from '@velmora/ground/json'
import { looseTool } from '../looseTool.ts'

/** The tools as a local server takes them. It turns their schemas into a grammar and refuses some: the `loose` ones. */
export function toChatTools(tools: readonly ModelToolSpec[], loose: ReadonlySet<string>): readonly object[] {
  return tools.map(tool => {
    const { name, description, inputSchema } = loose.has(tool.name) ? looseTool(tool) : tool
    const parameters = inShort(inputSchema)
    return { type: 'function', function: { name, description: description.toWellFormed(), parameters } }
  })
}

/**
 * What else to try when a server refuses a schema without saying which: first every tool alone, then all of them. A
 * refusal comes at once, so this takes little time.
 */
export function* looserTools(
  tools: readonly ModelToolSpec[],
  loose: ReadonlySet<string>,
): Generator<ReadonlySet<string>> {
  // The tools of outside servers stand last, and their schemas are the odd ones.
  const strict = tools.flatMap(({ name }) => (loose.has(name) ? [] : name)).reverse()
  for (const name of strict) yield new Set([...loose, name])
  if (strict.length > 1) yield new Set([...loose, ...strict])
}

/** These become long repetitions in a grammar, which the server refuses. */
const LENGTHS: ReadonlySet<string> = new Set(['maxLength', 'maxItems'])

/** The model reads the schemas with each first request, and learns nothing from these: the tools check their input. */
const NEWS_TO_NOBODY: ReadonlySet<string> = new Set(['minLength', 'minItems', 'uniqueItems', 'minimum'])
/** A longer one guards against what models don't write. */
const LONGEST_PATTERN = 40

function isNeeded(name: string, value: unknown): boolean {
  if (LENGTHS.has(name) || NEWS_TO_NOBODY.has(name)) return false
  // A grammar takes no other members, unless it is told to.
  if (name === 'additionalProperties') return value !== false
  if (name === 'required') return !Array.isArray(value) || value.length > 0
  return name !== 'pattern' || typeof value !== 'string' || value.length <= LONGEST_PATTERN
}

/** Their members are schemas under names that the author chose. */
const NAMED: ReadonlySet<string> = new Set([
  'properties',
  'patternProperties',
  '$defs',
  'definitions',
  'dependentSchemas',
])

/** Their values are data, whatever they look like. */
const DATA: ReadonlySet<string> = new Set(['enum', 'const', 'default', 'examples'])

function inShort(schema: unknown): unknown {
  if (Array.isArray(schema)) return schema.map(inShort)
  if (!isRecord(schema)) return schema
  return mapMembers(schema, (name, value) => {
    if (!isNeeded(name, value)) return undefined
    if (DATA.has(name)) return value
    return NAMED.has(name) && isRecord(value)
      ? mapMembers(value, (_, member) => inShort(member))
      : inShort(value)
  })
}

function mapMembers(
  record: Readonly<Record<string, unknown>>,
  change: (name: string, value: unknown) => unknown,
) {
  return Object.fromEntries(Object.entries(record).map(([name, value]) => [name, change(name, value)]))
}
