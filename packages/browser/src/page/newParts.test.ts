import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { newParts } from './newParts.ts'

const PAGE = `- main [ref=e1]:
  - heading "Folders" [ref=e2]
  - generic [ref=e3]:
    - button "Photos" [ref=e4]
  - generic [ref=e5]:
    - button "Recipes" [ref=e6]
  - table [ref=e10]:
    - row [ref=e11]:
      - cell "Rent" [ref=e12]
      - cell "No category" [ref=e13]
    - row [ref=e14]:
      - cell "Trams" [ref=e15]
      - cell "No category" [ref=e16]
  - button [ref=e7]:
    - heading "Up to date Taxes" [ref=e8]:
      - text: Up to date
      - generic [ref=e9]: Taxes
  - textbox "Note" [ref=e18]
  - paragraph [ref=e17]: Uptime 7m`

const FOLD = `    - button "Photos" [expanded] [ref=e4]
    - generic [ref=e20]:
      - text: 40 files
      - button "Edit" [ref=e21]
      - button "Recipes" [ref=e22]`

it.each([
  ['a fold that has opened', PAGE.replace('    - button "Photos" [ref=e4]', FOLD), ['e3']],
  ['the whole row in which something has changed', PAGE.replace('e13]', 'e13]: x'), ['e11']],
  ['what a word that has changed belongs to', PAGE.replace('text: Up to date', 'text: Unshared'), ['e7']],
  ['nothing that is only drawn anew', PAGE.replaceAll('ref=e', 'ref=e9'), []],
  ['no field that was written in', PAGE.replace('e18]', 'e18]: Late'), []],
  ['a field that the page filled in by itself', PAGE.replace('e18]', 'e18]: Paid'), ['e18']],
  ['no clock that went on', PAGE.replace('7m', '8m'), []],
  ['no clock that is drawn anew', PAGE.replace('e17]: Uptime 7m', 'e19]: Uptime 8m'), []],
  ['what lies over the page', `${PAGE}\n- generic [ref=e30]:\n  - paragraph [ref=e31]: Delete it?`, ['e30']],
  ['all of another page', '- main [ref=e1]:\n  - heading "Rooms" [ref=e2]\n  - text: None yet', ['e1']],
])('finds %s', (_, outline, refs) => {
  const before = readingOf(PAGE)
  const now = { ...readingOf(outline), readAt: before.readAt + 60_000 }
  expect(newParts(before, now, ['Late'], () => false).map(({ ref }) => ref)).toEqual(refs)
})
