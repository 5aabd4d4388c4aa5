import { expect, it } from 'vitest'
import { page } from '../testing/page.ts'
import type { PageReading } from './PageReading.ts'
import { PressChain } from './PressChain.ts'

it('knows which rows were taken out of a form, also where the page writes the others into their places', () => {
  const bill = (...lines: readonly string[]) =>
    page(
      `- table [ref=e1]:\n${lines
        .map((line, index) => {
          const ref = 10 * (index + 1)
          return `  - row [ref=e${ref}]:
    - textbox [ref=e${ref + 1}]: ${line}
    - button "x" [ref=e${ref + 2}]`
        })
        .join('\n')}\n  - button "Add" [ref=e2]`,
    )
  const chain = new PressChain()
  const press = (ref: string, before: PageReading, after: PageReading) => {
    chain.press(before.elements.get(ref), before)
    chain.see(after)
  }
  press('e2', bill('Tea'), bill('Tea', 'Bread', 'Milk'))
  expect(chain.taken()).toEqual([])
  press('e12', bill('Tea', 'Bread', 'Milk'), bill('Bread', 'Milk'))
  press('e22', bill('Bread', 'Milk'), bill('Bread'))
  expect(chain.taken().map(({ told }) => told)).toEqual(['Tea', 'Milk'])
  chain.sent(({ value }) => value === 'Tea')
  expect(chain.taken().map(({ told }) => told)).toEqual(['Milk'])
})

it('knows which line was taken out of a dialog, until that opens again, and takes none for it that moved', () => {
  const chain = new PressChain()
  const row = (name: string, ref: number, button = 'Unignore') =>
    `\n    - row:\n      - cell "${name}"\n      - cell "Tess"\n      - button "${button}" [ref=e${ref}]`
  const press = (ref: string, before: string, after: string) => {
    const reading = page(`- dialog [ref=e1]:\n  - table:${before}`)
    chain.see(reading)
    chain.press(reading.elements.get(ref), reading)
    chain.see(page(`- dialog [ref=e1]:\n  - table:${after}`))
    return chain.taken().map(({ told }) => told)
  }
  expect(press('e2', row('Fees', 2) + row('Keys', 3), row('Keys', 3) + row('Fees', 4, 'Ignore'))).toEqual([])
  expect(press('e2', row('Fees', 2) + row('Keys', 3), row('Keys', 3))).toEqual(['Fees · Tess'])
  chain.see(page('- main [ref=e9]'))
  chain.see(page('- dialog [ref=e1]:\n  - text: None'))
  expect(chain.taken()).toEqual([])
})

it('takes no tag for taken out that only lost its button when the mouse left it', () => {
  const form = (button: string) =>
    page(`- main [ref=e1]:
  - textbox "Title" [ref=e2]: Ann Lee
  - generic [ref=e3]:
    - generic [ref=e4]:
      - text: Singer
      - generic [ref=e6]: "4711"${button}`)
  const before = form('\n    - button [ref=e5]')
  const chain = new PressChain()
  chain.press(before.elements.get('e5'), before)
  chain.see(form(''))
  expect(chain.taken()).toEqual([])
})

it('knows which tag was taken out of a form, also where that was the last', () => {
  const form = (tag: string) => page(`- main [ref=e1]:\n  - textbox "Title" [ref=e2]: Ann Lee${tag}`)
  const [before, after] = [
    form('\n  - generic [ref=e3]:\n    - text: Singer\n    - button [ref=e4]'),
    form(''),
  ]
  const chain = new PressChain()
  chain.press(before.elements.get('e4'), before)
  chain.see(after)
  expect(chain.taken()).toMatchObject([{ told: 'Singer', list: 'e2' }])
})
