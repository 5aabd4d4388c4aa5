import { isRecord, type JsonRecord } from '@velmora/ground/json'

const REFERENCES = ['$ref', '$dynamicRef', '$recursiveRef']
/** Of a name that is written in another way in the schema itself, nothing is left out. */
const DEFINITION = /^#\/(\$defs|definitions)\/([\w.-]+)(?:\/|$)/

/**
 * A tool's schema without the definitions that nothing in it refers to. Some servers send those of their whole service
 * with each tool, and every request to a model would pay for them.
 */
export function withoutUnused(schema: JsonRecord): JsonRecord {
  const { $defs, definitions, ...rest } = schema
  const groups = { $defs, definitions }
  const used = new Set<string>()
  /** Whether all that the value refers to was found. */
  const follow = (value: unknown): boolean => {
    if (Array.isArray(value)) return value.every(follow)
    if (!isRecord(value)) return true
    return Object.entries(value).every(([name, part]) =>
      REFERENCES.includes(name) && typeof part === 'string' ? lookUp(part) : follow(part),
    )
  }
  const lookUp = (reference: string): boolean => {
    const [, group, name = ''] = DEFINITION.exec(reference) ?? []
    // Everything else in the schema stays.
    if (!group) return reference === '#' || reference.startsWith('#/properties/')
    const key = `${group}/${name}`
    if (used.has(key)) return true
    used.add(key)
    const known = group === '$defs' ? $defs : definitions
    return isRecord(known) && Object.hasOwn(known, name) && follow(known[name])
  }
  if (!follow(rest)) return schema
  const kept = Object.entries(groups).flatMap(([group, known]) => {
    const members = Object.entries(isRecord(known) ? known : {}).filter(([name]) =>
      used.has(`${group}/${name}`),
    )
    return members.length > 0 ? [[group, Object.fromEntries(members)] as const] : []
  })
  return { ...rest, ...Object.fromEntries(kept) }
}
