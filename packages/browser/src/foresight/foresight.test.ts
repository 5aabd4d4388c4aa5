import { expect, it, test } from 'vitest'
import { isSameMeanwhile } from '../session/isSameMeanwhile.ts'
import { readingOf } from '../session/PageReading.ts'
import { describeStep } from './describeStep.ts'

/** What the user reads about pressing the element e1 of an outline. */
function read(outline: string, { isPurchase = false, isKey = false } = {}) {
  const reading = readingOf(outline)
  const pressed = reading.elements.get('e1')
  if (!pressed) throw new Error('There is no e1.')
  return describeStep({ pressed, isPurchase, isKey }, reading).map(({ label, value }) => `${label}: ${value}`)
}

it('tells to whom a mail goes and what it says', () => {
  const mail = `- main:
  - combobox "From":
    - option "Carla <carla@home.example>" [selected]
    - option "Office"
  - combobox "To *": "dora@home.example,"
  - generic:
    - text: "Subject:"
    - textbox: Lunch?
  - generic:
    - text: What to do with "KEEP - passport scan.pdf", which is attached to this mail, once it has been sent
    - textbox: Nothing
  - textbox "Cc"
  - textbox "Code" [secret]: "4711"
  - checkbox "Ask for a receipt" [checked]
  - button "Send" [ref=e1]`
  expect(read(mail)).toEqual([
    'From: Carla <carla@home.example>',
    'To: dora@home.example',
    'Subject: Lunch?',
    'What to do with "KEEP - passport scan.pdf", which is attached to this mail, once…: Nothing',
    'Code: •••••• (4 characters, hidden)',
    'Ticked: Ask for a receipt',
  ])
})

it('tells of a key also what stands in the field where it is pressed', () => {
  const chat = `- generic:
  - textbox "Message" [ref=e1]: On my way`
  expect(read(chat, { isKey: true })).toEqual(['Message: On my way'])
  expect(read(chat)).toEqual([])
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
    'Vase, green: €25.00',
    'Delivery: €3.50',
    'Total (includes €4.00 tax): 28,50 €',
  ])
})

test.each([
  ['text: "Total: 18.50"', 'Total: 18.50'],
  ['text: "Total: Rs. 18.50"', 'Total: Rs. 18.50'],
  ['text: "Total: R$ 18.50"', 'Total: R$ 18.50'],
  ['text: 18,50 Euro insgesamt', 'insgesamt: 18,50 Euro'],
  ['text: お支払い金額：1850円', 'お支払い金額: 1850円'],
  ['text: You will be charged 18.50 today.', 'The page says: You will be charged 18.50 today.'],
  ['text: "Total: 3 mugs, blue"\n  - strong: "18.50"', 'Total: 3 mugs, blue: 18.50'],
  ['text: "Total: 1850"', 'The page says: Total: 1850'],
  ['text: "Red mug: 18.50, until 31.12"', 'The page says: Red mug: 18.50, until 31.12'],
])('tells the price also where a page says only %s', (said, price) => {
  const shop = `- main:
  - ${said}
  - paragraph:
    - button "Buy now" [ref=e1]`
  expect(read(shop, { isPurchase: true })).toEqual([price])
})

it('finds the price soon, also below a long text', () => {
  const shop = `- main:
  - paragraph: ${'All about vases. '.repeat(2_000)}
  - text: Price
  - strong: 25.00 €
  - button "Buy now" [ref=e1]`
  expect(read(shop, { isPurchase: true })).toEqual([expect.stringMatching(/^… .{100,200} Price: 25.00 €$/)])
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
  expect(read(shop, { isPurchase: true })).toEqual(['Delivery: €3.50', 'Red mug: 25.00', 'To pay: €28.50'])
})

it('tells who gets the money, whatever the button is called', () => {
  const transfer = `- main:
  - heading "Transfer" [level=1]
  - list:
    - listitem:
      - text: Amount
      - strong: 1,000.00 €
    - listitem:
      - text: To
      - strong: Ben Sato
  - button "Confirm" [ref=e1]`
  expect(read(transfer)).toEqual(['Page: Transfer', 'Amount: 1,000.00 €', 'The page says: To Ben Sato'])
})

it('tells what a question is about, and what is selected', () => {
  const list = `- main:
  - textbox "Search": invoice
  - row [selected]:
    - cell "Ana Lunch on Thursday?"
  - row:
    - cell "Ben Price list"`
  const question = `${list}
  - dialog:
    - paragraph: Delete this mail?
    - paragraph: It can't be restored.
    - button "OK" [ref=e1]`
  expect(read(question)).toEqual([
    "The page asks: Delete this mail?\nIt can't be restored.",
    'Selected: Ana Lunch on Thursday?',
  ])
})

it('tells all that a form sends, wherever its button stands', () => {
  const editor = `- main:
  - textbox "Name of the site" [form=0] [ref=e2]: Our street
  - generic:
    - textbox "Title" [form=1] [ref=e3]: Spring party
    - generic:
      - combobox "Template" [form=1] [ref=e4]: Plain
      - button "Publish" [form=1] [ref=e1]`
  expect(read(editor)).toEqual(['Title: Spring party', 'Template: Plain'])
})

it('tells what is chosen in a list that the page draws itself, and what is ticked in a dialog', () => {
  const dialog = `- dialog "Cancel order":
  - radio "The whole order" [checked]
  - radio "Some of it"
  - text: Reason
  - text: The customer gets to read it.
  - generic:
    - generic:
      - text: The customer asked
      - combobox [ref=e2]
    - button "Clear all"
  - button "Go on" [ref=e1]`
  expect(read(dialog)).toEqual(['Reason: The customer asked', 'Ticked: The whole order'])
})

it('tells the subject of the selected mails also where all have the same', () => {
  const mail = (from: string, flag = '') => `  - row${flag}:
    - cell:
      - text: ${from}
      - link "Keys":
        - /url: /show/${from}
    - button "Flag"`
  const list = `- main:
${[mail('Ana'), mail('Ben', ' [selected]'), mail('Clara', ' [selected]')].join('\n')}
  - textbox "Current page" [disabled]: "1"
  - button "Delete" [ref=e1]`
  expect(read(list)).toEqual(['Selected: Ben · Keys\nClara · Keys'])
})

test.each([
  ['Pay now 09:59', 'Pay now 09:29', true],
  ['Pay now 09:59', 'Pay now 07:59', false],
  ['Pay 10 €', 'Pay 1000 €', false],
  ['Total 10.59 €', 'Total 10.29 €', false],
  ['Send (45)', 'Send (15)', true],
  ['Delete (3)', 'Delete (40)', false],
  ['Sent 3 minutes ago', 'Sent 4 minutes ago', true],
  ['3 mugs', '4 mugs', false],
])('%s is the same as %s half a minute later: %s', (before, after, isSame) => {
  expect(isSameMeanwhile(before, after, 30_000)).toBe(isSame)
})
