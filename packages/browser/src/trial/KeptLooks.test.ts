import { expect, test } from 'vitest'
import { KeptLooks } from './KeptLooks.ts'

const HIDE = JSON.stringify({ name: 'prefs/save', args: { id: 'hide-paid-0e3b3959', value: 'true' } })

test.each([
  [
    true,
    '/sync',
    '\n.2027-01-02T13:44:49.364Z-8da20985\u001a\u0005prefs\u00124hide-paid-0e3b3959\u001a\u0005value"true',
  ],
  [false, '/sync', '\u0005prefs\u00124hide-paid-0e3b3959\u001a\u0005value"true\u0008payments\u0005amount'],
  [false, '/save', '{ "hide-paid": true, "delete": "7" }'],
  [false, '/payments/delete', '{ "hide-paid": true }'],
  [false, '/alarm', '{ "value": "true" }'],
])('%s: a worker only passes on how its page is shown, to %s: %j', (isPassedOn, path, body) => {
  const looks = new KeptLooks()
  const request = { method: 'POST', kind: 'xhr', url: `https://a.example${path}`, body }
  expect(looks.areAllIn(request)).toBe(false)
  expect(looks.note({ ...request, body: HIDE, isWork: true }, '')).toBe(true)
  expect(looks.areAllIn(request)).toBe(isPassedOn)
})

test.each([
  [true, 'N:42000'],
  [false, 'N:43000'],
])('%s: a worker only passes on a sum that is as it was: %s', (isPassedOn, sum) => {
  const looks = new KeptLooks()
  const request = { method: 'POST', kind: 'xhr', url: 'https://a.example/sync', body: '' }
  const kept = JSON.stringify({ name: 'budget-amount', args: { month: '2027-01', amount: 42000 } })
  looks.noteAsItWas({ ...request, body: kept, isWork: true })
  const body = `\fzero_budgets\u0012+202701-541836f1\u001a\u0006amount"\u0007${sum}`
  expect(looks.areAllIn({ ...request, body })).toBe(isPassedOn)
})

test.each([
  [
    true,
    '\n.2027-01-02T13:44:49.364Z-8da20985\u001a\u0005notes\u0012\u000ebudget-2027-01\u001a\u0004note"\u0002S:',
  ],
  [false, '\u0005notes\u0012\u000ebudget-2027-01\u001a\u0004note"\u0002S:\u0008payments\u0005amount'],
])('%s: a worker only passes on a note that is as it was: %j', (isPassedOn, body) => {
  const looks = new KeptLooks()
  const request = { method: 'POST', kind: 'xhr', url: 'https://a.example/sync', body }
  expect(looks.areAllIn(request)).toBe(false)
  const kept = JSON.stringify({ name: 'notes-save', args: { id: 'budget-2027-01', note: '' } })
  looks.noteAsItWas({ ...request, body: kept, isWork: true })
  expect(looks.areAllIn(request)).toBe(isPassedOn)
})
