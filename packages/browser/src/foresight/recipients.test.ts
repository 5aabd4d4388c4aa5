import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { read } from '../testing/read.ts'
import { describeStep } from './describeStep.ts'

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
  - generic:
${['Bold', 'Italic', 'Underline', 'Inline code', 'Image', 'Help'].map(tool => `    - button "${tool}"`).join('\n')}
  - textbox "Code" [secret]: "4711"
  - checkbox "Ask for a receipt" [checked]
  - textbox:
    - text: See you at noon
    - iframe:
      - textbox: See you at noon
  - button "Send" [ref=e1]`
  expect(read(mail)).toEqual([
    'From: Carla <carla@home.example>',
    'To: dora@home.example',
    'Subject: Lunch?',
    'What to do with "KEEP - passport scan.pdf", which is attached to this mail, once…: Nothing',
    'Code: •••••• (4 characters, hidden)',
    'Text: See you at noon',
    'Still ticked: Ask for a receipt',
  ])
})

it('takes nobody for a recipient whom an open list only suggests', () => {
  const mail = `- main:
  - generic:
    - combobox "To": ben@example.org,
    - list:
      - listitem: ben@example.org
      - combobox [expanded]:
        - listbox:
          - list:
            - option "Benita <benita@example.org>" [selected]
  - combobox "From" [expanded]:
    - text: Anna
    - listbox:
      - option "Office" [selected]
  - textbox "Subject": Saturday
  - button "Send" [ref=e1]`
  expect(read(mail)).toEqual(['To: ben@example.org', 'From: Anna', 'Subject: Saturday'])
})

it('tells at once to whom an answer goes, though its form came filled in', () => {
  const answer = `- main:
  - combobox "From": Anna <anna@example.org>
  - combobox "To": Ben Okafor <ben@example.org>
  - textbox "Subject": "Re: Keys"
  - textbox [ref=e2]: Yes, I bring them on Friday.
  - button "Send" [ref=e1]`
  const page = readingOf(answer)
  const entries = [{ label: '', value: 'Yes, I bring them on Friday.', ref: 'e2' }]
  const asked = { pressed: page.elements.get('e1'), isPurchase: false, isKey: false, entries }
  const told = describeStep(asked, page).filter(({ folds }) => !folds)
  expect(told.map(({ value }) => value)).toContain('Ben Okafor <ben@example.org>')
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
  expect(read(transfer)).toEqual(['Page: Transfer', 'The page says: Amount · 1,000.00 €\nTo · Ben Sato'])
})

it('tells who gets a mail or a right, however a page shows them', () => {
  const share = `- dialog "Share “Family”":
  - generic:
    - text: People
    - generic:
      - generic:
        - generic: Dora Diaz
        - button "×"
      - button "Everyone"
    - textbox "Add people"
  - generic [cursor=pointer]: May change everything
  - button "Cancel"
  - button "Share" [ref=e1]`
  expect(read(share)).toEqual([
    'Page: Share “Family”',
    'The page says: People\nDora Diaz · Everyone\nMay change everything',
  ])
})

it('tells the recipients that stand in a list of their own', () => {
  const mail = `- dialog:
  - text: To
  - listbox "Chips":
    - generic:
      - option "ben@example.org":
        - text: ben@example.org
      - button "Remove ben@example.org"
    - option "Everyone"
    - textbox "Add a recipient"
  - textbox "Subject": Keys
  - button "Send" [ref=e1]`
  expect(read(mail)).toEqual(['To: ben@example.org, Everyone', 'Subject: Keys'])
})

it('tells to whom a mail goes that has its recipients beside an empty field', () => {
  const mail = (recipient: string) => `- generic:
  - button "Send" [ref=e1]
  - table:
    - row:
      - cell:
        - button "To:"
      - cell:
        - list:
          - ${recipient}
          - textbox
    - row:
      - cell "Subject:"
      - cell:
        - textbox: Lunch?`
  for (const recipient of [
    'listitem "ben@home.example"',
    'listitem: ben@home.example',
    'text: ben@home.example',
  ]) {
    expect(read(mail(recipient)).join('\n')).toContain('ben@home.example')
  }
})
