import { expect, test } from 'vitest'
import { ReplayGuard } from './ReplayGuard.ts'

/** What a guard says to counters that come in this order, each with a nonce of its own. */
function verdicts(...counters: unknown[]): readonly string[] {
  const guard = new ReplayGuard({}, () => 0)
  return counters.map((counter, index) => {
    const answer = guard.check(counter, `a-nonce-${index}`, 0)
    return answer.ok ? 'ok' : answer.reason
  })
}
const SEEN = 'duplicate command (counter seen)'
const OLD = 'counter too old'

test.each([
  [
    [0, 0],
    ['ok', SEEN],
  ],
  [
    [0, 1, 3, 2, 2],
    ['ok', 'ok', 'ok', 'ok', SEEN],
  ],
  [
    [100, 36, 35],
    ['ok', 'ok', OLD],
  ],
  [
    [1000, 935, 936],
    ['ok', OLD, 'ok'],
  ],
  [
    [5, 200, 4],
    ['ok', 'ok', OLD],
  ],
  [
    [2 ** 53 - 1, 2 ** 53 - 1, 2 ** 60],
    ['ok', SEEN, 'invalid counter'],
  ],
  [
    [1.5, -1, '1'],
    ['invalid counter', 'invalid counter', 'invalid counter'],
  ],
])('counters %j get %j', (counters, expected) => {
  expect(verdicts(...counters)).toEqual(expected)
})

test('a command is fresh, and its nonce is new for five minutes', () => {
  let now = 1_000_000
  const guard = new ReplayGuard({}, () => now)
  expect(guard.check(0, 'a-long-nonce', now - 120_000)).toEqual({ ok: true })
  expect(guard.check(1, 'another-nonce', now - 120_001)).toMatchObject({ reason: 'command is too old' })
  expect(guard.check(1, 'another-nonce', now + 120_001)).toMatchObject({
    reason: 'command is from the future (clock skew)',
  })
  expect(guard.check(1, 'another-nonce', undefined)).toMatchObject({ reason: 'invalid timestamp' })
  expect(guard.check(1, 'short', now)).toMatchObject({ reason: 'invalid nonce' })
  now += 300_000
  expect(guard.check(1, 'a-long-nonce', now)).toMatchObject({ reason: 'duplicate command (nonce seen)' })
  now += 1
  expect(guard.check(1, 'a-long-nonce', now)).toEqual({ ok: true })
})
