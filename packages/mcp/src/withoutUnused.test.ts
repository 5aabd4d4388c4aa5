import { expect, test } from 'vitest'
import { withoutUnused } from './withoutUnused.ts'

const text = { type: 'string' }

test.each([
  ['nothing refers to', { properties: { id: text } }, []],
  ['one refers to another', { properties: { page: { $ref: '#/$defs/page' } } }, ['page', 'text']],
  ['a definition refers to itself', { items: [{ $ref: '#/$defs/tree/properties/left' }] }, ['tree']],
  ['a reference leads elsewhere', { $ref: '#page' }, ['page', 'text', 'tree', 'unused']],
])('of the definitions in a schema, those stay that are needed: %s', (_, schema, names) => {
  const $defs = {
    page: { properties: { title: { $ref: '#/$defs/text' } } },
    text,
    tree: { properties: { left: { $ref: '#/$defs/tree' } } },
    unused: { properties: { page: { $ref: '#/$defs/page' } } },
  }
  const { $defs: kept = {}, ...rest } = withoutUnused({ ...schema, $defs })
  expect(rest).toEqual(schema)
  expect(Object.keys(kept ?? {})).toEqual(names)
})
