import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { PressChain } from '../session/PressChain.ts'
import { read } from '../testing/read.ts'
import { describeStep } from './describeStep.ts'

it('names what a dialog asks about, also with a list to choose from, and by the heading that it shows', () => {
  const close = `- dialog "Modal dialog":
  - heading "Close Account"
  - paragraph: Are you sure you want to close Savings?
  - text: "Transfer its balance to:"
  - combobox:
    - textbox "Account": Ally
  - button "Yes" [ref=e1]
  - button "No"`
  expect(read(close)).toEqual([
    'Transfer its balance to: Ally',
    'The page asks: Close Account\nAre you sure you want to close Savings?',
  ])
})

it('tells once what was entered before a deletion and the question that its page asks', () => {
  const page = (more = '') => `- main:
  - textbox "ID" [ref=e2]: garden
  - list:
    - listitem [ref=e3]:
      - text: Back door
      - button "Delete" [ref=e4]
    - listitem [ref=e5]:
      - text: Garage
      - button "Delete" [ref=e6]
${more}`
  const chain = new PressChain()
  chain.enter([{ label: 'ID', value: 'garden', ref: 'e2' }])
  const before = readingOf(page())
  chain.press(before.elements.get('e4'), before, { isConsequential: true })
  const reading = readingOf(
    page(`- dialog "Are you sure?" [ref=e7]:
  - button "Delete with 3 more" [ref=e1]`),
  )
  const pressed = reading.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, reading)
  const asked = { pressed, isPurchase: false, isKey: false, opening, entries: chain.entries() }
  const labels = describeStep(asked, reading).map(({ label }) => label)
  expect(labels.filter(label => label === 'Entered before')).toHaveLength(1)
  expect(labels[0]).toBe('Which one')
})

it('takes no question that is answered below a button for one about it', () => {
  const before = readingOf(`- main [ref=e2]:
  - button "Net worth" [ref=e3]`)
  const reading = readingOf(`- main [ref=e2]:
  - generic [ref=e4]:
    - text: Balance 17,470
    - button "Save report" [ref=e1]
    - strong: How is it worked out?
    - paragraph: It holds the balance of all accounts.`)
  const chain = new PressChain()
  chain.press(before.elements.get('e3'), before)
  const pressed = reading.elements.get('e1')
  const found = pressed && chain.openingOf(pressed, reading)
  const opening = found && { ...found, isWholePage: false }
  const told = describeStep({ pressed, isPurchase: false, isKey: false, opening }, reading)
  expect(told.map(({ label }) => label)).not.toContain('The page asks')
})

it('leaves out how to fill in fields where each noun begins with a capital letter, and keeps a name', () => {
  const reading = readingOf(`- main:
  - generic:
    - textbox "Name" [form=0] [ref=e2]: Musik
    - paragraph: Dieser Name wird dann auf der Website angezeigt.
  - generic:
    - textbox "Titelform" [form=0]
    - paragraph: Sie besteht normalerweise nur aus Kleinbuchstaben, Zahlen und Bindestrichen.
  - generic:
    - textbox "Beschreibung" [form=0]
    - paragraph: Diese Kategorie hat zuletzt Clara Lind geändert.
  - button "Erstellen" [form=0] [ref=e1]`)
  const entries = [{ label: 'Name', value: 'Musik', ref: 'e2' }]
  const told = describeStep(
    { pressed: reading.elements.get('e1'), isPurchase: false, isKey: false, entries },
    reading,
  )
  expect(told.map(({ label, value }) => `${label}: ${value}`)).toEqual([
    'Name: Musik',
    'The page says: Diese Kategorie hat zuletzt Clara Lind geändert.',
  ])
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
    'Selected: Ana Lunch on Thursday?',
    "The page asks: Delete this mail?\nIt can't be restored.",
  ])
  const menu = `${list}
  - button "More":
    - menu:
      - menuitem:
        - button "Move to…  Inbox  Bills":
          - generic: Move to…
          - list:
            - listitem:
              - link "Inbox"
            - listitem:
              - link "Bills" [ref=e1]`
  expect(read(menu)).toEqual(['Menu: Move to…', 'Selected: Ana Lunch on Thursday?'])
  const comments = `- main:
  - combobox "With all selected" [form=0] [ref=e2]: Move to bin
  - button "Apply" [form=0] [ref=e1]
  - table:
    - row:
      - checkbox [form=0] [checked]
      - cell "Cheap watches"
      - button "Approve this comment": Approve
    - row:
      - checkbox [form=0]
      - cell "Nice garden"
      - button "Approve this comment": Approve
  - button "Edit status": Details`
  const entries = [{ label: 'With all selected', value: 'Move to bin', ref: 'e2' }]
  const told = ['With all selected: Move to bin', 'Selected: Cheap watches']
  expect(read(comments, { entries })).toEqual(told)
  // What nobody chose has less to do with it.
  expect(read(comments)).toEqual(told.toReversed())
})

it.each([
  ['Are you sure?', 'Yes', ['Pressed: Refund', 'In the row of: Ann · 42 €']],
  ['Refund this order?', 'Yes', ['In the row of: Ann · 42 €']],
])('says for what a dialog asks "%s"', (question, yes, expected) => {
  const row = (name: string, ref: number) =>
    `  - row:\n    - cell "${name}"\n    - button "Refund" [ref=e${ref}]`
  const list = `- table:\n${row('Ann · 42 €', 1)}\n${row('Ben · 7 €', 2)}`
  const before = readingOf(list)
  const after = readingOf(`${list}\n- dialog:\n  - paragraph: ${question}\n  - button "${yes}" [ref=e3]`)
  const chain = new PressChain()
  chain.press(before.elements.get('e1'), before, { isPlainClick: true })
  const pressed = after.elements.get('e3')
  const opening = pressed && chain.openingOf(pressed, after)
  const details = describeStep({ pressed, isPurchase: false, isKey: false, opening }, after)
  expect(details.map(({ label, value }) => `${label}: ${value}`)).toEqual([
    ...expected,
    `The page asks: ${question}`,
  ])
})

it('tells in whole sentences what a dialog says, and names its field so, too', () => {
  const closing = `- dialog "Close account":
  - heading "Close account" [level=1]
  - generic:
    - text: Are you sure you want to close
    - strong: Owen
    - text: "?"
  - generic:
    - generic:
      - text: This account has a balance of
      - strong: "380.30"
      - text: ". To close this account, select a different account to transfer this balance to:"
    - textbox "Select account...": Nora
  - generic:
    - text: You can also
    - button "force close"
    - text: the account which will delete it permanently.
  - button "Cancel"
  - button "Close account" [ref=e1]`
  const told = read(closing)
  expect(told[0]).toBe(
    'This account has a balance of 380.30 . To close this account, select a different account to transfer this balance to: Nora',
  )
  expect(told.join()).toContain('You can also force close the account which will delete it permanently.')
})

it('begins with the question of a dialog that names the thing, and with all of one that does not', () => {
  const dialog = (question: string) => `- dialog:
  - paragraph: It may come back with the next import.
  - paragraph: ${question}
  - button "Confirm" [ref=e1]`
  expect(read(dialog('Delete the payment Rent (780 €)?'))).toEqual([
    'The page asks: Delete the payment Rent (780 €)?',
    'The page says: It may come back with the next import.',
  ])
  expect(read(dialog('Delete it?'))).toEqual([
    'The page asks: It may come back with the next import.\nDelete it?',
  ])
})

it('tells what a page asks above a long list of links', () => {
  const items = Array.from({ length: 30 }, (_, index) => `    - listitem:\n      - link "Cream ${index}"`)
  const page = `- main:
  - heading "Delete multiple objects" [level=1]
  - paragraph: Are you sure you want to delete the selected medicines? All of these will be deleted:
  - heading "Objects" [level=2]
  - list:
${items.join('\n')}
  - button "Yes, I’m sure" [ref=e1]`
  expect(read(page).join()).toContain('Are you sure you want to delete the selected medicines?')
})

it('tells in full what “Yes” answers beside a box, also where the question names no deed', () => {
  const page = `- main:
  - group "Do you really want to execute this?":
    - code: DELETE FROM members WHERE id = 4
  - group:
    - checkbox "Check foreign keys"
    - button "Yes" [ref=e1]
    - button "No"`
  expect(read(page)).toEqual([
    'The page asks: Do you really want to execute this?\nDELETE FROM members WHERE id = 4',
  ])
})

it('begins with what a whole page asks about a deed, and not with what a mail asks', () => {
  const page = (question: string) => `- main:
  - heading "Clara Reed" [level=1]
  - paragraph: ${question}
  - heading "Objects" [level=2]
  - text: Payment of 40.00
  - button "Yes" [ref=e1]`
  const question = 'Do you want to delete the member Clara Reed?'
  expect(read(page(question))[0]).toMatch(/^The page asks: .*\nDo you want to delete/)
  expect(read(page('Will you come to the lake on Sunday?')).join()).not.toContain('The page asks')
})

it('tells what a question announces, with the names of the many at a glance', () => {
  const pets = Array.from({ length: 9 }, (_, index) => `          - listitem: "Pet: Luna ${index}"`)
  const page = `- main:
  - heading "Delete" [level=1]
  - paragraph: Are you sure you want to delete the owner "Tom Reed"? All of these will be deleted, too:
  - heading "Summary" [level=2]
  - list:
    - listitem: "Pets: 9"
  - heading "Objects" [level=2]
  - list:
    - listitem:
      - text: "Owner: Tom Reed"
      - list:
${pets.join('\n')}
  - button "Yes, I’m sure" [ref=e1]
  - link "No, take me back":
    - /url: /owners/2`
  const [asked, ...more] = read(page)
  expect(asked).toMatch(/^The page asks: Are .*, too:\nPets: 9\nOwner: Tom Reed · Pet: Luna 0 · .* …$/)
  expect(more).toEqual([expect.stringMatching(/^The page says: Summary\nObjects\nOwner: .*Luna 8$/)])
})

it('tells what “Confirm” means below a warning that asks nothing', () => {
  const warning = `- dialog "Locked":
  - text: Deleting locked payments may change your balance.
  - button "Cancel"
  - button "Confirm" [ref=e1]`
  expect(read(warning)).toContain('The page says: Deleting locked payments may change your balance.')
  const folded = describeStep(
    { pressed: readingOf(warning).elements.get('e1'), isPurchase: false, isKey: false },
    readingOf(warning),
  ).filter(({ folds }) => folds)
  expect(folded).toEqual([])
})

it('tells what “Yes” answers, and not only the boxes beside it', () => {
  const page = `- generic:
  - text: Are you sure you want to delete the booking of Rose Lindt?
  - table:
    - row:
      - button "Yes" [ref=e1]
      - cell:
        - checkbox "for good"
  - button "No"`
  expect(read(page)).toEqual(['The page asks: Are you sure you want to delete the booking of Rose Lindt?'])
})

it('says below which heading a button stands that is called like another one', () => {
  const page = (folders: string, devices: string) => `- main:
  - region "Folders":
    - heading "Folders" [level=3]
    - button "Bills"
    - button "Pause all" [ref=${folders}]
  - region "Devices":
    - heading "This device" [level=3]
    - text: Version 4
    - heading "Other devices" [level=3]
    - button "Phone"
    - button "Pause all" [ref=${devices}]`
  const lines = [page('e1', 'e2'), page('e2', 'e1')].map(each => read(each)[0])
  expect(lines).toEqual(['Section: Folders', 'Section: Other devices'])
})

it.each([
  ['asks', 'Tom wants to share "School". Add new folder?'],
  ['says', 'The sun shone all day. Can you come, too?'],
])('takes for a question of the page only what one of its buttons answers: it %s “%s”', (verb, text) => {
  const notice = `- main:
  - heading "News" [level=1]
  - paragraph: ${text}
  - button "Add folder"
  - button "Ignore" [ref=e1]`
  expect(read(notice).at(-1)).toContain(`The page ${verb}: `)
})

it('tells what a dialog says above the button that its title names', () => {
  const page = `- dialog:
  - heading "Confirm merge" [level=1]
  - generic:
    - text: Nordnet
    - text: City Power
  - text: The first is deleted.
  - button "Cancel"
  - button "Merge" [ref=e1]`
  const reading = readingOf(page)
  const told = describeStep({ pressed: reading.elements.get('e1'), isPurchase: false, isKey: false }, reading)
  // It isn't folded.
  expect(told).toContainEqual({
    label: 'The page says',
    value: 'Nordnet\nCity Power\nThe first is deleted.',
  })
})

it('tells with a new row also what stands in its other cells, which an earlier question was about', () => {
  const reading = readingOf(`- main:
  - generic:
    - generic:
      - gridcell "Corner Bakery" [pressed-alone]
      - gridcell "Gift" [pressed-alone]
      - textbox "Deposit" [active]: "50.00"
    - generic:
      - button "Cancel"
      - button "Add" [ref=e1]`)
  const entries = [{ label: 'Category', value: 'Gift', ref: 'e9' }]
  const asked = { pressed: reading.elements.get('e1'), isPurchase: false, isKey: false, entries }
  const told = describeStep(asked, reading)
  expect(told).toContainEqual({ label: 'The page says', value: 'Corner Bakery' })
})
