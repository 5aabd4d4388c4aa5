import type { PolicyDecision } from '@velmora/core/types'
import { expect, test } from 'vitest'
import { errorWords, pageWords, permissionWords, summaryWords } from './stepWords.ts'

const PLACES = [
  { kind: 'path', value: '/a' },
  { kind: 'domain', value: 'b.c' },
] as const

test.each<[PolicyDecision['effect'], PolicyDecision['cause'], string | null]>([
  ['allow', { kind: 'class', class: 'observe' }, 'looking needs no question where Velmora may look.'],
  ['deny', { kind: 'only_plan' }, 'This task only makes a plan.'],
  ['deny', { kind: 'tool_not_granted', tool: 'web_read' }, 'This agent may not do that.'],
  ['deny', { kind: 'outside_grants', targets: PLACES }, 'This agent may not use "/a", "b.c".'],
  ['deny', { kind: 'rule' }, 'As it was recorded.'],
  ['deny', undefined, 'As it was recorded.'],
])('%s, %j', (effect, cause, words) => {
  const decision = { effect, layer: 'rule', alwaysAsk: false, reason: 'As it was recorded.' } as const
  expect(permissionWords({ ...decision, ...(cause && { cause }) })).toBe(words)
})

test.each([
  ['"/home/ana/a. b.txt" already exists.', 'Use mode "overwrite".', '"/home/ana/a. b.txt" already exists.'],
  ['"/a" looks like a binary file;', 'files_read only returns text.', '"/a" looks like a binary file.'],
  ['', 'Give a time to wait.', null],
  ['It has changed since you read it.', 'Read it again.', 'It has changed since the agent read it.'],
])('%s', (fact, advice, words) => {
  const error = [fact, advice].filter(Boolean).join(' ')
  expect(errorWords({ error, advice })).toBe(words)
  expect(errorWords({ error, advice, errorIsCode: true })).toBeNull()
  // Records of earlier versions don't tell the advice apart.
  if (fact === words) expect(errorWords({ error })).toBe(words)
})

test('all that is said to the user stays', () => {
  const error = 'Chrome is not installed. Choose another browser in Velmora’s settings.'
  expect(errorWords({ error, advice: null })).toBe(error)
})

test('a step names no reference that only the agent knows', () => {
  const typed = 'Type "e5 (no label)" into textbox f3e17 (no label) on a.example'
  expect(summaryWords(typed)).toBe('Type "e5 (no label)" into textbox (no label) on a.example')
})

test('What a page said after a step is told in one line, and only of steps that were done', () => {
  const resultData = { said: 'Saved\nPress "Go" to publish' }
  const words = 'The page then said: “Saved · Press "Go" to publish”'
  expect(pageWords({ state: 'succeeded', resultData })).toBe(words)
  expect(pageWords({ state: 'failed', resultData })).toBeNull()
})
