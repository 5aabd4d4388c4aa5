import { expect, it } from 'vitest'
import { withOwner } from './withOwner.ts'

const sentBy = (body: string) => ({ method: '', url: '', kind: 'message', body })

it.each([
  ['on · Cellar', '[3,7,"set",["home.0.Heater.on",true]]', 'Heater · on · Cellar'],
  // The row tells it already, or nobody would know it by that.
  ['on · Heater', '["home.heater.on"]', 'on · Heater'],
  ['on', '["home.0.on"]', 'on'],
  ['on', '["home.kinds.on"]', 'on'],
  // Several things of that name are meant.
  ['on', '["home.Heater.on","home.Lamp.on"]', 'on'],
  ['Oven', '{"name":"Oven","of":"Kitchen"}', 'Oven'],
])('names %s, where %s is sent, as %s', (value, body, told) => {
  const isShown = (text: string) => text !== 'kinds'
  expect(withOwner({ label: 'Which one', value }, [sentBy(body)], isShown).value).toBe(told)
})
