import { expect, it } from 'vitest'
import { HARMLESS } from '../consequence/verdict.ts'
import { page } from '../testing/page.ts'
import type { PageReading } from './PageReading.ts'
import { PressChain } from './PressChain.ts'

const ACTION = {
  class: 'input',
  summary: '',
  targets: [],
  consequential: false,
  reversible: true,
  needsForeground: false,
} as const
const LIST = `- list "Pages" [ref=e1]:
  - link "Overview" [ref=e2]
- table [ref=e3]:
  - row [ref=e4]:
    - link "Mia Wolf" [ref=e5]:
      - /url: /contact?id=11
    - cell "Graz"
  - row [ref=e6]:
    - link "Tom Rees" [ref=e7]:
      - /url: /contact?edit=people&id=12
    - cell "Wien"
    - checkbox "Select" [ref=e8]
  - row [ref=e9]:
    - link "2 contacts" [ref=e10]:
      - /url: /contacts
    - cell "In all"`
const RECORD = `- list "Pages" [ref=e1]:
  - link "Overview" [ref=e2]
- tab "Contact" [ref=e11]
- tab "Notes" [ref=e12]
- button "Back" [ref=e13]
- button "Next" [ref=e16]
- textbox "Name" [ref=e14]: Mia Wolf`
const NOTES = RECORD.replace('textbox "Name" [ref=e14]: Mia Wolf', 'textbox "Note" [ref=e15]')
const OVERVIEW = `- list "Pages" [ref=e1]:
  - link "Overview" [ref=e2]
- text: Nothing to do`
const LIST_ANEW = LIST.replaceAll('ref=e', 'ref=f1e')

it.each<[string, readonly (readonly [pressed: string | undefined, then: PageReading])[], string | undefined]>(
  [
    ['in the page itself', [['e5', page(RECORD)]], 'Mia Wolf'],
    [
      'and after its tabs were changed',
      [
        ['e5', page(RECORD)],
        ['e12', page(NOTES)],
      ],
      'Mia Wolf',
    ],
    [
      'and after a dialog over it has closed',
      [
        ['e5', page(RECORD)],
        ['e16', page(`${RECORD}\n- dialog "Preview" [ref=e17]:\n  - button "Close" [ref=e18]`)],
        ['e18', page(RECORD)],
      ],
      'Mia Wolf',
    ],
    [
      'until the list is there again',
      [
        ['e5', page(RECORD)],
        ['e13', page(LIST_ANEW)],
      ],
      undefined,
    ],
    [
      'or the next one',
      [
        ['e5', page(RECORD)],
        ['e16', page(RECORD.replace('Mia Wolf', 'Tom Rees'))],
      ],
      undefined,
    ],
    [
      'or something else from the menu',
      [
        ['e5', page(RECORD)],
        ['e2', page(OVERVIEW)],
      ],
      undefined,
    ],
    [
      'but not by a menu or a tick in its row',
      [
        ['e7', page('- menu [ref=e20]:\n  - menuitem "Copy" [ref=e21]')],
        ['e21', page(LIST)],
        ['e8', page(LIST.replace('"Select" [ref=e8]', '"Selected" [checked] [ref=e9]'))],
      ],
      undefined,
    ],
    [
      'nor where a page only took it from its list',
      [['e7', page(LIST.slice(0, LIST.indexOf('\n  - row [ref=e6]')))]],
      undefined,
    ],
    [
      'by its number, which stays in the addresses of tabs that load',
      [
        ['e5', page(RECORD, '/contact?id=11', 'two')],
        ['e12', page(NOTES, '/contact?id=11&tab=notes', 'three')],
      ],
      'Mia Wolf',
    ],
    [
      'in a page that keeps the address of a list, which has a number, too',
      [
        ['e10', page(LIST_ANEW, '/contacts?from=0', 'two')],
        ['f1e7', page(RECORD, '/contacts?from=0', 'two')],
      ],
      'Tom Rees',
    ],
    ['but not where its list is only drawn anew', [['e7', page(LIST_ANEW)]], undefined],
    [
      'and no longer than that',
      [
        ['e5', page(RECORD, '/contact?id=11', 'two')],
        [undefined, page(NOTES, '/contact?id=12&tab=notes', 'three')],
      ],
      undefined,
    ],
    [
      'or in a list of another thing',
      [
        ['e5', page(LIST.replace('Tom Rees', 'Bill 7').replaceAll('ref=e', 'ref=f1e'), '/contact/11', 'two')],
        ['f1e7', page(NOTES, '/contact/11/bills/7', 'three')],
      ],
      'Bill 7',
    ],
    [
      'by the link that the list has to it, where its address is opened',
      [[undefined, page(NOTES, 'http://site.example/contact?id=12&tab=notes', 'two')]],
      'Tom Rees',
    ],
    [
      'but not by a link to another thing of the same number',
      [[undefined, page(NOTES, 'http://site.example/contact?edit=bills&id=12', 'two')]],
      undefined,
    ],
    [
      'nor by a link to the page itself, where that is opened anew',
      [[undefined, page(LIST, 'http://site.example/contacts', 'two')]],
      undefined,
    ],
    [
      'or by a number that means something else there',
      [[undefined, page(NOTES, 'http://site.example/contact?from=12', 'two')]],
      undefined,
    ],
  ],
)('knows what a page was opened for %s', (_, steps, name) => {
  const chain = new PressChain()
  let seen = page(LIST, steps[0]?.[1].address === '/' ? '/' : 'http://site.example/contacts')
  chain.see(seen)
  for (const [ref, then] of steps) {
    chain.press(ref ? seen.elements.get(ref) : undefined, seen)
    chain.see(then)
    seen = then
  }
  expect(chain.openedThing?.opener.name).toBe(name)
})

it('is about the same thing after a refused “Save”, for which its page has put a sign away', () => {
  const opened = (isRefused: boolean) => {
    const chain = new PressChain()
    const step = { id: '1', tool: 'browser_click', name: 'Save', announced: HARMLESS, action: ACTION }
    const form = `${RECORD}\n- button "Save" [ref=e17]`
    const [list, changed] = [page(LIST), page(`${form}\n- img "Changed" [ref=e18]`)]
    chain.press(list.elements.get('e5'), list)
    chain.press(changed.elements.get('e17'), changed, { step })
    if (isRefused) chain.refuse(step)
    chain.see(page(form))
    return chain.openedThing?.opener.name
  }
  expect([true, false].map(opened)).toEqual(['Mia Wolf', undefined])
})

it('knows for which ticked rows a button opened a form, and that a list which shows again is for none', () => {
  const list = (document: string) => {
    const row = (name: string, at: number) =>
      `  - row:\n    - cell:\n      - checkbox [checked] [ref=${document}e${at}]\n    - cell "${name}"\n`
    return page(
      `- table:\n${['Hall A', 'Hall B'].map(row).join('')}- button "Edit" [ref=${document}e7]`,
      '/',
      document,
    )
  }
  const form = page(
    `- table:
  - row:
    - rowheader "indoor"
    - checkbox [ref=f2e1]
  - row:
    - rowheader "open"
    - checkbox [ref=f2e2]
- button "Save" [ref=f2e3]`,
    '/',
    'f2',
  )
  const after = (now: PageReading, isConsequential: boolean) => {
    const [chain, before] = [new PressChain(), list('f1')]
    chain.press(before.elements.get('f1e7'), before, { isConsequential })
    chain.see(now)
    return chain.openedThing?.isForTicked
  }
  expect([after(form, false), after(form, true), after(list('f2'), false)]).toEqual([true, true, undefined])
})
