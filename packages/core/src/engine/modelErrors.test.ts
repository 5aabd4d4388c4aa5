import { expect, it } from 'vitest'
import { classifyModelError } from './modelErrors.ts'

it.each([
  [{ status: 401 }, 'auth'],
  [{ status: 429 }, 'rate_limit'],
  [{ status: 503 }, 'overloaded'],
  [{ status: 413, message: 'network' }, 'bad_request'],
  [{ status: 500 }, 'other'],
  [{ status: 500, type: 'api_error' }, 'other'],
  [new TypeError('fetch failed'), 'network'],
  [Object.assign(new Error('request'), { cause: { code: 'ECONNRESET' } }), 'network'],
  [new Error('Connection error.'), 'network'],
  ['odd', 'other'],
])('%o is told as %s', (error, kind) => {
  expect(classifyModelError(error)).toBe(kind)
})
