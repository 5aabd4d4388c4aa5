import { expect, it, test } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { PressChain } from '../session/PressChain.ts'
import { NO_FACTS } from '../session/pageFacts.ts'
import { read } from '../testing/read.ts'
import { describeStep } from './describeStep.ts'
import { nameOfOpened } from './nameOfOpened.ts'

it('tells what stands above a form in a table whose page is called like its button', () => {
  const form = (page: string) => `- heading "${page}" [level=1]
- generic:
  - heading "Allowed users for Attic"
  - table:
    - rowgroup:
      - row:
        - rowheader "Users:"
        - cell:
          - textbox: anna, clara
      - row:
        - cell
        - button "Set users" [ref=e1]`
  expect(read(form('Set users'))).toEqual([
    'Section: Allowed users for Attic',
    'Page: Set users',
    'Users: anna, clara',
  ])
})

it('calls a dialog that has tabs in place of a title by what stands in its first field', () => {
  const group = `- main:
  - heading "Groups"
- dialog "Main Permissions":
  - heading:
    - tablist:
      - tab "Main" [selected]
      - tab "Permissions"
  - textbox "Name": Lodgers
  - textbox "Description" [ref=e2]: May open the front door
  - button "Save" [ref=e1]`
  const entries = [{ ref: 'e2', label: 'Description', value: 'May open the front door', before: 'Guests' }]
  expect(read(group, { entries })).toEqual([
    'Name: Lodgers',
    'Description: May open the front door (instead of Guests)',
  ])
})

it.each([
  ['/rights', 'Ben', 'Ben » User rights'],
  ['/rights/Ben', '', 'Ben » User rights'],
  ['/rights', '', 'User rights'],
  ['/rights', 'Dora', 'User rights'],
])('names whose rights a page at %s changes after a search for “%s”', (path, sought, name) => {
  const page = readingOf(`- main:
  - heading "User rights" [level=1]
  - textbox "Enter a name" [form=0]: ${sought}
  - text: Changing the groups of
  - link "Ben" [url=/people/7]
  - checkbox "administrator" [checked] [form=1]
  - button "Save" [form=1] [ref=e1]`)
  const asked = { pressed: page.elements.get('e1'), isPurchase: false, isKey: false }
  const card = describeStep(asked, { ...page, address: `https://wiki.example${path}` })
  expect(card.find(({ label }) => label === 'Page')?.value).toBe(name)
})

it.each(['/block/Ben_Hill', '/index.php?title=Special:Block/Ben_Hill'])(
  'shows at once whom a form at %s is for',
  path => {
    const page = readingOf(`- main:
  - heading "Block user" [level=1]
  - textbox "User name" [ref=e2]: Ben Hill
  - textbox "Reason" [ref=e3]: Spam
  - button "Block this user" [ref=e1]`)
    const entries = [{ label: 'Reason', value: 'Spam', ref: 'e3' }]
    const asked = { pressed: page.elements.get('e1'), isPurchase: false, isKey: false, entries }
    const card = describeStep(asked, { ...page, address: `https://wiki.example${path}` })
    const told = card.filter(({ folds }) => !folds).map(({ value }) => value)
    expect(told).toContain('Ben Hill')
  },
)

it('names by its tab a page that has no heading but the name of its site', () => {
  const reading = readingOf(
    `- banner:
  - heading "Garden club" [level=1]
- main:
  - textbox "Text": Ben waters.
  - button "Save" [ref=e1]`,
    { ...NO_FACTS, title: '✎ rota [Garden club]' },
  )
  const told = describeStep({ pressed: reading.elements.get('e1'), isPurchase: false, isKey: false }, reading)
  expect(told[0]).toEqual({ label: 'Page', value: 'rota [Garden club]' })
})

it('names the page where a menu alone has the button, and nothing else that the menu offers', () => {
  const links = ['Reply', 'Comment', 'Forward'].map(
    name => `      - listitem:\n        - link "${name}":\n          - /url: /${name}`,
  )
  const ticket = `- generic:
  - 'heading "#5: Key is lost" [level=1]'
  - list:
    - listitem:
      - link "History":
        - /url: /history
    - listitem:
      - link "Actions":
        - /url: "#"
      - list:
${links.join('\n').replace(/^/gm, '  ')}
        - listitem:
          - link "Resolve" [ref=e1]:
            - /url: /update?status=resolved`
  expect(read(ticket)).toEqual(['Page: #5: Key is lost'])
})

it('begins with the tab where only the site has a heading, and takes no text to write in for a path', () => {
  const reading = readingOf(
    `- banner:
  - heading "Garden club" [level=1]
- main:
  - generic:
    - textbox [ref=e2]: "rota » week 5 » Anna"
  - button "Save" [ref=e1]`,
    { ...NO_FACTS, title: '✎ rota [Garden club]', address: 'https://wiki.example/?id=rota' },
  )
  const told = describeStep({ pressed: reading.elements.get('e1'), isPurchase: false, isKey: false }, reading)
  expect(told[0]).toEqual({ label: 'Page', value: 'rota [Garden club]' })
})

it('takes the title of a page for no field’s name, and tells a heading once', () => {
  const editor = `- main:
  - heading "Edit post"
  - generic:
    - generic:
      - textbox "Title" [form=0]: Fees
    - generic:
      - textbox [form=0]: Families pay 120 €.
  - generic:
    - heading "Categories"
    - generic:
      - 'button "Toggle panel: Categories" [expanded]'
  - button "Publish" [form=0] [ref=e1]`
  expect(read(editor)).toEqual(['Page: Edit post', 'Title: Fees', 'Text: Families pay 120 €.'])
})

it('names the page that a dialog was opened on, and what was chosen in a list that it draws itself', () => {
  const order = `- main [ref=e2]:
  - heading "Order 35" [level=1] [ref=e3]
  - generic [ref=e4]:
    - text: Customer
    - button "Give it to another" [ref=e5]`
  const dialog = `
- dialog "Give it to another" [ref=e6]:
  - text: Customer
  - generic:
    - generic:
      - generic [box=10,10,90,20]:
        - generic: Ann Lee
        - generic: ann@home.example
      - combobox [box=110,10,200,20] [ref=e7]
    - button "Clear all":
      - generic [aria-hidden]: ×
  - button "OK" [ref=e1]`
  const [before, now] = [readingOf(order), readingOf(order + dialog)]
  const chain = new PressChain()
  chain.press(before.elements.get('e5'), before)
  const pressed = now.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, now)
  const told = describeStep({ pressed, isPurchase: false, isKey: false, opening }, now)
  expect(told.slice(0, 3).map(({ label, value }) => `${label}: ${value}`)).toEqual([
    'Page: Give it to another',
    'Opened on: Order 35',
    'Customer: Ann Lee ann@home.example',
  ])
})

it('names by the path above it what a page belongs to that is only called by its deed', () => {
  const reading = readingOf(
    `- paragraph:
  - link "choir":
    - /url: ?db=choir
  - text: »
  - link "payments":
    - /url: ?db=choir&table=payments
  - text: » Create trigger
- heading "Create trigger"
- generic:
  - textbox "Name": stamp
  - button "Save" [ref=e1]`,
    { ...NO_FACTS, address: 'https://data.example/?db=choir&trigger=payments' },
  )
  const told = describeStep({ pressed: reading.elements.get('e1'), isPurchase: false, isKey: false }, reading)
  expect(told[0]).toEqual({ label: 'Page', value: 'payments » Create trigger' })
})

it.each([
  {
    name: 'by its heading and its path, where only its address says which one it is',
    address: 'http://house.example/web-shop',
    page: `- generic:
  - link "Home":
    - /url: .
  - text: ">"
  - link "web-shop":
    - /url: web-shop
- heading "Process status"
- row "Name web-shop"
- button "Stop service" [ref=e1]`,
    told: ['Page: web-shop » Process status'],
  },
  {
    name: 'by what its address names and the page shows',
    address: 'http://house.example/info?type=2&host=web-1&service=Disk&group=all',
    page: `- text: On host
- link "web-1":
  - /url: ?host=web-1
- text: (Disk)
- link "Disable notifications" [ref=e1]:
  - /url: cmd?type=23`,
    told: ['Page: web-1 » Disk'],
  },
  {
    name: 'by the sentence above its form, with what the form was opened for',
    address: 'http://house.example/cmd?host=web-1',
    page: `- generic: You are requesting to schedule downtime for a host
- alert: The last request was lost. Please try again.
- generic:
  - text: "Host:"
  - textbox: web-1
  - text: "Hours:"
  - textbox: "2"
  - button "Commit" [ref=e1]`,
    told: ['Page: You are requesting to schedule downtime for a host', 'Host: web-1', 'Hours: 2'],
  },
  {
    name: 'by the first field of the one thing that its form changes',
    address: 'http://house.example/users?action=edit&userid=4',
    page: `- heading "Users"
- generic:
  - text: "* Username"
  - textbox "* Username": clara
  - text: Language
  - textbox "Language": en
  - checkbox "Active" [checked]
  - button "Update" [ref=e1]`,
    told: ['Page: Users', 'Username: clara', 'Language: en', 'Still ticked: Active'],
  },
  {
    name: 'by what it was opened for, and not by the company that all pages of the site name',
    address: 'http://house.example/contact?company=garden&id=11&tab=notes',
    page: `- link "Contacts":
  - /url: /list?company=garden
- text: garden
- tab "Notes" [selected]
- generic:
  - textbox "Note": Called today
  - button "Save" [ref=e1]`,
    opener: 'Mia Wolf',
    told: ['Page: Mia Wolf · 11', 'Open now: Notes', 'Note: Called today'],
  },
  {
    name: 'by its path alone, where a list has its menu and a field its name',
    address: 'http://house.example/?table=payments',
    page: `- generic:
  - link "choir":
    - /url: ?db=choir
  - text: »
  - link "payments":
    - /url: ?table=payments
- list:
  - listitem: Browse
- text: Browse
- generic:
  - textbox "Rename to": payments
  - textbox "Comment": Old ones
  - button "Save" [ref=e1]`,
    told: ['Page: payments', 'Rename to: payments', 'Comment: Old ones'],
  },
  {
    name: 'by its path and by the row that its form was opened for',
    address: 'http://house.example/?table=payments',
    page: `- generic:
  - link "choir":
    - /url: ?db=choir
  - text: »
  - link "payments":
    - /url: ?table=payments
- generic:
  - table:
    - row:
      - columnheader "Column"
      - columnheader "Value"
    - row:
      - cell "fee"
      - cell:
        - textbox: "14"
  - button "Go" [ref=e1]`,
    opener: 'Mia Wolf',
    told: ['Page: payments » Mia Wolf · 11', 'fee: 14'],
  },
])('names a page without a telling title $name', ({ address, page, opener, told }) => {
  const reading = readingOf(page, { ...NO_FACTS, address })
  const row = (...cells: readonly string[]) => `- row:\n${cells.map(cell => `  - ${cell}`).join('\n')}`
  const list = readingOf(
    [row('cell "11"', `link "${opener}" [ref=e5]`), row('cell "12"', 'link "Tom Rees"')].join('\n'),
  )
  const link = opener ? list.elements.get('e5') : undefined
  const openedThing = link && { opener: link, parts: ['11'] }
  const details = describeStep(
    { pressed: reading.elements.get('e1'), isPurchase: false, isKey: false, openedThing },
    reading,
  )
  const plain = details.filter(({ folds }) => !folds)
  expect(plain.map(({ label, value }) => `${label}: ${value}`)).toEqual(told)
})

it.each([
  ['link "Savings -62.02" [ref=e1]:\n  - text: Savings\n  - text: "-62.02"', 'Savings'],
  [
    'button "Cash flow May 2027 12.40" [ref=e1]:\n  - heading "Cash flow"\n  - text: May 2027\n  - text: "12.40"',
    'Cash flow',
  ],
])('calls a page by what led there, and not by the balance beside its name: %s', (link, name) => {
  const reading = readingOf(`- ${link}`)
  const opener = reading.elements.get('e1')
  expect(opener && nameOfOpened({ opener, parts: ['7'] }, '')).toBe(name)
})

it('tells no more of a row whose link names the thing in quotes, as the page does', () => {
  const row = (name: string, ref: string) =>
    `- row:\n  - cell:\n    - link "“${name}” (Edit)" [ref=${ref}]\n  - cell "Ann"\n  - cell "Changed on 3 May"`
  const opener = readingOf(`${row('Bread', 'e1')}\n${row('Milk', 'e2')}`).elements.get('e1')
  expect(opener && nameOfOpened({ opener, parts: ['7'] }, 'Edit post “Bread”')).toBe('')
})

test.each([
  ['the computer that a sensor belongs to', 'sensors?hostid=7&itemid=12', 'cellar » Sensors'],
  ['the computer whose sensors are listed', 'sensors?filter_hostids[0]=7', 'cellar » Sensors'],
  ['none that only has the same number', 'sensors?userid=7', 'Sensors'],
])('names by the link to it %s', (_, address, title) => {
  const page = `- banner:
  - heading "Sensors" [level=1]
- link "Home":
  - /url: /
- link "cellar":
  - /url: /host?action=edit&hostid=7
- link "Triggers":
  - /url: /triggers?filter_set=1&filter_hostids[0]=7
- table:
  - row:
    - cell:
      - heading "With triggers" [level=3]
- textbox "Name": Heat
- checkbox "Enabled" [checked]
- button "Delete" [ref=e1]`
  const reading = { ...readingOf(page), address: `http://site.example/${address}` }
  const asked = { pressed: reading.elements.get('e1'), isPurchase: false, isKey: false }
  const told = describeStep(asked, reading).filter(({ folds }) => !folds)
  expect(told.map(({ value }) => value).toSorted()).toEqual(['Heat', title].toSorted())
})

it('names what a form is about that only stands there, by the address of its page', () => {
  const form = `- main:
  - heading "Edit a mailbox"
  - generic:
    - generic:
      - text: Username
      - text: ann@choir.example
    - generic:
      - text: Quota
      - textbox: "200"
  - button "Save" [ref=e1]`
  const address = 'http://mail.example/edit?table=mailbox&edit=ann%40choir.example'
  const reading = { ...readingOf(form), address }
  const told = describeStep({ pressed: reading.elements.get('e1'), isPurchase: false, isKey: false }, reading)
  expect(told[0]).toEqual({ label: 'Page', value: 'ann@choir.example » Edit a mailbox' })
})

it('names a page by the heading below its first buttons, and no row that only lays out its fields', () => {
  const page = `- main:
  - button "Delete" [ref=e2]
  - heading "Booking 7" [level=3]
  - table:
    - row:
      - cell "from"
      - cell:
        - textbox: May 3
      - cell:
        - button "Change" [ref=e1]`
  expect(read(page)).toEqual(['Page: Booking 7', 'from: May 3'])
  const [first, last] = [' [ref=e2]', ' [ref=e1]']
  expect(read(page.replace(last, '').replace(first, last))).toContain('Page: Booking 7')
})

it('calls a dialog by its heading without the button that closes it', () => {
  const dialog = `- dialog "Modal dialog":
  - heading "Close account Close":
    - text: Close account
    - button "Close"
  - textbox "To": Savings
  - textbox "Note": Moved
  - text: Every month
  - button "Go on" [ref=e1]`
  expect(read(dialog)).toEqual([
    'Page: Close account',
    'To: Savings',
    'Note: Moved',
    'The page says: Every month',
  ])
})

it('calls the account that a page shows by its name, without the sum beside it', () => {
  const accounts = ['Savings', 'HSBC'].map(
    (name, index) => `- link "${name} -467.45":
  - /url: /accounts/${index + 7}
  - text: ${name}
  - text: "-467.45"`,
  )
  const reading = readingOf(`${accounts.join('\n')}\n- text: HSBC\n- button "Close account" [ref=e1]`, {
    ...NO_FACTS,
    address: 'https://bank.example/accounts/8',
  })
  const pressed = reading.elements.get('e1')
  expect(describeStep({ pressed, isPurchase: false, isKey: false }, reading)).toContainEqual({
    label: 'Page',
    value: 'HSBC',
  })
})

it('says by what stands above a button like “Go” what it asks about', () => {
  const page = `- table:
  - row:
    - checkbox [checked] [form=1]
    - cell "trainee"
    - cell "localhost"
  - row:
    - checkbox [form=1]
    - cell "reception"
    - cell "localhost"
- generic:
  - generic:
    - img "Remove selected user accounts"
    - text: Remove selected user accounts
  - generic:
    - paragraph: Revoke all active privileges from the users and delete them afterwards.
    - checkbox "Drop the databases that have the same names as the users."
  - button "Go" [form=1] [ref=e2]`
  const chain = new PressChain()
  const before = readingOf(page)
  chain.press(before.elements.get('e2'), before)
  const dialog = `${page}
- dialog "Confirm" [ref=e6]:
  - text: Do you really want to revoke the selected user(s) ?
  - button "OK" [ref=e1]
  - button "Cancel"`
  const now = readingOf(dialog)
  const pressed = now.elements.get('e1')
  const asked = read(dialog, { opening: pressed && chain.openingOf(pressed, now) })
  expect(asked.slice(0, 2)).toEqual([
    'Section: Remove selected user accounts',
    'Selected: trainee · localhost',
  ])
})

it('says by what stands above “Go” what a dialog is about that only tells what happens', () => {
  const page = `- generic:
  - img "Rename database to"
  - generic:
    - text: New database name
    - textbox "New database name": choir
  - button "Go" [ref=e2]`
  const chain = new PressChain()
  const before = readingOf(page)
  chain.press(before.elements.get('e2'), before)
  const dialog = `${page}
- dialog "Confirm" [ref=e6]:
  - text: CREATE DATABASE choir / DROP DATABASE singers
  - generic:
    - button "OK" [ref=e1]
    - button "Cancel"`
  const now = readingOf(dialog)
  const pressed = now.elements.get('e1')
  const told = read(dialog, { opening: pressed && chain.openingOf(pressed, now) })
  expect(told.filter(line => line.startsWith('Section'))).toEqual(['Section: Rename database to'])
})

it('says by what stands above the group of all fields what “Go” does below it', () => {
  const page = `- heading "Edit user 'trainee'" [level=2]
- generic:
  - group "Change password":
    - table:
      - row:
        - radio "No password" [form=1]
      - row:
        - radio "Password:" [checked] [form=1]
        - textbox "Enter:" [form=1] [ref=e2]: Holm
  - group:
    - button "Go" [form=1] [ref=e1]`
  const entries = [{ label: 'Enter:', value: 'Holm', ref: 'e2' }]
  expect(read(page, { entries })[0]).toBe('Section: Change password')
})

it('says by what stands above a form what “Go” does there, and tells what one looks for to replace it', () => {
  const page = `- heading "Table: members" [level=1]
- generic:
  - generic:
    - text: Find and replace
    - link:
      - /url: ./doc/html/faq.html
      - img "Documentation"
  - textbox "Find:" [form=1] [ref=e2]: Holm
  - textbox "Replace with:" [form=1] [ref=e3]: Holmes
  - button "Go" [form=1] [ref=e1]
- textbox "Number of columns" [form=2]: 4`
  const entries = [
    { label: 'Find:', value: 'Holm', ref: 'e2' },
    { label: 'Replace with:', value: 'Holmes', ref: 'e3' },
  ]
  expect(read(page, { entries })).toEqual(['Section: Find and replace', 'Find: Holm', 'Replace with: Holmes'])
})

it('names the page of settings by its bar, without the buttons in that and though its menu has nameless buttons, too', () => {
  const page = `- generic:
  - generic:
    - button [ref=e8]
    - link "Devices" [url=/devices]
  - generic:
    - banner:
      - 'heading "Settings: bridge.0 v7RestartStop" [level=6]':
        - button [ref=e9]
        - text: "Settings:"
        - text: bridge.0
        - generic:
          - text: v7
          - button "Restart"
          - button "Stop"
    - spinbutton "Threshold": "200"
    - button "Save" [ref=e1]`
  expect(read(page).slice(0, 2)).toEqual(['Page: Settings: bridge.0', 'Threshold: 200'])
})
