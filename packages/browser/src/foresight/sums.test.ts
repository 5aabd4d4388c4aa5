import { expect, it, test } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { read } from '../testing/read.ts'
import { describeStep } from './describeStep.ts'

it('shows a sum that stood there already where it is to be paid', () => {
  const page = `- dialog:
  - textbox "Transfer this amount": "1,588.60"
  - combobox "To":
    - option "Water" [selected]
  - button "Transfer" [ref=e1]`
  const reading = readingOf(page)
  const asked = { pressed: reading.elements.get('e1'), isPurchase: true, isKey: false }
  expect(describeStep(asked, reading)).toContainEqual({ label: 'Transfer this amount', value: '1,588.60' })
})

it('tells what an order costs, and not what else there is to choose', () => {
  const shop = `- main:
  - group:
    - generic [cursor=pointer]:
      - radio "Express"
      - text: €12.00
    - button "Order and pay" [ref=e1]
  - list:
    - listitem:
      - img "Vase"
      - link "Vase, green"
      - generic: €25.00
    - paragraph: "Delivery: €3.50"
    - listitem:
      - text: Total
      - generic: (includes €4.00 tax)
      - strong: 28,50 €`
  expect(read(shop, { isPurchase: true })).toEqual([
    'The page says: Vase, green · €25.00\nDelivery: €3.50\nTotal · (includes €4.00 tax) · 28,50 €',
  ])
})

test.each([
  ['text: "Total: Rs. 18.50"', 'Total: Rs. 18.50'],
  ['text: お支払い金額：1850円', 'お支払い金額：1850円'],
  ['text: You will be charged 18.50 today.', 'You will be charged 18.50 today.'],
  ['text: "Total: 3 mugs, blue"\n  - strong: "18.50"', 'Total: 3 mugs, blue · 18.50'],
])('tells the price as the page says it: %s', (said, price) => {
  const shop = `- main:
  - ${said}
  - paragraph:
    - button "Buy now" [ref=e1]`
  expect(read(shop, { isPurchase: true })).toEqual([`The page says: ${price}`])
})

it('leaves out the middle of a long text, and no price', () => {
  const shop = `- main:
  - paragraph: ${'All about vases. '.repeat(2_000)}
${'  - paragraph: They are blue.\n'.repeat(200)}
  - text: Price
  - strong: 25.00 €
  - button "Buy now" [ref=e1]`
  const [said = '', ...more] = read(shop, { isPurchase: true })
  expect(more).toEqual([])
  expect(said).toMatch(
    /^The page says: All about vases\..* … .*vases\.\nThey are blue\.\n(?:They are blue\.\n)*…\n(?:They are blue\.\n)*Price · 25\.00 €$/,
  )
  expect(said.length).toBeLessThan(2_000)
})

it('tells a total that stands away from the button', () => {
  const shop = `- main:
  - form:
    - text: "Delivery: €3.50"
    - paragraph: "Red mug: 25.00"
    - button "Buy now" [ref=e1]
  - complementary:
    - text: "To pay:"
    - generic: €28.50
    - generic [aria-hidden]: € 28 50`
  expect(read(shop, { isPurchase: true })).toEqual([
    'The page’s total: To pay: €28.50',
    'The page says: Delivery: €3.50\nRed mug: 25.00',
  ])
})

it('tells the price of what is cancelled in a dialog, whatever else is chosen there', () => {
  const dialog = `- dialog "Cancel the order":
  - table:
    - row:
      - cell "Baking tin"
      - cell "3"
      - cell "53,90 €"
  - radio "The whole order" [checked]
  - radio "Some of it"
  - text: The buyer gets a letter
  - combobox "Reason": Asked by the buyer
  - button "Cancel these" [ref=e1]`
  expect(read(dialog)).toContain('The page says: Baking tin · 3 · 53,90 €')
})

it('tells the minus that a button before a sum shows, and none that only counts down', () => {
  const form = (before: string, behind = '') => `- main:
  - generic:
    - button "${before}"
    - textbox "Amount": "215.50"${behind && `\n    - button "${behind}"`}
  - button "Create" [ref=e1]`
  expect(read(form('Minus'))).toContain('Amount: −215.50')
  expect(read(form('Make positive'))).toContain('Amount: −215.50')
  expect(read(form('−', '+'))).toContain('Amount: 215.50')
  expect(read(form('Calculate'))).toContain('Amount: 215.50')
})

it('tells a sum that takes the place of another with the sign of both', () => {
  const form = (sum: string) => `- main:
  - generic:
    - button "Make positive"
    - textbox "Amount" [ref=e2]: "${sum}"
  - button "Save" [ref=e1]`
  const unsent = [readingOf(form('34.90'))]
  expect(read(form('39.90'), { unsent })).toContain('Amount: −39.90 (instead of −34.90)')
})

it('tells a month by its name, where its sums stand in one column and what they are in another', () => {
  const months = ['January', 'February'].map(
    (month, index) => `  - generic:
    - generic:
      - text: ${month}
      - button "Menu"${index === 0 ? ' [ref=e1]' : ''}
    - generic:
      - generic:
        - generic: "1,047.85"
        - generic: "-0.00"
        - generic: "-686.90"
      - generic:
        - generic: Available funds
        - generic: Overspent
        - generic: Budgeted
    - generic:
      - text: "To Budget:"
      - button "360.95"`,
  )
  expect(read(`- main:\n${months.join('\n')}`, { opensMenu: true })).toEqual(['Which one: January'])
})

const ORDER = `- main:
  - heading "Order 35" [level=1]
${'  - paragraph: Paid orders are sent on Monday.\n'.repeat(8)}  - table:
    - row:
      - cell "Subtotal"
      - cell:
        - text: 135,80 €
        - generic "Net": 113,17 €
    - row:
      - cell "Total"
      - cell:
        - text: 141,70 €
        - generic "Net": 119,07 €
  - button "Take the payment" [ref=e1]`

it('tells one total, and what the other number beside it is', () => {
  expect(read(ORDER, { isPurchase: true })).toContain('The page’s total: Total · 141,70 € · Net: 119,07 €')
})
