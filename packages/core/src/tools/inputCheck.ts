import { createContext, isContext, Script } from 'node:vm'
import { Ajv, type ValidateFunction } from 'ajv'
import { Ajv2020 } from 'ajv/dist/2020.js'

export type Validation = { readonly ok: true } | { readonly ok: false; readonly errors: string }

export type InputCheck = (input: unknown) => Validation

const MAX_ERRORS = 8

/**
 * Makes the check of one tool's input. Throws when the schema can't be compiled. Each schema gets a validator
 * of its own, because outside tool servers reuse the same `$id` for different schemas.
 */
export function compileInputCheck(inputSchema: Readonly<Record<string, unknown>>): InputCheck {
  const { $async: _, ...schema } = inputSchema
  const validate = compile(schema)
  const run = SLOW_KEYWORDS.test(JSON.stringify(schema)) ? withinTimeLimit : (check: () => boolean) => check()
  return input => {
    const valid = run(() => validate(input))
    if (valid === undefined) return { ok: false, errors: '(input) takes too long to check' }
    if (valid) return { ok: true }
    const errors = (validate.errors ?? []).slice(0, MAX_ERRORS)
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
} as const

function compile(schema: object): ValidateFunction {
  try {
    return new Ajv2020(OPTIONS).compile(schema)
  } catch {
    // Many servers still write tuples as older drafts did, or patterns that only the older syntax allows.
    return new Ajv({ ...OPTIONS, unicodeRegExp: false }).compile(schema)
  }
}

/**
 * Keywords whose check can take more than linear time, so that an outside server's schema could halt the program.
 * The value tells them from a property of that name. Watching the time costs more than most checks.
 */
const SLOW_KEYWORDS = /"(pattern|\$ref|\$dynamicRef)":"|"patternProperties":\{|"uniqueItems":true/
const TIME_LIMIT_MS = 250

const sandbox: { check?: () => boolean } = {}
const callCheck = new Script('check()')

/** The check's answer, or nothing when it had to be stopped. */
function withinTimeLimit(check: () => boolean): boolean | undefined {
  if (!isContext(sandbox)) createContext(sandbox)
  sandbox.check = check
  try {
    return callCheck.runInContext(sandbox, { timeout: TIME_LIMIT_MS }) === true
  } catch {
    return undefined
  } finally {
    delete sandbox.check
  }
}
