import { expect, it } from 'vitest'
import { page } from '../testing/page.ts'
import type { PageReading } from './PageReading.ts'
import { PressChain } from './PressChain.ts'

it('puts off no press that only took the ticks away above a list', () => {
  const list = (box: string) =>
    page(`- main [ref=e1]:
  - button "Delete all" [ref=e2]
  - checkbox "Tea"${box} [ref=e3]
  - checkbox "Milk"${box} [ref=e4]`)
  const putOff = (after: PageReading) => {
    const chain = new PressChain()
    chain.press(list(' [checked]').elements.get('e2'), list(' [checked]'))
    chain.see(after)
    return chain.putOff().length
  }
  expect([list(' [checked]'), list('')].map(putOff)).toEqual([1, 0])
})

it('puts off no press that could do nothing without a new value', () => {
  const putOff = (name: string) => {
    const user = page(`- main [ref=e1]:\n  - button "${name}" [ref=e2]`)
    const chain = new PressChain()
    chain.press(user.elements.get('e2'), user)
    return chain.putOff().length
  }
  expect(['Reset password', 'Change password'].map(putOff)).toEqual([1, 0])
})
