import { expect, it } from 'vitest'
import { HARMLESS } from '../consequence/verdict.ts'
import { readingOf } from '../session/PageReading.ts'
import { PressChain } from '../session/PressChain.ts'
import { NO_FACTS } from '../session/pageFacts.ts'
import { read } from '../testing/read.ts'
import { describeStep } from './describeStep.ts'
import { labelOfBox } from './fieldLabel.ts'

it('tells what a ticked “Delete” is for that stands in the head of one of its page’s parts', () => {
  const form = `- main:
  - heading "Rexi"
  - form:
    - textbox "Name": Rexi
    - heading [level=3]:
      - text: "Visit: 4 May"
      - checkbox "Delete" [checked] [ref=e2]
    - textbox "Reason": Vaccination
    - button "Save" [ref=e1]`
  expect(read(form).join()).toContain('icked: Visit: 4 May · Delete')
})

it('tells under which tab of a dialog the tick before the name of a thing was taken away', () => {
  const dialog = `- dialog "Edit folder":
  - tab "General"
  - tab "Sharing" [selected]
  - checkbox "Anna’s phone" [was-checked]
  - checkbox "Office" [checked]
  - button "Save" [ref=e1]`
  expect(read(dialog)).toEqual(
    expect.arrayContaining(['No longer ticked: Sharing · Anna’s phone', 'Still ticked: Office']),
  )
})

it('calls a switch by what stands before it in its row, and not by what that is set to', () => {
  const row = (name: string, state: string) => `    - button "${name} Delete ${state}":
      - generic:
        - button "Edit"
        - generic "0_data.${name.length}"
        - generic "${name}"
        - generic:
          - button "Delete"
          - switch [checked]
          - generic: ${state}`
  const scene = `- main:
  - textbox "Scene name": Goodnight
  - button "Test" [ref=e1]
  - generic:
${[row('Hallway lamp', 'on'), row('Study blind', '30'), row('Front door', 'locked')].join('\n')}`
  expect(read(scene)).toContain('Still ticked: Hallway lamp, Study blind, Front door')
})

it('takes a box among the fields of a dialog for a setting, and its row for no selected one', () => {
  const row = (name: string, field: string) => `    - listitem:\n      - text: ${name}\n      - ${field}`
  const dialog = `- dialog "Hall light":
  - list:
${row('Name', 'textbox "Name": Moon lamp')}
${row('Kind', 'textbox "Kind": Lamp')}
${row('Hide it', 'checkbox "Hide it" [checked]')}
${row('On the dashboard', 'checkbox "On the dashboard"')}
${row('Locked', 'checkbox "Locked"')}
  - button "Close" [ref=e1]`
  expect(read(dialog).join()).not.toContain('Selected')
})

it('tells once what is switched on', () => {
  const product = `- main:
  - textbox "Price": "25.00"
  - generic:
    - switch "For sale" [checked]
    - generic [cursor=pointer]: For sale
  - generic:
    - text: Stock
    - switch "Sell more than there is"
  - button "Update" [ref=e1]`
  expect(read(product)).toEqual(['Price: 25.00', 'Still on: For sale', 'The page says: Stock'])
})

it.each([
  ['alone', true],
  ['among several fields', false],
])(
  'folds a tick that the page took away for what was entered %s, and tells one that was taken away by hand',
  (_, isAlone) => {
    const chain = new PressChain()
    const read = (phone: string, isNull: boolean, isActive: boolean) => {
      const flag = (isOn: boolean) => (isOn ? ' [checked]' : '')
      const page = readingOf(
        `- main:
  - table:
    - row:
      - cell "phone"
      - checkbox "No value" [form=0] [ref=e2]${flag(isNull)}
      - checkbox "Active" [form=0] [ref=e3]${flag(isActive)}
      - textbox [form=0] [ref=e4]: "${phone}"
  - button "Insert" [form=0] [ref=e1]`,
        NO_FACTS,
        chain.boxesOn(''),
      )
      chain.see(page)
      return page
    }
    const first = read('', true, true)
    const action = {
      class: 'input',
      summary: '',
      targets: [],
      consequential: false,
      reversible: true,
    } as const
    const told = {
      id: '1',
      tool: '',
      name: '',
      announced: HARMLESS,
      action: { ...action, needsForeground: false },
    }
    chain.press(isAlone ? first.elements.get('e4') : undefined, first, { step: told })
    chain.enter([{ label: '', value: '030 77', ref: 'e4' }], told)
    const typed = read('030 77', false, true)
    chain.press(typed.elements.get('e3'), typed)
    const last = read('030 77', false, false)
    const entries = [{ label: '', value: '030 77', ref: 'e4' }]
    const { unticked } = chain
    const asked = { pressed: last.elements.get('e1'), isPurchase: false, isKey: false, entries, unticked }
    const lines = describeStep(asked, last).filter(({ label }) => label === 'No longer ticked')
    expect(lines.map(({ value, folds = false }) => [value, folds])).toEqual([
      [expect.stringContaining('Active'), false],
      [expect.stringContaining('No value'), true],
    ])
  },
)

it.each([
  ['checkbox "Ben’s laptop" [checked]', 'Save', 'Still ticked: Ben’s laptop'],
  ['text: Are you sure?', 'Yes', 'Pressed: Share\nIn the row of: Bills\nThe page asks: Are you sure?'],
])('tells what is ticked and asked in a box that doesn’t call itself a dialog: %s', (shown, button, told) => {
  const list = `- table [ref=e2]:
  - row [ref=e3]:
    - cell "Bills"
    - button "Share" [ref=e4]
  - row [ref=e5]:
    - cell "Music"
    - button "Share" [ref=e6]`
  const [before, after] = [
    readingOf(list),
    readingOf(`${list}\n- generic [ref=e7]:\n  - ${shown}\n  - button "${button}" [ref=e1]`),
  ]
  const chain = new PressChain()
  chain.press(before.elements.get('e4'), before)
  const pressed = after.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, after)
  const details = describeStep({ pressed, isPurchase: false, isKey: false, opening }, after)
  expect(details.map(({ label, value }) => `${label}: ${value}`).join('\n')).toContain(told)
})

it('tells what was ticked and what no longer is, before what stood so, and takes settings for no selection', () => {
  const settings = (codes: string, maps: string) => `- main:
  - heading "Plugins" [level=1]
  - table:
    - row:
      - checkbox "Codes" [ref=e2]${codes} [box=1,1,9,9]
      - cell "Codes"
    - row:
      - checkbox "Maps" [ref=e3]${maps}
      - cell "Maps"
  - switch "Private" [checked] [ref=e4]
  - button "Save" [ref=e1]`
  const chain = new PressChain()
  const look = (codes: string, maps: string) => {
    const facts = { ...NO_FACTS, preset: ['1,1,9,9'] }
    const reading = readingOf(settings(codes, maps), facts, chain.boxesOn(''))
    chain.see(reading)
    const asked = { pressed: reading.elements.get('e1'), isPurchase: false, isKey: false }
    return describeStep(asked, reading).map(({ label, value }) => `${label}: ${value}`)
  }
  look(' [checked]', '')
  const [page, ticked, gone] = ['Page: Plugins', 'Ticked: Maps', 'No longer ticked: Codes']
  expect(look('', ' [checked]').slice(0, 3)).toEqual([page, ticked, gone])
  chain.sent(undefined, ({ name }) => name === 'Codes')
  expect(look('', ' [checked]').slice(0, 2)).toEqual([page, ticked])
  expect(look('', ' [checked]')).not.toContain(gone)
})

it('takes no tick for one that went along where a menu only hides the names of what stands below', () => {
  const form = (box: string, menu = '') => `- main:
  - generic [ref=e3]:
    - checkbox ${box}
  - button "Add" [ref=${menu ? 'e6' : 'e5'}]${menu}`
  const chain = new PressChain()
  const look = (outline: string) => {
    const reading = readingOf(outline, NO_FACTS, chain.boxesOn(''))
    chain.see(reading)
    return reading
  }
  look(form('"Private" [ref=e2]'))
  const ticked = look(form('"Private" [checked] [ref=e2]'))
  chain.press(ticked.elements.get('e5'), ticked)
  look(form('[checked] [ref=e4]', '\n- dialog:\n  - menuitem "Person" [ref=e7]'))
  expect(chain.entries()).toEqual([])
})

it('tells which boxes were pressed that the page draws without saying whether they are ticked', () => {
  const page = readingOf(`- main [ref=e2]:
  - heading "Shipping" [level=1] [ref=e3]
  - textbox "Code" [ref=e4]: shipping
  - generic [ref=e5] [cursor=pointer]: ReadOrder
  - generic [ref=e6] [cursor=pointer]: UpdateOrder
  - generic [ref=e7] [cursor=pointer]: UpdatePrice
  - listitem:
    - generic [ref=e8] [cursor=pointer]: View
    - list:
      - link "Statistics"
  - button "Save" [ref=e1]`)
  const chain = new PressChain()
  for (const ref of ['e5', 'e6', 'e7', 'e8', 'e5']) chain.press(page.elements.get(ref), page)
  const asked = { pressed: page.elements.get('e1'), isPurchase: false, isKey: false, unseen: chain.unseen() }
  expect(describeStep(asked, page)).toContainEqual({
    label: 'Pressed before',
    value: 'UpdateOrder, UpdatePrice',
  })
})

it('tells of the settings in a mere box only what was ticked on another part of it, and folds the rest', () => {
  const chain = new PressChain()
  const look = (box: string, ref: string) => {
    const shown = `- main [ref=e2]:\n  - button "Options" [ref=e3]${box}`
    const reading = { ...readingOf(shown, undefined, chain.boxesOn('one')), document: 'one' }
    chain.see(reading)
    const pressed = reading.elements.get(ref)
    const opening = pressed && chain.openingOf(pressed, reading)
    const asked = { pressed, isPurchase: false, isKey: false, opening, entries: chain.entries() }
    const told = describeStep(asked, reading).filter(({ folds }) => !folds)
    chain.press(pressed, reading)
    return told.map(({ label, value }) => `${label}: ${value}`)
  }
  const box = (part: string) =>
    `\n- generic [ref=e4]:\n  - button "Speed" [ref=e5]\n  - ${part}\n  - button "Save" [ref=e1]`
  look('', 'e3')
  look(box('checkbox "Slow at night" [ref=e6]'), 'e6')
  look(box('checkbox "Slow at night" [checked] [ref=e6]'), 'e5')
  expect(look(box('textbox "Folder" [ref=e7]: Downloads'), 'e1')).toEqual([
    'Entered before: Ticked: Slow at night',
  ])
})

it('calls a box by its own name where its row only explains that', () => {
  const setting = (name: string, ref: string, why: string) => `
  - row:
    - rowheader "${name} ${why}"
    - cell:
      - checkbox "${name}" [ref=${ref}]`
  const page = `- table:${setting('Natural order', 'e1', 'Sorts names.')}${setting('Hints', 'e2', 'Shows them.')}`
  const box = readingOf(page).elements.get('e1')
  expect(box && labelOfBox(box)).toBe('Natural order')
})

it('takes the rights in a form for no selected rows, and calls each by all that its row says', () => {
  const rights = ['Alter', 'Delete'].map(
    (right, index) => `  - row:
    - cell "Table"
    - cell "${right}"
    - cell:
      - checkbox${index === 1 ? ' [checked]' : ''}
    - cell:
      - checkbox`,
  )
  const form = `- textbox "Username": carla\n- table:\n${rights.join('\n')}\n- button "Save" [ref=e1]`
  expect(read(form)).toEqual(['Username: carla', 'Still ticked: Table · Delete'])
})

it('tells the state that a tile shows, which a press turns round', () => {
  const tile = (name: string, state: string, ref = '') => `  - generic [cursor=pointer]${ref}:
    - generic "Lock"
    - generic: ${name}
    - generic: ${state}`
  const home = `- main:\n${tile('Front door', 'Locked', ' [ref=e1]')}\n${tile('Cellar door', 'Open')}`
  expect(read(home)).toContain('Shows now: Locked')
})

it('names the switch of one of two tiles by the tile, and not by the state that stands behind it', () => {
  const tile = (name: string, ref: string) => `- button "${name} Edit Delete FALSE" [ref=${ref}0]:
  - button "Edit" [ref=${ref}1]
  - generic "${name}" [ref=${ref}2]
  - generic [ref=${ref}3]:
    - button "Delete" [ref=${ref}4]
    - switch [ref=${ref}]
    - generic [ref=${ref}5]: "FALSE"`
  expect(read([tile('Reading lamp', 'e1'), tile('Sofa lamp', 'e2')].join('\n'))).toContain(
    'Which one: Reading lamp · FALSE',
  )
})

it('calls a box by its name without the paragraph that explains it', () => {
  const page = `- dialog "Edit device":
  - generic:
    - checkbox "Accept all Takes each folder that the device offers." [checked]
    - text: Accept all
    - paragraph: Takes each folder that the device offers.
  - button "Save" [ref=e1]`
  expect(read(page)).toContain('Still ticked: Accept all')
})
