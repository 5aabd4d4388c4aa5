import { defaultRedactor } from '@velmora/ground'
import { expect, test } from 'vitest'
import { SqliteStore } from '../store/SqliteStore.ts'
import { TestTools, testTool } from '../testing/testTools.ts'
import { TaskToolsProvider } from './builtin/task/TaskToolsProvider.ts'
import type { ToolProvider } from './contract.ts'
import { ToolRegistry } from './ToolRegistry.ts'

function providerOf(id: string, ...names: string[]): ToolProvider {
  return Object.assign(new TestTools(names.map(name => testTool(name))), { id })
}

function errorsOf(inputSchema: Record<string, unknown>, input: unknown): string {
  const { descriptor } = testTool('tool', { inputSchema, category: 'connection' })
  const result = new ToolRegistry().validate(descriptor, input)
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

test('a model is offered what the grants match', async () => {
  const store = await SqliteStore.open(':memory:')
  const registry = new ToolRegistry([new TaskToolsProvider({ store, redactor: defaultRedactor })])
  const names = (...tools: string[]) => registry.forGrants({ tools }).map(tool => tool.name)
  expect(names('TASK_*')).toEqual(['task_complete', 'task_ask_user', 'task_note', 'task_earlier'])
  expect(names('*')).toHaveLength(6)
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
})

const property = (a: object, more = {}) => ({ type: 'object', properties: { a }, ...more })

test.each<[string, Record<string, unknown>, unknown, unknown]>([
  ['a mark on a limit', property({ type: 'number', minimum: 0, exclusiveMinimum: true }), 1, 0],
  ['nullable without a type', property({ nullable: true, anyOf: [{ type: 'number' }] }), null, 'x'],
  ['a member that says nothing', property({ type: 'string', required: true, minLength: null }), 'x', 1],
  ['names of older drafts', property({ type: 'string', format: 5 }, { id: 'http://x.example' }), 'x', 1],
  ['any type', property({ type: 'any', enum: [] }, { required: ['a'] }), 'x', undefined],
  ['a reference to elsewhere', property({ $ref: 'http://x.example/a' }, { required: ['a'] }), 1, undefined],
  ['a pattern of Python', property({ type: 'string', pattern: '^(?P<year>[0-9]{4})$' }), '2026', 'x'],
  ['a fraction', property({ multipleOf: 0.01 }), 0.07, 0.075],
])('a schema of another age: %s', async (_, schema, good, bad) => {
  expect(errorsOf(schema, { a: good })).toBe('')
  // On a busy computer a check may take too long and be given up.
  await expect
    .poll(() => errorsOf(schema, bad === undefined ? {} : { a: bad }))
    .toMatch(/^(\/a|\(input\)) must /)
})

test('what takes too long to check is left to the tool’s server, and holds nothing up', () => {
  // Whatever else the computer does meanwhile doesn't count.
  const start = process.cpuUsage()
  const names = Array.from({ length: 300 }, (_, index) => `name${index}`)
  const part = property({}, { properties: Object.fromEntries(names.map(name => [name, { type: 'string' }])) })
  const again = Object.fromEntries(names.map(name => [name, { $ref: '#/$defs/part' }]))
  errorsOf({ $defs: { part }, properties: again }, { name7: { name8: 1 } })
  const wide = Object.fromEntries(Array.from({ length: 30_000 }, (_, index) => [`n${index}`, part]))
  expect(errorsOf({ properties: wide }, { n1: { name8: 1 } })).toBe('')

  const steps = Array.from({ length: 30 }, (_, index) => {
    const next = { $ref: `#/$defs/${index + 1}` }
    return [index, { anyOf: [next, next] }] as const
  })
  const $defs = { ...Object.fromEntries(steps), 30: { type: 'string' } }
  expect(errorsOf(property({ $ref: '#/$defs/0' }, { $defs }), { a: 1 })).toBe('')
  const circle = { $ref: '#/$defs/circle' }
  expect(errorsOf(property(circle, { $defs: { circle: { anyOf: [circle] } } }), { a: 1 })).toBe('')
  expect(errorsOf({ type: 'string', pattern: '^(a+)+$' }, `${'a'.repeat(50)}b`)).toBe('')
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(4_000)
})
