import { expect, it } from 'vitest'
import { sampleAction, sampleCall } from '../testing/records.ts'
import type { ToolCall } from '../types/toolCall.ts'
import { evaluateCompletion, evidenceProblem } from './evaluateCompletion.ts'

const observe = sampleAction()
const write = sampleAction({ class: 'write_local' })
const passed = { passed: true, method: '', detail: '' }
const calls = [
  sampleCall('seen', { action: observe }),
  sampleCall('failed', { action: observe, state: 'failed' }),
  sampleCall('wrote', { action: write, tool: 'files_write' }),
]

function complete(criteria: string[], cited: [criterion: string, ...callIds: string[]][]) {
  const evidence = cited.map(([criterion, ...call_ids]) => ({ criterion, call_ids, explanation: criterion }))
  return evaluateCompletion({ outcome: 'done', summary: 'Done.', evidence }, criteria, calls)
}

it('pairs criteria by their whole text, then by a part of it, then by position', () => {
  const criteria = ['Open the report', 'Mail sent', 'Backup made', 'Nothing cited']
  const { evidence } = complete(criteria, [
    ['mail  SENT'],
    ['Open the report in the editor'],
    ['Something else'],
  ])
  expect(evidence.map(({ explanation }) => explanation)).toEqual([
    'Open the report in the editor',
    'mail  SENT',
    'Something else',
    '',
  ])
  expect(evidence[3]).toMatchObject({ rejectionReason: 'no evidence was cited for this criterion' })
  const exactFurtherDown = complete(['Report', 'Report saved'], [['Report saved'], ['Report']])
  expect(exactFurtherDown.evidence.map(({ explanation }) => explanation)).toEqual(['Report', 'Report saved'])
})

it('accepts a criterion that one cited call really shows', () => {
  const { verification, evidence } = complete(
    ['a', 'b', 'c'],
    [['a', 'failed', 'seen'], ['b', 'wrote', 'gone'], ['c']],
  )
  expect(verification).toBe('partially_verified')
  expect(evidence.map(({ accepted, rejectionReason }) => [accepted, rejectionReason])).toEqual([
    [true, undefined],
    [
      false,
      'cited call wrote (files_write) changed something but has no passed verification; cite an observation that checks the result; cited call does not exist in this task',
    ],
    [false, 'no call ids were cited'],
  ])
})

it('grades the whole', () => {
  expect(complete(['a'], [['a', 'seen']]).verification).toBe('verified')
  expect(complete([], [['a', 'seen']])).toMatchObject({
    verification: 'verified',
    evidence: [{ criterion: 'a' }],
  })
  expect(complete([], [])).toEqual({ summary: 'Done.', verification: 'unverified', evidence: [] })
  const gaveUp = { outcome: 'could_not_complete', summary: '', evidence: [] } as const
  expect(evaluateCompletion(gaveUp, [], calls).verification).toBe('failed')
})

it('takes only observations and checked changes as evidence', () => {
  const cases: [Partial<ToolCall>, boolean][] = [
    [{ tool: 'wait', action: observe, verification: passed }, false],
    [{ tool: 'agents_delegate', action: observe }, false],
    [{ tool: 'agents_delegate', action: observe, verification: passed }, true],
    [{ action: write, verification: passed }, true],
    [{ action: write, verification: { ...passed, passed: false } }, false],
  ]
  for (const [call, accepted] of cases) {
    expect(evidenceProblem(sampleCall('x', call)) === undefined, JSON.stringify(call)).toBe(accepted)
  }
})
