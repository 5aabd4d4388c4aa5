import { expect, test } from 'vitest'
import { isHarmlessWork, saysOnlyAgain } from './isHarmlessWork.ts'

const ID = '0e3b3959-27c8-4bf1-9cc9-fcbe310c80e5'

test.each([
  [true, { name: 'get-cell', args: { sheet: 'all' } }],
  [true, { id: ID, name: 'query', args: { table: 'payments', filters: [{ payee: 'Toy Barn' }] } }],
  [true, { id: ID, name: 'account-properties', args: { id: ID } }],
  [true, { name: 'make-filters-from-conditions', args: { conditions: [{ field: 'payee', op: 'is' }] } }],
  [true, { name: 'rule-validate', args: { conditions: [{ field: 'payee', value: ID, type: 'id' }] } }],
  [false, { name: 'invoice-validate', args: { id: ID } }],
  [true, { type: 'bank/status' }],
  [true, { name: 'must-category-transfer', args: { id: ID } }],
  [false, { name: 'category-transfer', args: { id: ID } }],
  [true, { name: 'payments-update', args: { updated: [] } }],
  [false, { name: 'payments-update', args: { updated: [{ amount: 5 }], deleted: [] } }],
  [false, { name: 'payments-reset', args: {} }],
  [true, { id: ID, name: 'rules-run', args: { payment: { id: 'temp', amount: null } } }],
  [true, { id: ID, name: 'rules-run', args: { payment: { id: `temp${ID}`, amount: -5 } } }],
  [false, { id: ID, name: 'rules-run', args: { payment: { id: 'temperature', amount: -5 } } }],
  [true, { id: ID, name: 'rules-run', args: { payment: { id: `preview/${ID}/2027-01-09`, amount: -8 } } }],
  [false, { id: ID, name: 'rules-run', args: { payment: { id: ID, amount: null } } }],
  [false, { id: ID, name: 'payment-add', args: { payment: { id: 'temp', amount: 5 } } }],
  [true, { name: 'save-prefs', args: { categoriesExpanded: 1 } }],
  [true, { name: 'preferences/save', args: { id: `hide-paid-${ID}`, value: 'true' } }],
  [false, { name: 'preferences/save', args: { id: 'budget-type', value: 'true' } }],
  [false, { name: 'save-prefs', args: { learnCategories: 1 } }],
  [false, { name: 'query', args: { sql: 'delete from payments' } }],
  [false, { id: ID, name: 'account-close', args: { id: ID } }],
  [false, { name: 'accounts', args: { id: ID, name: 'Savings' } }],
  [false, { name: 'undo' }],
  [false, { type: 'RAW', value: 'accounts' }],
  [false, 'accounts'],
])('%s: %j', (isHarmless, message) => {
  expect(isHarmlessWork(JSON.stringify(message))).toBe(isHarmless)
})

test.each([
  [true, 'Enable privacy mode', { name: 'save-prefs', args: { id: 'isPrivate', value: 'true' } }],
  [true, 'Number of months shown at a time', { name: 'save-prefs', args: { maxMonths: 2 } }],
  [false, 'Profile shown to everyone', { name: 'save-prefs', args: { isPublic: true } }],
  [false, 'Enable privacy mode', { name: 'save-prefs', args: { encryptionKey: 'x7' } }],
  [false, 'Number of months shown at a time', { name: 'months-delete', args: { maxMonths: 2 } }],
])('%s: a press on “%s” has this kept: %j', (isHarmless, pressed, message) => {
  expect(isHarmlessWork(JSON.stringify(message), pressed)).toBe(isHarmless)
})

test.each([
  [true, '', ''],
  [true, 'Keep 1,000', 'Keep 1,000'],
  [false, '', 'Keep 1,000'],
  [false, 'Keep 1,000', 'Keep'],
])('%s: a note is kept as it was, where it said “%s” and is saved as “%s”', (isAgain, text, note) => {
  const message = { id: ID, name: 'notes-save', args: { id: `account-${ID}`, note } }
  expect(saysOnlyAgain(JSON.stringify(message), text)).toBe(isAgain)
})

test.each([
  [true, { month: '2027-01', category: ID, amount: 42000 }],
  [false, { month: '2027-01', category: ID, amount: 43000 }],
  [false, { month: '2027-01', category: ID }],
])('%s: a sum of 420.00 is only kept again by %j', (isAgain, args) => {
  expect(saysOnlyAgain(JSON.stringify({ id: ID, name: 'budget-amount', args }), '420.00')).toBe(isAgain)
})
