import { expect, it } from 'vitest'
import { testTool } from '../testing/testTools.ts'
import { toolContext } from '../testing/toolContext.ts'
import { type ActionDraft, summaryAlone, summaryWith } from '../types/action.ts'
import type { ToolInput } from './contract.ts'
import { describeAction } from './describeAction.ts'

function describe(draft: Partial<ActionDraft>, input: ToolInput = {}, background = true) {
  const { descriptor } = testTool('files_delete', { action: draft, background })
  return describeAction(descriptor, input, toolContext())
}

it('binds the digest to tool, class, targets and input, not to words or member order', () => {
  const target = { kind: 'path', value: '/a', note: 'dropped' } as const
  const action = describe({ targets: [target] }, { path: '/a', deep: true })
  const words = summaryWith('Remove it', { words: 'it may be needed', isClause: true })
  const reworded = describe({ targets: [target], ...words }, { deep: true, path: '/a' })
  const elsewhere = describe({ targets: [{ kind: 'path', value: '/b' }] }, { path: '/a', deep: true })
  expect(action.targets).toEqual([{ kind: 'path', value: '/a' }])
  expect(reworded.digest).toBe(action.digest)
  expect(reworded.summary).toBe('Remove it (it may be needed)')
  expect(summaryAlone(reworded)).toBe('Remove it')
  expect(elsewhere.digest).not.toBe(action.digest)
})

it('overrules a draft that plays a call down', () => {
  expect(describe({ class: 'delete' }, {}, false)).toMatchObject({
    consequential: true,
    needsForeground: true,
  })
})
