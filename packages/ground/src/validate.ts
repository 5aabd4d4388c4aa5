import { UserError } from './UserError.ts'

/**
 * The checks that everything from the page passes. Each gives the value back, cleaned and typed, or throws
 * `InvalidInput` with one sentence for the user; `name` begins that sentence.
 */

/** Something that was given can't be taken as it is. */
export class InvalidInput extends UserError {
  override readonly name = 'InvalidInput'
}

/** Refused in every record, whatever fields it allows. */
const FORBIDDEN_KEYS: readonly string[] = ['__proto__', 'constructor', 'prototype']
const ENTITY_ID = /^[a-z]{2,8}_[0-9a-z]{16,48}$/

type Fields<Key extends string> = { readonly [Field in Key]?: unknown }
/** A check for each field of a record. */
export type Checks<Result> = { readonly [Field in keyof Result]: (value: unknown) => Result[Field] }

/** A record with no fields but the allowed ones; without a list, any field names. */
export function record2<Key extends string>(
  value: unknown,
  name: string,
  allowed?: readonly Key[],
): Fields<Key> {
  if (!isPlainRecord<Key>(value)) throw new InvalidInput(`${name} must be an object.`)
  const names: readonly string[] | undefined = allowed
  for (const field of Object.getOwnPropertyNames(value))
    if (FORBIDDEN_KEYS.includes(field) || names?.includes(field) === false)
      throw new InvalidInput(`${name} has an unexpected field "${field.slice(0, 40)}".`)
  return value
}

export function optionalRecord<Key extends string>(
  value: unknown,
  name: string,
  allowed?: readonly Key[],
): Fields<Key> {
  return value === undefined || value === null ? {} : record2(value, name, allowed)
}

/** Runs each field's check, in the table's order, on the fields that were sent; the others stay absent. */
export function whenSent<Result extends object>(
  fields: Fields<Extract<keyof Result, string>>,
  checks: Checks<Result>,
): Partial<Result> {
  const result: Partial<Result> = {}
  for (const field in checks) {
    const value = fields[field]
    if (value !== undefined) result[field] = checks[field](value)
  }
  return result
}

interface TextRules {
  readonly max: number
  readonly min?: number
  readonly trim?: boolean
  readonly pattern?: RegExp
  readonly patternHint?: string
}

export function str(value: unknown, name: string, rules: TextRules): string {
  const { max, min = 1, trim = true, pattern, patternHint } = rules
  if (typeof value !== 'string') throw new InvalidInput(`${name} must be text.`)
  const text = trim ? value.trim() : value
  if (text.length < min)
    throw new InvalidInput(min <= 1 ? `${name} is empty.` : `${name} must be at least ${min} characters.`)
  if (text.length > max) throw new InvalidInput(`${name} is too long (at most ${max} characters).`)
  if (text.includes('\0')) throw new InvalidInput(`${name} contains a null character.`)
  if (pattern && !pattern.test(text))
    throw new InvalidInput(patternHint ?? `${name} is not in the expected format.`)
  return text
}

/** Absent when nothing, or only white space, was given. */
export function optionalStr(value: unknown, name: string, rules: TextRules): string | undefined {
  const blank = value === undefined || value === null || (typeof value === 'string' && value.trim() === '')
  return blank ? undefined : str(value, name, rules)
}

export function num2(value: unknown, name: string, min: number, max: number): number {
  if (typeof value !== 'number' || !Number.isFinite(value))
    throw new InvalidInput(`${name} must be a number.`)
  if (value < min || value > max) throw new InvalidInput(`${name} must be between ${min} and ${max}.`)
  return value
}

export function int2(value: unknown, name: string, min: number, max: number): number {
  const number = num2(value, name, min, max)
  if (!Number.isInteger(number)) throw new InvalidInput(`${name} must be a whole number.`)
  return number
}

export function bool(value: unknown, name: string): boolean {
  if (typeof value !== 'boolean') throw new InvalidInput(`${name} must be true or false.`)
  return value
}

export function oneOf<Choice extends string>(
  value: unknown,
  name: string,
  allowed: readonly Choice[],
): Choice {
  const choice = allowed.find(text => text === value)
  if (choice === undefined) throw new InvalidInput(`${name} must be one of: ${allowed.join(', ')}.`)
  return choice
}

/** The trimmed items; empty ones count toward the limit and are then left out. */
export function strArray(value: unknown, name: string, maxItems: number, maxLength: number): string[] {
  return listOf(value, name, maxItems)
    .map((item, index) => str(item, `${name} item ${index + 1}`, { min: 0, max: maxLength }))
    .filter(item => item !== '')
}

export function entityId(value: unknown, name: string): string {
  return str(value, name, { max: 64, pattern: ENTITY_ID, patternHint: `${name} is not a valid id.` })
}

export function ruleId(value: unknown): string {
  return str(value, 'Rule id', {
    max: 100,
    pattern: /^[A-Za-z0-9_.:-]+$/,
    patternHint: 'Rule id is not valid.',
  })
}

/** For requests that take no arguments; absent ones are fine. */
export function noArgs(args: readonly unknown[]): void {
  if (args.some(argument => argument !== undefined))
    throw new InvalidInput('This request takes no arguments.')
}

function listOf(value: unknown, name: string, maxItems: number): readonly unknown[] {
  if (!Array.isArray(value)) throw new InvalidInput(`${name} must be a list.`)
  if (value.length > maxItems) throw new InvalidInput(`${name} has too many items (at most ${maxItems}).`)
  return value
}

/** Neither a list nor any other kind of object; it may have any fields. */
function isPlainRecord<Key extends string>(value: unknown): value is Fields<Key> {
  if (typeof value !== 'object' || value === null) return false
  const prototype: unknown = Object.getPrototypeOf(value)
  return prototype === Object.prototype || prototype === null
}
