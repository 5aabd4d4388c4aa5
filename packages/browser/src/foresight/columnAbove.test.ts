import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { PressChain } from '../session/PressChain.ts'
import { NO_FACTS } from '../session/pageFacts.ts'
import { read } from '../testing/read.ts'
import { describeStep } from './describeStep.ts'
import type { AskedStep } from './Scene.ts'

it('calls a field that its page lays over a cell by the column of that cell', () => {
  const page = `- main [ref=e2]:
  - table [ref=e3]:
    - row [ref=e4]:
      - columnheader "guest" [ref=e5]
      - columnheader "sum" [ref=e6]
    - row [ref=e7]:
      - cell "Clara Lind" [ref=e8]
      - cell "24.00" [ref=e9]`
  const before = readingOf(page)
  const chain = new PressChain()
  chain.press(before.elements.get('e9'), before)
  const tell = (sum: string, entries: AskedStep['entries'] = []) => {
    const reading = readingOf(`${page}\n  - generic [ref=e10]:\n    - textbox [active] [ref=e1]: "${sum}"`)
    const pressed = reading.elements.get('e1')
    const opening = pressed && chain.openingOf(pressed, reading)
    return describeStep({ pressed, isPurchase: false, isKey: entries.length > 0, opening, entries }, reading)
  }
  expect(tell('24.00')).toContainEqual({ label: 'Place', value: 'sum' })
  const changed = tell('30.00', [{ label: 'sum', value: '30.00', ref: 'e1', before: '24.00' }])
  expect(changed).toContainEqual({ label: 'sum', value: '30.00 (instead of 24.00)' })
  expect(changed.map(({ label }) => label)).not.toContain('Place')
})

it.each([
  // Of a single one that shows, the others may be there, too, outside of what shows.
  ['alone', ['February'], 100, 0],
  ['beside another', ['January', 'February'], 100, 1],
  ['below months that can be moved', ['February', 'March'], -100, 0],
])(
  'names the month and the column of a cell in a table that only looks like one: %s',
  (_, months, start, last) => {
    const at = (x: number, y: number, width = 50, height = 20) => `[box=${x},${y},${width},${height}]`
    const sums = (row: number, column: number) => {
      const x = 100 + column * 200
      const y = 100 + row * 30
      const isOpen = row === 2 && column === last
      return `      - generic ${at(x, y, 190)}:
        - ${isOpen ? 'textbox [ref=e1]' : 'gridcell'} ${at(x, y)}: "75.00"
        - button "-4.${row}${column}" ${at(x + 60, y)}
        - button "9.${row}${column}" ${at(x + 120, y)}`
    }
    const totals = (column: number) => {
      const cells = [0, 60, 120].map(x => `        - gridcell "300.00" ${at(100 + column * 200 + x, 220)}`)
      return [`      - generic ${at(100 + column * 200, 220, 190)}:`, ...cells].join('\n')
    }
    const heads = (column: number) =>
      ['Budgeted', 'Spent', 'Balance'].map((head, index) => {
        const x = 100 + column * 200 + index * 60
        return `      - generic ${at(x, 70)}:\n        - generic ${at(x, 70)}: ${head}\n        - generic ${at(x, 80)}: "3.00"`
      })
    const monthAt = (month: string, x: number) => `    - generic ${at(x, 0, 170, 60)}:
      - text: ${month}
      - button "View notes"
      - button "Menu" [ref=e${1000 + x}]`
    const budget = `- main:
  - generic ${at(start, 0, 400, 60)}:
${monthAt('December', -100)}
${months.map((month, column) => monthAt(month, 100 + column * 200)).join('\n')}
  - generic ${at(0, 70, 500)}:
    - generic ${at(0, 70)}: Category
    - generic ${at(100, 70, 400)}:
${months.flatMap((_, column) => heads(column)).join('\n')}
  - generic ${at(0, 100, 500, 150)}:
${['Food', 'Rent', 'Gift', 'Water']
  .map(
    (name, row) =>
      `    - generic ${at(0, 100 + row * 30, 500)}:\n      - text: ${name}\n${months.map((_, column) => sums(row, column)).join('\n')}`,
  )
  .join('\n')}
    - generic ${at(0, 220, 500)}:
      - text: All
${months.map((_, column) => totals(column)).join('\n')}`
    const withoutCents = budget.replace(/\.\d\d/g, '')
    for (const [text, sum] of [
      [budget, '75.00'],
      [withoutCents, '75'],
    ] as const) {
      const written = [`Instead of: ${sum}`, 'Which one: Gift', 'Place: February · Budgeted']
      expect(read(text)).toEqual(written)
      // A sum that was pressed to write there is no part of what its row is called.
      const cells = readingOf(text.replace('textbox [ref=e1]', 'gridcell [ref=e4]'))
      const chain = new PressChain()
      chain.press(cells.elements.get('e4'), cells)
      const lastPressed: PressChain['lastPressed'] = isMeant => chain.lastPressed(isMeant)
      const reading = readingOf(text)
      const pressed = reading.elements.get('e1')
      const told = describeStep({ pressed, isPurchase: false, isKey: false, lastPressed }, reading)
      expect(told.map(({ label, value }) => `${label}: ${value}`)).toEqual(written)
    }

    const sum = `"9.2${last}"`
    const closed = budget.replace('textbox [ref=e1]', 'gridcell').replace(sum, `${sum} [ref=e2]`)
    const before = readingOf(closed)
    const tellsOf = (opener: string, command: string) => {
      const chain = new PressChain()
      chain.press(before.elements.get(opener), before)
      // It hides what the page below is made of.
      const below = closed.replaceAll('gridcell', 'generic')
      const menu = readingOf(`${below}\n- generic [ref=e3]:\n  - button "${command}" [ref=e1]`)
      const pressed = menu.elements.get('e1')
      const opening = pressed && chain.openingOf(pressed, menu)
      return describeStep({ pressed, isPurchase: false, isKey: false, opening }, menu)
    }
    const told = tellsOf('e2', 'Cover overspending')
    expect(told).toContainEqual({ label: 'Place', value: `February · Balance · 9.2${last}` })
    // What it takes the place of stands below the month whose menu it is in.
    expect(tellsOf(`e${1100 + last * 200}`, 'Set budgets to zero')).toEqual([
      { label: 'Which one', value: 'February' },
      { label: 'Budgeted so far', value: 'Food 75.00 · Rent 75.00 · Gift 75.00 · Water 75.00' },
    ])
  },
)

it('calls a field by its column, and not by the title of the page that happens to be as wide as two', () => {
  const at = (x: number, y: number, width: number) => `[box=${x},${y},${width},20]`
  const heads = ['Date', 'Payee', 'Notes', 'Sum'].map(
    (head, index) => `    - generic ${at(index * 100, 150, 100)}: ${head}`,
  )
  const page = (y: number) => `- main:
  - generic ${at(0, y, 200)}: Household
  - generic ${at(0, 150, 400)}:
${heads.join('\n')}
  - generic ${at(0, 180, 400)}:
    - textbox [ref=e1] ${at(0, 180, 100)}: 2 May
    - generic ${at(100, 180, 100)}: Florist`
  expect(read(page(30))).toContain('Place: Date')
  expect(read(page(125))).toContain('Place: Household · Date')
})

it('calls a field below a table by none of its columns, and a long text not by the field before it', () => {
  const at = (x: number, y: number, width: number, height = 30) => `[box=${x},${y},${width},${height}]`
  const heads = ['Author', 'Subject', 'Date', 'Size'].map(
    (head, index) => `    - generic ${at(index * 100, 0, 100)}: ${head}`,
  )
  const page = `- main ${at(0, 0, 400, 400)}:
  - generic ${at(0, 0, 400)}:
${heads.join('\n')}
  - heading "Several at once" ${at(0, 60, 400)}
  - generic ${at(0, 100, 400)}:
    - button "Reject" [ref=e1] ${at(0, 100, 90)}
    - combobox ${at(10, 100, 80)}: No notice
  - generic:
    - textbox "Subject" ${at(0, 200, 200, 20)}: Concert
    - textbox ${at(0, 230, 200, 90)}: Doors open at six`
  const told = read(page)
  expect(told.join()).not.toContain('Author')
  expect(told).not.toContain('Subject: Doors open at six')
})

it('names the account and the columns of a new payment where only links and places tell them', () => {
  const heads = ['Date', 'Payee', 'Notes', 'Payment', 'Deposit'].map(
    (head, index) => `      - button "${head}" [box=${240 + 200 * index},153,60,26]`,
  )
  const reading = readingOf(
    `- generic:
  - link "Savings 1,613.72":
    - /url: /accounts/7
    - generic:
      - generic: Savings
      - generic: 1,613.72
  - generic [box=240,150,1000,102]:
    - generic [box=240,150,1000,32]:
${heads.join('\n')}
    - generic [box=240,182,1000,70]:
      - generic [box=240,182,1000,32]:
        - generic [box=240,182,200,32]: 01/01/2027
        - generic [box=440,182,200,32]: Kroger
        - generic [box=640,182,200,32]: Categorize
        - textbox [ref=e2] [box=840,182,200,32]: "23.40"
      - generic [box=240,219,1000,26]:
        - button "Add" [ref=e1]`,
    { ...NO_FACTS, address: 'https://money.example/accounts/7' },
  )
  const told = describeStep({ pressed: reading.elements.get('e1'), isPurchase: false, isKey: false }, reading)
  expect(told.slice(0, 2).map(({ label, value }) => `${label}: ${value}`)).toEqual([
    'Page: Savings',
    'Payment: 23.40',
  ])
})

it('tells a cell by its row and by the head that stands above it, also where another head has several cells', () => {
  const cell = (text: string, x: number) => `    - cell "${text}" [box=${x},40,50,20]`
  const table = `- table:
  - row:
    - columnheader [box=0,0,100,20]
    - columnheader "id" [box=100,0,50,20]
    - columnheader "title" [box=150,0,50,20]
    - columnheader "stock" [box=200,0,50,20]
  - row:
${cell('Edit', 0)
  .replace(/cell "Edit"/, 'cell')
  .concat(':\n      - button "Edit"')}
${cell('', 50).replace(' ""', '').concat(':\n      - button "Copy"')}
${cell('7', 100)}
${cell('Oak chair', 150)}
    - cell [box=200,40,50,20]:
      - textbox [ref=e2]: "5"
- button "Save" [ref=e1]`
  const entries = [{ label: '', value: '5', ref: 'e2', before: '4' }]
  expect(read(table, { entries })[0]).toBe('7 · Oak chair: stock: 5 (instead of 4)')
})
