import { expect, test } from 'vitest'
import type { Council } from '../../src/shared/bridge/index.ts'
import { RUNNING_COUNCIL } from '../testing/councils.ts'
import { councilSteps } from './councilSteps.ts'
import { elapsedText } from './elapsedText.ts'
import { splitChangedNote } from './splitChangedNote.ts'

test.each([
  ['Rent.\n\n**Changed:** I added *when*.\nAnd why.', 'Rent.', 'I added when.\nAnd why.'],
  ['Rent.\nchanged - nothing', 'Rent.', '- nothing'],
  ['Rent.\n\nChanged: Nothing.', 'Rent.', undefined],
  ['**Changed:** I added when.\n\nRent.\n\nNow.', 'Rent.\n\nNow.', 'I added when.'],
  ['Prices are unchanged since May. **Rent.**', 'Prices are unchanged since May. **Rent.**', undefined],
  ['What changed: the *law*.', 'What changed: the *law*.', undefined],
])('the note of %j', (text, body, changed) => {
  expect(splitChangedNote(text)).toEqual({ body, changed })
})

/** Small models fall into loops. Read again from each of its lines, this would hold up the page for minutes. */
test('an answer with a long run of line breaks', () => {
  const text = `Rent.${'\n'.repeat(300_000)}.`
  expect(splitChangedNote(text).body).toHaveLength(text.length)
})

const [answers, review] = RUNNING_COUNCIL.rounds
const oneRound = answers ? [answers] : []

test.each<[string, Partial<Council>, string]>([
  ['that writes its verdict', {}, 'done done active'],
  ['whose members read each other', { verdict: null }, 'done active todo'],
  ['that was stopped before', { verdict: null, rounds: oneRound, state: 'cancelled' }, 'failed todo todo'],
  ['of which only one answered', { rounds: oneRound, state: 'done' }, 'done todo done'],
  ['that was stopped at the verdict', { state: 'cancelled' }, 'done done failed'],
  ['whose verdict failed', { verdict: null, state: 'failed' }, 'done done failed'],
  ['without a debate', { rounds: oneRound, plannedRounds: 1, verdict: null }, 'active todo'],
])('the steps of a council %s', (_, change, states) => {
  expect(review?.kind).toBe('review')
  const steps = councilSteps({ ...RUNNING_COUNCIL, ...change })
  expect(steps.map(({ state }) => state).join(' ')).toBe(states)
})

test('the time that passed', () => {
  expect([-900, 59_400, 59_500, 75_000].map(elapsedText)).toEqual(['0s', '59s', '1m 0s', '1m 15s'])
})
