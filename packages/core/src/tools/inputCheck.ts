import { createContext, isContext, Script } from 'node:vm'
import { isRecord } from '@velmora/ground/json'
import { Ajv, type ValidateFunction } from 'ajv'
import { Ajv2020 } from 'ajv/dist/2020.js'
import { isQuickToCheck } from './checkCost.ts'
import { plainSchema } from './plainSchema.ts'

export type Validation = { readonly ok: true } | { readonly ok: false; readonly errors: string }

export type InputCheck = (input: unknown) => Validation

const MAX_ERRORS = 8

/**
 * Makes the check of one tool's input. Throws when the schema can't be compiled. Each schema gets a validator
 * of its own, because outside tool servers reuse the same `$id` for different schemas.
 *
 * Some outside servers publish schemas of a hundred pages. What takes too long is left to them: they check their input
 * anyway. Velmora's own tools rely on the check, however busy the computer is.
 */
export function compileInputCheck(
  inputSchema: Readonly<Record<string, unknown>>,
  isOutside: boolean,
): InputCheck {
  const { $async: _, ...schema } = inputSchema
  // Watching the time costs more than most checks.
  const run = !isOutside || isQuickToCheck(schema) ? atOnce : inTime
  const validate = run(() => compile(schema), READING_LIMIT_MS)
  return input => {
    if (run(() => validate?.(input) ?? true, CHECKING_LIMIT_MS) !== false) return { ok: true }
    const errors = (validate?.errors ?? []).slice(0, MAX_ERRORS)
    return {
      ok: false,
      errors: errors.map(e => `${e.instancePath || '(input)'} ${e.message ?? 'is invalid'}`).join('; '),
    }
  }
}

const OPTIONS = {
  allErrors: true,
  strict: false,
  validateSchema: false,
  validateFormats: false,
  logger: false,
  multipleOfPrecision: 6,
  // Else a part that is referred to again and again would be compiled as often, and the result gone through once more.
  inlineRefs: false,
  code: { optimize: false },
} as const

/** Most schemas are taken as they come. For the others the reason why the first was refused says most. */
function compile(schema: Readonly<Record<string, unknown>>): ValidateFunction {
  const older = () => new Ajv({ ...OPTIONS, unicodeRegExp: false })
  const attempts = [
    () => new Ajv2020(OPTIONS).compile(schema),
    // Many servers still write tuples as older drafts did, or patterns that only the older syntax allows.
    () => older().compile(schema),
    () => older().compile(plainSchema(schema)),
  ]
  let refusal: unknown
  for (const attempt of attempts) {
    try {
      return attempt()
    } catch (error) {
      refusal ??= error
    }
  }
  throw refusal
}

/** An outside server's schema must not halt the program: the first check of an input takes both. */
const READING_LIMIT_MS = 35
const CHECKING_LIMIT_MS = 15

const sandbox: { work?: () => void } = {}
const doWork = new Script('work()')

function atOnce<Result>(work: () => Result): Result | undefined {
  return work()
}

/** What the work gives, or nothing when it had to be ended. The engine ends it wherever it is. */
function inTime<Result>(work: () => Result, limitMs: number): Result | undefined {
  if (!isContext(sandbox)) createContext(sandbox)
  let done: { readonly result: Result } | undefined
  sandbox.work = () => {
    done = { result: work() }
  }
  try {
    doWork.runInContext(sandbox, { timeout: limitMs })
    return done?.result
  } catch (error) {
    // Parts that refer to each other may also go deeper than the program can.
    if (isTimeout(error) || error instanceof RangeError) return undefined
    throw error
  } finally {
    delete sandbox.work
  }
}

function isTimeout(error: unknown): boolean {
  return isRecord(error) && error.code === 'ERR_SCRIPT_EXECUTION_TIMEOUT'
}
