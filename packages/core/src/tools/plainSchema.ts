import { isRecord } from '@velmora/ground/json'

export type Schema = Readonly<Record<string, unknown>>

/**
 * Outside servers write schemas of every age, with members of other specifications among them. This gives what such a
 * schema says in today's words, without what says nothing: its server checks the input again anyway.
 */
export function plainSchema(schema: Schema): Schema {
  return plain(schema, schema)
}

function plain(schema: Schema, root: Schema): Schema {
  const { nullable, minimum, maximum, exclusiveMinimum, exclusiveMaximum, ...members } = schema
  const known = Object.entries(members).flatMap(([name, value]) => {
    const understood = understoodOf(name, value, root)
    return understood === undefined ? [] : [[name, understood] as const]
  })
  const rest = {
    ...Object.fromEntries(known),
    ...limit('minimum', 'exclusiveMinimum', minimum, exclusiveMinimum),
    ...limit('maximum', 'exclusiveMaximum', maximum, exclusiveMaximum),
  }
  return nullable === true ? { anyOf: [{ type: 'null' }, rest] } : rest
}

/** Once "exclusive" was a mark on the limit, now it's a limit of its own. */
function limit(name: string, exclusive: string, value: unknown, exclusiveValue: unknown): Schema {
  if (typeof exclusiveValue === 'number') {
    return { [exclusive]: exclusiveValue, ...(typeof value === 'number' && { [name]: value }) }
  }
  return typeof value === 'number' ? { [exclusiveValue === true ? exclusive : name]: value } : {}
}

const DROPPED: ReadonlySet<string> = new Set(['id', '$schema', 'format'])
const NUMBERS: ReadonlySet<string> = new Set(
  'minLength maxLength minItems maxItems minProperties maxProperties multipleOf minContains maxContains'.split(
    ' ',
  ),
)
/** Records of schemas, each under a name that the author chose. */
const NAMED: ReadonlySet<string> = new Set(
  'properties patternProperties $defs definitions dependentSchemas'.split(' '),
)
const SCHEMAS: ReadonlySet<string> = new Set(
  (
    'items prefixItems additionalItems additionalProperties unevaluatedItems unevaluatedProperties propertyNames ' +
    'contains anyOf oneOf allOf not if then else'
  ).split(' '),
)

/** The value of a member as today's schemas have it, or nothing when it says nothing. */
function understoodOf(name: string, value: unknown, root: Schema): unknown {
  if (DROPPED.has(name)) return undefined
  if (NUMBERS.has(name)) return typeof value === 'number' ? value : undefined
  if (SCHEMAS.has(name)) return subschema(value, root)
  if (NAMED.has(name)) {
    if (!isRecord(value)) return undefined
    return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, subschema(part, root) ?? {}]))
  }
  switch (name) {
    case 'type':
      return value === 'any' ? undefined : typeof value === 'string' ? value.toLowerCase() : value
    case 'required':
      return Array.isArray(value) ? value : undefined
    case 'enum':
      return Array.isArray(value) && value.length ? value : undefined
    case 'pattern':
      return typeof value === 'string' ? patternOf(value) : undefined
    case '$ref':
      return typeof value === 'string' && placeIn(root, value) !== undefined ? value : undefined
    default:
      return value
  }
}

function subschema(value: unknown, root: Schema): unknown {
  if (Array.isArray(value)) return value.length ? value.map(part => subschema(part, root) ?? {}) : undefined
  return isRecord(value) ? plain(value, root) : typeof value === 'boolean' ? value : undefined
}

/** Python writes names of groups in its own way; what else isn't understood is left to the server. */
function patternOf(pattern: string): string | undefined {
  const own = pattern.replaceAll('(?P<', '(?<')
  try {
    new RegExp(own)
    return own
  } catch {
    return undefined
  }
}

/** What a reference in a schema leads to. Nothing is fetched for a schema, so only places in itself count. */
export function placeIn(root: Schema, reference: string): unknown {
  if (!reference.startsWith('#')) return undefined
  let place: unknown = root
  for (const step of reference.split('/').slice(1)) {
    const name = step.replaceAll('~1', '/').replaceAll('~0', '~')
    if (typeof place !== 'object' || place === null || !Object.hasOwn(place, name)) return undefined
    place = Reflect.get(place, name)
  }
  return place
}
