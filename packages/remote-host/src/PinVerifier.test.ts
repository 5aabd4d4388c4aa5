import { expect, test } from 'vitest'
import { createPinVerifier, hashPin, PIN_LOCKOUT_MS } from './PinVerifier.ts'

const stored = await hashPin('4711')

test('five wrong PINs lock it, also when they come all at once', async () => {
  let now = 1_000_000
  const verifier = createPinVerifier(() => stored, { now: () => now, delayMs: 0 })
  const guess = (value: string) => verifier.verify({ kind: 'pin', value })
  for (const wrong of ['1', '2', '3', '4']) expect(await guess(wrong)).toBe(false)
  expect(await guess('４７１１')).toBe(true)

  const burst = await Promise.all(['1', '2', '3', '4', '5', '4711'].map(guess))
  expect(burst).not.toContain(true)
  expect(verifier.lockedUntil()).toBe(now + PIN_LOCKOUT_MS)
  // The clock was years ahead.
  now -= 1_000_000
  expect(verifier.lockedUntil()).toBe(now + PIN_LOCKOUT_MS)
  now += PIN_LOCKOUT_MS
  expect(verifier.lockedUntil()).toBe(0)
  expect(await guess('4711')).toBe(true)
})

test('without a PIN nobody passes, and other proofs count as no try', async () => {
  expect(await createPinVerifier(() => undefined).verify({ kind: 'pin', value: '' })).toBe(false)
  const verifier = createPinVerifier(() => stored, { delayMs: 0 })
  for (let count = 0; count < 6; count++) await verifier.verify({ kind: 'face', value: '4711' })
  expect(await verifier.verify({ kind: 'pin', value: '4711' })).toBe(true)
})
