import { expect, it } from 'vitest'
import { EventBus } from './EventBus.ts'

const event = { type: 'automation.changed', enabled: true, reason: '' } as const

it('reaches every listener that is subscribed when its turn comes, whatever the others do', () => {
  const bus = new EventBus()
  const heard: string[] = []
  bus.subscribe(() => {
    heard.push('first')
    removeSecond()
    bus.subscribe(late)
    throw new Error('its own fault')
  })
  const removeSecond = bus.subscribe(() => heard.push('second'))
  bus.subscribe(() => heard.push('third'))
  const late = () => heard.push('late')
  bus.emit(event)
  expect(heard).toEqual(['first', 'third', 'late'])
})

it('lets a removal count only once', () => {
  const bus = new EventBus()
  let heard = 0
  const listener = () => {
    heard += 1
  }
  const remove = bus.subscribe(listener)
  remove()
  bus.subscribe(listener)
  remove()
  bus.emit(event)
  expect(heard).toBe(1)
})
