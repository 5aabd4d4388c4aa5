import { expect, test } from 'vitest'
import { REASONS, UNSURE, verdictOf } from '../consequence/verdict.ts'
import { judgedDraft } from '../tools/browserTool.ts'
import { toldBy } from './Foreseer.ts'

test.each([
  ['communicate', verdictOf('delete'), `Click "Apply" (${REASONS.delete})`],
  ['communicate', UNSURE, undefined],
  ['purchase', verdictOf('delete'), undefined],
] as const)('says of a step judged as %s only what turned out to be graver', (cls, verdict, summary) => {
  const action = judgedDraft(verdictOf(cls), 'Click "Apply"', [])
  const request = { method: 'POST', url: 'https://site.example/', kind: 'fetch', body: '' }
  expect(toldBy(action, [{ request, verdict }]).summary).toBe(summary)
})
