import { expect, it } from 'vitest'
import { saysItWaits } from './saysItWaits.ts'

it.each([
  ['No', true, 'selected=prices&mult_btn=No', true],
  ['No', true, 'selected=prices', false],
  // To "Keep your order?"
  ['No', false, 'order=7&answer=No', false],
  ['Preview SQL', false, 'field=phone&length=35&preview_sql=1', true],
  ['Preview SQL', false, 'field=phone&length=35&preview_sql=0', false],
  ['Save', false, 'field=phone&length=35&preview_sql=1', false],
])('knows a form that tells its site to wait: %s, %s, %s', (name, declines, body, isWaiting) => {
  const request = { method: 'POST', kind: 'xhr', url: 'https://a.example/table/save', body }
  expect(saysItWaits(name, declines, request)).toBe(isWaiting)
})
