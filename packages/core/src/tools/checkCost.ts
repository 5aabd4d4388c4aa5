import { isRecord } from '@velmora/ground/json'
import { placeIn, type Schema } from './plainSchema.ts'

/** Reading a schema takes up to a tenth of a millisecond for each. */
const MAX_STEPS = 300

/**
 * Whether the schema is read at once, and checking an input surely takes time in proportion to it. Parts that refer to
 * each other, comparisons of items and most patterns may take for ever instead.
 */
export function isQuickToCheck(schema: Schema): boolean {
  const known = new Map<string, number>()

  const stepsBehind = (reference: string): number => {
    const steps = known.get(reference)
    if (steps !== undefined) return steps
    // Stands as long as it isn't known: whoever comes here again has gone in a circle.
    known.set(reference, Number.POSITIVE_INFINITY)
    const place = placeIn(schema, reference)
    known.set(reference, place === undefined ? Number.POSITIVE_INFINITY : stepsOf(place))
    return known.get(reference) ?? 0
  }

  const stepsOf = (value: unknown): number => {
    if (Array.isArray(value)) return value.reduce<number>((steps, item) => steps + stepsOf(item), 1)
    if (!isRecord(value)) return 1
    let steps = 1
    for (const [name, member] of Object.entries(value)) {
      if (steps > MAX_STEPS) break
      if (typeof member === 'string' && name === '$ref') steps += stepsBehind(member)
      else steps += isSlow(name, member) ? Number.POSITIVE_INFINITY : stepsOf(member)
    }
    return steps
  }

  return stepsOf(schema) <= MAX_STEPS
}

/** The value tells a keyword from a property of that name. */
function isSlow(name: string, value: unknown): boolean {
  if (name === 'pattern') return typeof value === 'string' && !isLinear(value)
  if (name === 'uniqueItems') return value === true
  return name === '$dynamicRef' || name === '$recursiveRef' || name === 'patternProperties'
}

/** A pattern with one beginning and one part of open length can be tried in one way only. */
function isLinear(pattern: string): boolean {
  return pattern.startsWith('^') && !/[(|]/.test(pattern) && (pattern.match(/[*+?]|\{\d+,/g) ?? []).length < 2
}
