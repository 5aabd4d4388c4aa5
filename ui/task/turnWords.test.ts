import { expect, test } from 'vitest'
import { minutesAgo, sampleTask } from '../testing/samples.ts'
import { turnWords } from './turnWords.ts'

const MINE = sampleTask({
  title: 'What is 7 % of 340?',
  state: 'queued',
  createdAt: minutesAgo(1),
  startedAt: null,
})
const LONG = sampleTask({ title: 'Sort 4,000 photos', state: 'running', createdAt: minutesAgo(30) })
const BETWEEN = sampleTask({ title: 'List the invoices', state: 'queued', createdAt: minutesAgo(5) })

test('a task that gave way to others goes on after them', () => {
  expect(turnWords({ ...LONG, state: 'queued' }, [{ ...MINE, state: 'running' }])).toBe(
    'Goes on after “What is 7 % of 340?”',
  )
})

test.each([
  ['Waiting to start', [MINE]],
  ['Waiting to start', [MINE, { ...LONG, agentId: 'clerk' }]],
  ['Starts after “Sort 4,000 photos”', [MINE, LONG]],
  ['Starts after “Sort 4,000 photos” and 1 more', [MINE, BETWEEN, LONG]],
])('%s', (words, tasks) => {
  expect(turnWords(MINE, tasks)).toBe(words)
})
