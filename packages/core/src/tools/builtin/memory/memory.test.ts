import { Redactor } from '@velmora/ground'
import { expect, it } from 'vitest'
import { testEngine } from '../../../engine/testing/testEngine.ts'
import { toolContext } from '../../../testing/toolContext.ts'
import type { MemoryScope } from '../../../types/agent.ts'
import { MemoryToolsProvider } from './MemoryToolsProvider.ts'
import { memorySave } from './save.ts'
import { shareMemory } from './shareMemory.ts'

async function open() {
  const { store } = await testEngine({})
  const redactor = new Redactor()
  redactor.register('open sesame')
  const memory = new MemoryToolsProvider({ store, redactor })
  /** What the agent of that name reads as the answer. */
  const as = (id: string, memoryScope: MemoryScope) => {
    const ctx = toolContext()
    const run = async (name: string, input: object) => {
      const agent = { ...ctx.agent, id, memoryScope }
      const { content, ...result } = await memory.execute(name, { ...input }, { ...ctx, agent })
      return { ...result, text: content.map(part => (part.type === 'text' ? part.text : '')).join() }
    }
    return {
      save: (text: string, shared?: boolean) => run('memory_save', { text, shared }),
      recall: (query?: string, limit?: number) => run('memory_recall', { query, limit }),
    }
  }
  return { store, as }
}

it('remembers a fact once, without its secrets, and finds it by its words', async () => {
  const { as } = await open()
  const writer = as('writer', 'private')
  expect(await writer.recall()).toMatchObject({ text: 'Memory is empty.', untrusted: false })
  expect(await writer.save('  Ana  signs\nwith open sesame ')).toMatchObject({
    text: 'Remembered.',
    sideEffect: 'applied',
  })
  expect(await writer.save('Ana signs with open sesame')).toMatchObject({
    text: 'Already remembered.',
    data: { duplicate: true },
    sideEffect: 'none',
  })
  expect(await writer.save(' \n')).toMatchObject({ ok: false, error: 'Nothing to remember.' })
  const { text, untrusted } = await writer.recall('SIGNS ana')
  expect(text).toMatch(/^- \[private, \d{4}-\d\d-\d\d\] Ana signs with \[REDACTED\]$/)
  expect(untrusted).toBe(true)
  expect((await writer.recall('Ana Bob')).text).toBe('Nothing in memory matches "Ana Bob".')
})

it('keeps each agent’s memory to itself until it is shared', async () => {
  const { store, as } = await open()
  const writer = as('writer', 'private')
  const reader = as('reader', 'shared_read')
  const { data } = await writer.save('Invoices are in Accounts.')
  expect((await writer.save('For all', true)).error).toContain('only save to its own private memory')
  expect((await as('lead', 'shared_write').save('For all', true)).text).toBe('Remembered in shared memory.')
  expect((await reader.recall()).text).toMatch(/^- \[shared, [\d-]+\] For all$/)
  expect((await writer.recall()).text).not.toContain('For all')

  const [entry] = store.listMemories({ agentId: 'writer' })
  expect(data).toEqual({ id: entry?.id })
  const shared = shareMemory(store, entry?.id ?? '')
  expect(shared).toMatchObject({ agentId: null, promotedFrom: 'writer' })
  expect(shareMemory(store, shared.id)).toEqual(shared)
  expect((await reader.recall('invoices')).text).toContain('[shared')
  expect((await writer.recall()).text).toBe('Memory is empty.')
  expect(() => shareMemory(store, 'mem_gone')).toThrow('That memory no longer exists.')
})

it('takes no more than it can look through', async () => {
  const { store, as } = await open()
  const createdAt = '2026-06-01T10:00:00.000Z'
  store.transaction(() => {
    for (let index = 0; index < 500; index++)
      store.insertMemory({
        id: `mem_${index}`,
        agentId: 'writer',
        text: `Fact ${index}`,
        sourceTaskId: 'task',
        createdAt,
      })
  })
  const writer = as('writer', 'private')
  expect((await writer.save('Fact 500')).error).toContain('Memory is full (500 entries).')
  expect((await writer.save('Fact 0')).text).toBe('Already remembered.')
  expect((await writer.recall('fact', 3)).text.split('\n')).toHaveLength(3)
})

it('shows a long text whole to the user who approves it', () => {
  const text = `${'Ana likes short letters. '.repeat(7)}Send a copy to Bob.`
  const { task, grants } = toolContext()
  expect(memorySave.classify({ text }, { task, toolCallId: 'call', grants }).targets).toEqual([
    { kind: 'text', value: text },
  ])
  expect(memorySave.classify({ text: 'Short' }, { task, toolCallId: 'call', grants })).toMatchObject({
    summary: 'Remember: "Short"',
    targets: [],
  })
})
