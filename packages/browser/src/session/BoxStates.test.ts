import { expect, it } from 'vitest'
import { page } from '../testing/page.ts'
import { type PageReading, readingOf } from './PageReading.ts'
import { PressChain } from './PressChain.ts'
import { isChanged } from './SnapshotElement.ts'

it('keeps what was switched in a dialog that "Done" closed, until it is back as it was', () => {
  const outline = (name: string, ref: string) => `- main [ref=e1]:
  - button "Deploy" [ref=e2]
  - generic [ref=e3]:
    - button "${name}" [ref=${ref}]
    - checkbox "Sunday" [checked] [ref=e5]
    - button "Show more" [ref=e6]
    - button "Done" [ref=e7]
    - button "Cancel" [ref=e8]`
  const press = (chain: PressChain, ref: string, before: PageReading, after: PageReading) => {
    chain.press(before.elements.get(ref), before)
    chain.see(after)
  }
  const read = (text: string, chain: PressChain) =>
    ({ ...readingOf(text, undefined, chain.boxesOn('one')), address: '/', document: 'one' }) as const
  const rest = '- main [ref=e1]:\n  - button "Deploy" [ref=e2]'
  const edited = () => {
    const chain = new PressChain()
    const first = read(outline('Enabled', 'e4'), chain)
    chain.see(first)
    const second = read(outline('Disabled', 'e9'), chain)
    press(chain, 'e4', first, second)
    const third = read(outline('Disabled', 'e9').replace(' [checked]', ''), chain)
    press(chain, 'e5', second, third)
    return { chain, third }
  }
  const { chain, third } = edited()
  press(chain, 'e7', third, read(rest, chain))
  expect(chain.entries()).toMatchObject([{ before: 'Enabled', value: 'Disabled' }, { label: 'Sunday' }])

  const left = edited()
  press(left.chain, 'e8', left.third, read(rest, left.chain))
  expect(left.chain.entries()).toEqual([])

  const back = edited()
  const again = read(outline('Enabled', 'e10'), back.chain)
  press(back.chain, 'e9', back.third, again)
  press(back.chain, 'e7', again, read(rest, back.chain))
  expect(back.chain.entries()).toEqual([])
})

it('takes a switch for settled whose own press went out, also where its page shows that late, until it is pressed anew', () => {
  const chain = new PressChain()
  const read = (state = '') => {
    const outline = `- main [ref=e1]:\n  - switch "Heating"${state} [ref=e2]`
    const reading = { ...readingOf(outline, undefined, chain.boxesOn('one')), address: '/', document: 'one' }
    chain.see(reading)
    return { reading, box: reading.elements.get('e2') }
  }
  const first = read()
  chain.press(first.box, first.reading, { isConsequential: true })
  chain.sent()
  const seen = [read(), read(' [checked]')]
  const last = seen.at(-1) ?? first
  expect(seen.map(({ box }) => box && isChanged(box))).toEqual([false, false])
  chain.press(last.box, last.reading)
  const { box } = read()
  expect(box && isChanged(box)).toBe(true)
})

it.each([
  'tab "General" [ref=e2]',
  'tab:\n    - heading "General" [ref=e2]',
  'button "General" [expanded] [ref=e2]',
])(
  'keeps what was ticked in a dialog until that is saved itself, and not only another one above it: %s',
  head => {
    const settings = (role: string, tab: string) => `- ${role} [ref=e1]:
  - ${head}
  - ${tab}
  - button "Save" [ref=e4]`
    const defaults = `- dialog [ref=e5]:\n  - textbox "Path" [ref=e6]\n  - button "Save" [ref=e7]\n`
    const chain = new PressChain()
    const press = (outline: string, ref?: string) => {
      const reading = {
        ...readingOf(outline, undefined, chain.boxesOn('one')),
        address: '/',
        document: 'one',
      }
      chain.see(reading)
      if (ref) chain.press(reading.elements.get(ref), reading, { isConsequential: /e[47]/.test(ref) })
      return chain.entries().map(({ label }) => label)
    }
    press(settings('dialog', 'checkbox "Relays" [ref=e3]'), 'e3')
    press(settings('dialog', 'checkbox "Relays" [checked] [ref=e3]'), 'e2')
    const general = settings('dialog', 'button "Defaults" [ref=e8]')
    press(general, 'e8')
    press(defaults + settings('generic', 'button "Defaults" [ref=e8]'), 'e7')
    chain.sent()
    expect(press(general, 'e4')).toEqual(['Relays'])
    chain.sent()
    expect(press('- main [ref=e9]')).toEqual([])
  },
)

it('knows how a box stood before its press, which shows a hint that gives it another name', () => {
  const chain = new PressChain()
  const read = (box: string) => {
    const outline = `- main [ref=e1]:\n  - generic [ref=e2]:\n    - checkbox ${box}`
    return { ...readingOf(outline, undefined, chain.boxesOn('one')), address: '/', document: 'one' }
  }
  const first = read('"Watch" [checked] [ref=e3]')
  chain.see(first)
  chain.press(first.elements.get('e3'), first)
  const box = read('"Finds changes at once. Watch" [ref=e4]').elements.get('e4')
  expect(box && isChanged(box)).toBe(true)
})

it('takes a box for untouched that its page unticks once the form is saved', () => {
  const form = (flags: string) =>
    `- main [ref=e1]:\n  - checkbox "Needs shade"${flags} [ref=e2]\n  - button "Plant it" [ref=e3]`
  const chain = new PressChain()
  const read = (flags: string) => {
    const reading = { ...page(form(flags)), ...readingOf(form(flags), undefined, chain.boxesOn('one')) }
    const now = { ...reading, address: '/', document: 'one' }
    chain.see(now)
    return now
  }
  read('')
  const ticked = read(' [checked]')
  chain.press(ticked.elements.get('e3'), ticked, { isConsequential: true })
  chain.sent()
  read('')
  const box = read('').elements.get('e2')
  expect(box && isChanged(box)).toBe(false)
})
