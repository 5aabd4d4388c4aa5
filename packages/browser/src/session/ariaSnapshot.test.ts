import { expect, it } from 'vitest'
import { parseAriaSnapshot, parsePage } from './ariaSnapshot.ts'
import { NO_FACTS } from './pageFacts.ts'
import { isHelp, shownText } from './SnapshotElement.ts'

function read(...lines: readonly string[]) {
  return Object.fromEntries(parseAriaSnapshot(lines.join('\n')))
}

it('reads elements with their names, texts, addresses and flags', () => {
  const elements = read(
    '- generic [active] [ref=e1]:',
    '  - link "Home" [ref=e5] [cursor=pointer]:',
    '    - /url: /start',
    "  - 'heading \"It''s: on\" [level=3] [ref=f1e2]'",
    '  - paragraph [ref=e6]: "Opening: \\u0041\\x42\\n"',
    '  - paragraph [ref=e7]:',
    '    - text: Buy',
    '    - strong: much',
    '    - text: now',
    '  - list:',
    '    - text: lost',
  )
  expect(elements).toMatchObject({
    e1: { role: 'generic', flags: ['active'], text: '' },
    e5: { role: 'link', name: 'Home', url: '/start', flags: ['cursor=pointer'] },
    f1e2: { name: "It's: on" },
    e6: { text: 'Opening: AB\n' },
    e7: { text: 'Buy now' },
  })
  expect(Object.keys(elements)).toHaveLength(5)
})

it('takes a link that calls itself a button for what it is', () => {
  const outline = '- button "Add a boat" [ref=e1] [box=8,8,90,30]\n- button "Send" [ref=e2] [box=8,50,90,30]'
  const addressed = new Map([['8,8,90,30', '/boats/new']])
  const { elements } = parsePage(outline, { ...NO_FACTS, addressed })
  expect([...elements.values()]).toMatchObject([
    { role: 'link', url: '/boats/new' },
    { role: 'button', url: null },
  ])
})

it('takes the name that the server left out of a button from what the button shows', () => {
  const elements = read(
    '- button [ref=e1]:',
    '  - img "Delete" [ref=e2]',
    '  - paragraph [ref=e3]: for ever',
    '- generic [ref=e4]:',
    '  - img "Picture" [ref=e5]',
    '- generic [ref=e6] [cursor=pointer]:',
    '  - text: Garden light',
    '  - button "Delete" [ref=e7]',
  )
  const texts = { e1: { text: 'Delete for ever' }, e4: { text: '' }, e6: { text: 'Garden light' } }
  expect(elements).toMatchObject(texts)
})

it('calls no list by what is chosen there, as the page keeps it in a field that nobody sees', () => {
  const list = (kept: string) => [
    '- generic [ref=e1]:',
    '  - combobox "common" [ref=e2]',
    `  - textbox [aria-hidden]${kept}`,
  ]
  expect(read(...list(': js.common'))).toMatchObject({ e2: { name: '', text: 'common' } })
  expect(read(...list(''))).toMatchObject({ e2: { name: 'common', text: '' } })
})

it('knows no element by a reference that two have, nor by one that can’t be read', () => {
  const elements = read(
    '- button "One" [ref=e7]',
    '- button "Two" [ref=e7]',
    '- "button" [ref=e8]',
    '- button "A" and more [ref=e9]',
    '- button "B" [ref=E10]',
    'button "C" [ref=e11]',
    `- paragraph [ref=e12]:`,
    `  - text: ${'x'.repeat(700)}`,
  )
  expect(Object.keys(elements)).toEqual(['e12'])
  expect(elements.e12?.text).toHaveLength(500)
})

it('calls a label around a password by no more of it than the field shows', () => {
  const outline = '- generic [ref=e1] [cursor=pointer]:\n  - textbox "Password" [ref=e2]: hunter2'
  const told = new Map([['e2', { marks: ['secret'], value: '•••••••' }]])
  const { elements } = parsePage(outline, { ...NO_FACTS, elements: told })
  expect(elements.get('e1')?.text).toBe('Password •••••••')
})

it('parts texts that the outline runs together', () => {
  const joined = new Map([['Bathroomenum.rooms.bath', ['Bathroom', 'enum.rooms.bath']]])
  const outline = '- generic [ref=e1]: Bathroomenum.rooms.bath\n- button "Bathroomenum.rooms.bath" [ref=e2]'
  const { elements } = parsePage(outline, { ...NO_FACTS, joined })
  expect(elements.get('e1')?.content).toEqual(['Bathroom', 'enum.rooms.bath'])
  expect(elements.get('e2')?.name).toBe('Bathroom enum.rooms.bath')
})

it('calls nothing by a picture that leads to its explanation, nor by how its table sorts', () => {
  const { elements } = parsePage(`- heading "Server settings Documentation" [ref=e1]:
  - text: Server settings
  - link [ref=e2]:
    - /url: ./url.php?url=https%3A%2F%2Fdatabase.example%2Fdoc%2Fsettings
    - img "Documentation"
- text: Collation
- link [ref=e3]:
  - /url: /status
  - img "Failed"
- 'columnheader "Version: No sort applied" [ref=e4]':
  - text: Version
- 'columnheader "Fee: 2027" [ref=e5]'`)
  const [heading, help, status, ...heads] = ['e1', 'e2', 'e3', 'e4', 'e5'].flatMap(
    ref => elements.get(ref) ?? [],
  )
  expect(heading?.name).toBe('Server settings')
  expect([help, status].map(each => each && isHelp(each))).toEqual([true, false])
  expect(heading && shownText(heading)).toBe('Server settings')
  expect(help && shownText(help)).toBe('Documentation')
  expect(heads.map(({ name }) => name)).toEqual(['Version', 'Fee: 2027'])
})
