import { expect, test } from 'vitest'
import { type LedState, ledsFor, stepSummary } from './progress.ts'

const lit = (leds: readonly LedState[]) => leds.filter(led => led !== 'off')
const steps = (...states: Parameters<typeof stepSummary>[0][number]['state'][]) =>
  states.map(state => ({ state }))

test('the summary names only what there is', () => {
  expect(stepSummary([])).toBe('0 steps done')
  expect(stepSummary(steps('succeeded', 'uncertain'))).toBe('1 step done, 1 failed or uncertain')
  expect(
    stepSummary(steps('succeeded', 'succeeded', 'succeeded', 'executing', 'awaiting_answer', 'denied')),
  ).toBe('3 steps done, 1 under way, 1 waiting for you')
})

test('the strip shows what happens now, and the latest steps', () => {
  const fresh = ledsFor('running', [])
  expect(fresh.leds).toHaveLength(36)
  expect(lit(fresh.leds)).toEqual(['live'])

  const long = ledsFor('completed', Array(40).fill({ state: 'succeeded' }))
  expect(long).toEqual({ leds: Array(36).fill('on'), hidden: 4 })

  expect(ledsFor('running', Array(36).fill({ state: 'succeeded' }))).toMatchObject({ hidden: 1 })
  expect(lit(ledsFor('running', steps('failed', 'awaiting_approval')).leds)).toEqual(['danger', 'attention'])
  expect(lit(ledsFor('awaiting_clarification', steps('rejected')).leds)).toEqual(['void', 'attention'])
})
