import { expect, test } from 'vitest'
import { TestTools, testTool } from '../testing/testTools.ts'
import { TaskToolsProvider } from './builtin/task/TaskToolsProvider.ts'
import type { ToolProvider } from './contract.ts'
import { ToolRegistry } from './ToolRegistry.ts'

function providerOf(id: string, ...names: string[]): ToolProvider {
  return Object.assign(new TestTools(names.map(name => testTool(name))), { id })
}

function errorsOf(inputSchema: Record<string, unknown>, input: unknown): string {
  const result = new ToolRegistry().validate(testTool('tool', { inputSchema }).descriptor, input)
  return result.ok ? '' : result.errors
}

test('names that are invalid or taken are left out and reported', () => {
  const long = 'a'.repeat(64)
  const registry = new ToolRegistry([
    providerOf('a', 'Read', 'write', long),
    providerOf('b', 'read', 'x y', `${long}a`),
  ])
  expect(registry.all().map(tool => tool.name)).toEqual(['Read', 'write', long])
  expect(registry.problems()).toEqual([
    'b: duplicate tool name "read" ignored',
    'b: invalid tool name "x y"',
    `b: invalid tool name "${long}a"`,
  ])
  expect(registry.resolve('read')).toBeUndefined()
  expect(registry.resolve('Read')?.provider.id).toBe('a')
  expect(() => registry.addProvider(providerOf('a'))).toThrow('Tool provider "a" is already registered.')
})

test('a provider whose list breaks takes no other along', () => {
  const list = () => {
    throw new Error('Out of order.')
  }
  const registry = new ToolRegistry([{ ...providerOf('a'), list }, providerOf('b', 'read')])
  expect(registry.all().map(tool => tool.name)).toEqual(['read'])
  expect(registry.problems()).toEqual(['a: Out of order.'])
})

test('a model is offered what the grants match', () => {
  const registry = new ToolRegistry([new TaskToolsProvider()])
  const names = (...tools: string[]) => registry.forGrants({ tools }).map(tool => tool.name)
  expect(names('TASK_*')).toEqual(['task_complete', 'task_ask_user', 'task_note'])
  expect(names('*')).toHaveLength(5)
  expect(names()).toEqual([])
})

test('input errors name their place, eight at most', () => {
  const properties = { seconds: { type: 'number' }, path: { type: 'string' } }
  expect(errorsOf({ type: 'object', properties }, { seconds: '3' })).toBe('/seconds must be number')
  expect(errorsOf({ type: 'object', required: ['a', 'b'] }, {})).toMatch(/^\(input\) .+'a'; \(input\) .+'b'$/)
  expect(errorsOf({ type: 'array', items: { type: 'string' } }, Array(11).fill(1)).split('; ')).toHaveLength(
    8,
  )
})

test('schemas of outside servers are taken as they come', () => {
  const registry = new ToolRegistry()
  const schema = {
    $schema: 'https://json-schema.org/draft/2020-12/schema',
    $id: 'same',
    $async: true,
    vendor: 1,
  }
  for (const type of ['object', 'string']) {
    const { descriptor } = testTool('tool', { inputSchema: { ...schema, type } })
    expect(registry.validate(descriptor, {}).ok).toBe(type === 'object')
  }
  const pair = { type: 'array', items: [{ type: 'number' }, { type: 'string' }] }
  expect(errorsOf(pair, [1, 2])).toBe('/1 must be string')
  expect(errorsOf({ type: 'string', pattern: '^[\\w-.]+$' }, 'a b')).toMatch(/^\(input\) must match pattern/)
  expect(errorsOf({ type: 'nothing' }, {})).toMatch(/^The tool's input schema is invalid: /)
  expect(errorsOf({ type: 'string', pattern: '^(a+)+$' }, `${'a'.repeat(50)}b`)).toBe(
    '(input) takes too long to check',
  )
})
