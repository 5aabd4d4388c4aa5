import { expect, it } from 'vitest'
import { sampleTask } from '../testing/records.ts'
import type { ActionDraft } from '../types/action.ts'
import type { ClassifyContext, ToolDescriptor } from './contract.ts'
import { describeAction } from './describeAction.ts'

const context: ClassifyContext = {
  task: sampleTask('t'),
  grants: { tools: ['*'], apps: [], directories: [], domains: [], scope: 'open' },
}

function tool(draft: Partial<ActionDraft>, background = true): ToolDescriptor {
  return {
    name: 'files_delete',
    title: '',
    description: '',
    inputSchema: {},
    provider: 'files',
    category: 'files',
    background,
    readOnly: false,
    idempotent: false,
    timeoutMs: 1000,
    classify: () => ({
      class: 'write_local',
      summary: 'Delete it',
      targets: [],
      consequential: false,
      reversible: false,
      needsForeground: false,
      ...draft,
    }),
  }
}

it('binds the digest to tool, class, targets and input, not to words or member order', () => {
  const target = { kind: 'path', value: '/a', note: 'dropped' } as const
  const action = describeAction(tool({ targets: [target] }), { path: '/a', deep: true }, context)
  const reworded = describeAction(
    tool({ targets: [target], summary: 'Remove it' }),
    { deep: true, path: '/a' },
    context,
  )
  const elsewhere = describeAction(
    tool({ targets: [{ kind: 'path', value: '/b' }] }),
    { path: '/a', deep: true },
    context,
  )
  expect(action.targets).toEqual([{ kind: 'path', value: '/a' }])
  expect(reworded.digest).toBe(action.digest)
  expect(elsewhere.digest).not.toBe(action.digest)
})

it('overrules a draft that plays a call down', () => {
  const action = describeAction(tool({ class: 'delete' }, false), {}, context)
  expect(action).toMatchObject({ consequential: true, needsForeground: true })
})
