import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { read } from '../testing/read.ts'
import { nameAmongAlike } from './alikeFields.ts'

it('tells fields that are called alike by the rows they stand in, or by what stands below them', () => {
  const row = (id: string, name: string, field: string) => `    - button "${id} ${name} Edit Setpoint":
      - generic "${id}"
      - generic "${name}"
      - button "Edit"
      - generic:
        - text: Setpoint
        - ${field}`
  const hour = (time: number, value: number) => `    - generic "Press shift to move several at once":
      - generic:
        - slider "slider": ${value}
        - text: ${value}°C
      - generic [cursor=pointer]:
        - generic: ${Math.floor(time)}
        - generic: ${time % 1 ? 30 : '00'}`
  const save = '\n  - button "Save" [ref=e1]'
  const rows = [
    row('0_data.hall.lamp', 'Hallway lamp', 'combobox "Setpoint": Off'),
    row('0_data.blind', 'Blind', 'textbox "Setpoint": 30'),
  ]
  expect(read(`- main:\n  - generic:\n${rows.join('\n')}${save}`)).toEqual(
    expect.arrayContaining(['Hallway lamp · Setpoint: Off', 'Blind · Setpoint: 30']),
  )
  const [lamp, blind] = rows.map(each => each.replace(': 30', ''))
  expect(read(`- main:\n  - generic:\n${lamp}\n${blind}${save}`)).toContain('Hallway lamp · Setpoint: Off')
  const hours = [hour(6, 19), hour(6.5, 24), hour(7, 24)]
  expect(read(`- main:\n  - generic:\n${hours.join('\n')}${save}`)).toEqual([
    'slider: from 6:00: 19 °C, from 6:30: 24 °C',
  ])
})

it('tells whose field it is where the forms of several are filled in at once', () => {
  const row = (...cells: readonly string[]) =>
    `      - row:${cells.map(cell => `\n        - ${cell}`).join('')}`
  const head = row('columnheader "Column"', 'columnheader "Type"', 'columnheader "Value"')
  const form = (...fields: readonly (readonly [name: string, value: string])[]) => {
    const rows = fields.map(([name, value]) =>
      row(`cell "${name}"`, 'cell "text"', `cell:\n          - textbox: ${value}`),
    )
    return ['    - table:', head, ...rows].join('\n')
  }
  const forms = [
    form(['id', '5'], ['name', 'Ramipril'], ['size', '5 mg'], ['stock', '70']),
    form(['id', '7'], ['name', 'Cetirizine'], ['size', '10 mg'], ['stock', '88']),
  ]
  const told = (...shown: readonly string[]) =>
    read(`- main:\n  - generic:\n${shown.join('\n')}\n  - button "Go" [ref=e1]`)
  expect(told(...forms)).toEqual(
    expect.arrayContaining([
      '5 · Ramipril · id: 5',
      '5 · Ramipril · stock: 70',
      '7 · Cetirizine · stock: 88',
    ]),
  )
  const added = ['Mia', 'Tom'].map(name => form(['name', name], ['room', '7'], ['sum', '60']))
  expect(told(...added)).toEqual(
    expect.arrayContaining(['name: Mia', 'Mia · room: 7', 'name: Tom', 'Tom · sum: 60']),
  )
  const bills = ['Mia', 'Tom'].map(name =>
    form(['day', 'Monday'], ['sum', '60'], ['for', 'Rent'], ['to', name]),
  )
  expect(told(...bills)).toEqual(
    expect.arrayContaining(['Monday · 60 · Rent · sum: 60', 'Monday · 60 · Rent (2) · sum: 60']),
  )
  const empty = form(['id', ''], ['name', ''], ['size', ''], ['stock', ''])
  expect(told(...forms.slice(0, 1), empty)).toEqual(expect.arrayContaining(['id: 5', 'stock: 70']))
})

it('tells in which group a slider or a switch without a name stands, where another has the same', () => {
  const group = (name: string, ref: string, more = '') => `  - generic:
    - text: ${name}
    - generic:
      - generic:
        - text: Blinds
        - slider${ref === 'slider' ? ' [ref=e1]' : ''}${more}
      - generic:
        - text: Ceiling light
        - generic:
          - checkbox${ref === 'checkbox' ? ' [ref=e1]' : ''}`
  const place = (ref: string) =>
    read(`- main:
${group('Living room', '')}
${group('Bedroom', ref, '\n        - spinbutton "Exactly": "5"')}`).find(line => line.startsWith('Place: '))
  expect(['slider', 'checkbox'].map(place)).toEqual([
    'Place: Bedroom · Blinds',
    'Place: Bedroom · Ceiling light',
  ])
})

it('tells the columns of a table apart that are called alike by what stands above them', () => {
  const relation = `- main:
  - heading "Relations"
  - table:
    - row:
      - columnheader "Name"
      - columnheader "Column"
      - columnheader "Note"
      - columnheader "Refers to"
    - row:
      - columnheader ""
      - columnheader ""
      - columnheader ""
      - columnheader "Column"
      - columnheader "Table"
    - row:
      - cell:
        - textbox "Name" [ref=e2]: by_singer
      - cell:
        - combobox "Column" [ref=e3]: singer
      - cell ""
      - cell:
        - combobox "Column" [ref=e5]: id
      - cell:
        - combobox "Table" [ref=e4]: singers
  - button "Save" [ref=e1]`
  const told = read(relation).filter(line => line.includes('Column'))
  expect(told).toEqual(['Column: singer', 'Refers to · Column: id'])
})

it('tells boxes that are called alike by the heading or the caption above them', () => {
  const right = (name: string, ref: string, flags = '') => `    - checkbox "${name}" [ref=${ref}]${flags}
    - text: ${name}`
  const rights = `- dialog "Household":
  - generic:
    - heading "Lists"
${right('read', 'e2', ' [checked]')}
${right('delete', 'e3')}
  - generic:
    - heading "People"
${right('read', 'e4')}
${right('delete', 'e5', ' [checked]')}
  - generic:
    - text: Files
    - table:
      - rowgroup:
        - row:
          - columnheader "Owner" [box=0,0,100,20]
          - columnheader "Guests" [box=100,0,100,20]
        - row:
${[0, 1, 2, 3].map(index => `          - cell "${index % 2 ? 'write' : 'read'}" [box=${index * 50},20,50,20]`).join('\n')}
      - rowgroup:
        - row:
${[0, 1, 2, 3].map(index => `          - cell [box=${index * 50},40,50,20]:\n            - checkbox [ref=e1${index}]${index === 3 ? ' [checked]' : ''}`).join('\n')}
  - button "Save" [ref=e1]`
  expect(read(rights)).toContain('Still ticked: Lists · read, People · delete, Guests: write')
})

it('tells of which part that folds within another a field or a box is, and not what else stands there', () => {
  const folder = (name: string, ref: number, box: string) => `
      - tab "${name}" [expanded]
      - tabpanel "${name}":
        - textbox "Label": ${name}
        - spinbutton "Conflicts" [ref=e${ref}]: "3"
        - checkbox "Paused"${box} [ref=e${ref + 1}]`
  const page = `- dialog "Advanced":
  - tablist:
    - tab "Folders" [expanded]
    - tabpanel "Folders":${folder('Fees', 2, ' [checked]')}${folder('Minutes', 4, '')}
  - button "Save" [ref=e1]`
  const entries = [{ label: 'Conflicts', value: '3', ref: 'e4' }]
  expect(read(page, { entries })).toEqual(['Page: Advanced', 'Minutes · Conflicts: 3'])
  expect(read(page)).toEqual(expect.arrayContaining(['Still ticked: Fees · Paused']))
})

it('names one of two fields in each part of a form by what stands in the first', () => {
  const device = (name: string, room: string, ref: number) =>
    `  - generic:\n    - textbox "Label": ${name}\n    - combobox "Kind"\n    - textbox "Room" [ref=e${ref}]: ${room}\n`
  const form = `- form:\n${device('Hall light', 'Hall', 2)}${device('Garden pump', 'Yard', 3)}  - button "Save" [ref=e1]`
  const { elements } = readingOf(form)
  const names = ['e2', 'e3'].map(ref => nameAmongAlike(elements.get(ref) ?? expect.fail(), { elements }))
  expect(names).toEqual(['Hall light', 'Garden pump'])
})
