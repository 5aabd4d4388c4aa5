import { expect, it } from 'vitest'
import { page } from '../testing/page.ts'
import { PressChain } from './PressChain.ts'

it('takes rows for selected as long as their boxes show it, and tells what was changed in them', () => {
  const list = (flag: string, name = 'Bill') =>
    page(`- main [ref=e1]:
${[2, 3, 4].map(n => `  - generic:\n    - button${n === 4 ? ' [tick-box]' : flag} [ref=e${n}]\n    - text: ${name} ${n}`).join('\n')}
  - button "Duplicate" [ref=e5]`)
  const leftAfter = (flag: string) => {
    const chain = new PressChain()
    const before = list(' [tick-box]')
    chain.see(before)
    for (const box of ['e2', 'e3']) chain.press(before.elements.get(box), before)
    const marked = list('')
    chain.press(marked.elements.get('e5'), marked)
    chain.sent()
    chain.see(list(flag, 'Paid bill'))
    return chain.marked().map(({ told }) => told)
  }
  expect(leftAfter('')).toEqual(['Paid bill 2', 'Paid bill 3'])
  expect(leftAfter(' [tick-box]')).toEqual([])
})
