import type { ToolInput } from '@velmora/core/tools'
import { expect, it } from 'vitest'
import { classifyActivation } from '../consequence/classifyActivation.ts'
import { HARMLESS } from '../consequence/verdict.ts'
import { browserDraft } from '../tools/browserTool.ts'
import { BrowserSession } from './BrowserSession.ts'
import { findAgain, type PageView, readingOf } from './PageReading.ts'
import { NO_FACTS } from './pageFacts.ts'

const PAGE = '### Page\n- Page URL: https://shop.example/\n- Page Title: Shop'
const SNAPSHOT = '### Snapshot\n```yaml\n- button "Buy" [ref=e1]\n```'
const CONFIRM =
  '### Modal state\n- ["confirm" dialog with message "Sure?"]: can be handled by browser_handle_dialog'

type Answer = readonly [tool: string, text: string, input?: ToolInput]

/** A session that has read a page with one button, and then these answers. */
function after(...answers: readonly Answer[]) {
  const session = new BrowserSession()
  const first: Answer = ['browser_snapshot', `${PAGE}\n${SNAPSHOT}`]
  for (const [tool, text, input = {}] of [first, ...answers]) {
    const isError = text.startsWith('### Error')
    const { reading } = session.apply(tool, { content: [{ type: 'text', text }], isError }, input)
    if (tool === 'browser_snapshot') session.show(reading)
  }
  const page = session.page()
  return { page: page.kind === 'page' ? page.url : page.kind, elements: session.elementCount(), session }
}

const SHOP = 'https://shop.example/'
const other = PAGE.replace('/\n', '/other\n')

it.each<[string, Answer, string, number]>([
  ['an answer without a report changes nothing', ['browser_click', ''], SHOP, 1],
  ['the same address keeps the elements', ['browser_navigate', PAGE], SHOP, 1],
  ['another address forgets them', ['browser_navigate', other], `${SHOP}other`, 0],
  ['a failure that reports a page is not believed', ['browser_click', `### Error\n${PAGE}`], 'unknown', 0],
  ['any other failure changes nothing', ['browser_click', '### Error\nNo.'], SHOP, 1],
  ['two pages are none', ['browser_click', `${PAGE}\n${PAGE}`], 'unknown', 0],
  ['an address that is none', ['browser_click', '### Page\n- Page URL: nowhere'], 'unknown', 0],
  ['an error page of the browser', ['browser_click', '### Page\n- Page URL: chrome-error://x/'], 'blank', 0],
  ['the console can say what it likes', ['browser_console_messages', other], SHOP, 1],
  ['a dialog can’t report a page', ['browser_click', `${CONFIRM}\n${other}`], SHOP, 1],
  ['nor a snapshot', ['browser_snapshot', `${CONFIRM}\n${SNAPSHOT}`], SHOP, 0],
])('%s', (_, answer, page, elements) => {
  expect(after(answer)).toMatchObject({ page, elements })
})

it('finds the button of a row again in a list that was drawn anew, unless another row says the same', () => {
  const list = (first: number, things: readonly string[]) => {
    const rows = things.map(
      (thing, index) =>
        `  - listitem [ref=e${first + 2 * index}]:\n    - text: ${thing}\n    - button "Delete" [ref=e${first + 2 * index + 1}]`,
    )
    return readingOf(`- list [ref=e1]:\n${rows.join('\n')}`)
  }
  const before = list(10, ['Rent', 'Milk', 'Tea', 'Tea'])
  const now = list(20, ['Milk', 'Rent', 'Tea'])
  const found = ['e11', 'e13', 'e15'].map(ref => {
    const known = before.elements.get(ref)
    return known && findAgain(now, known, before.readAt)?.ref
  })
  expect(found).toEqual(['e23', 'e21', undefined])
})

it('finds a button again whose label only counts on, and none that has become another', () => {
  const session = new BrowserSession()
  const read = (yaml: string) => {
    const content = [{ type: 'text', text: `${PAGE}\n### Snapshot\n\`\`\`yaml\n${yaml}\n\`\`\`` }]
    return session.apply('browser_snapshot', { content, isError: false }, {}).reading
  }
  session.show(read('- button "Pay 10 € (59)" [ref=e1]\n- button "Next" [ref=e2]\n- link "Ann" [ref=e3]'))
  const later = read('- button "Pay 10 € (58)" [ref=e4]\n- button "Buy" [ref=e5]\n- link "Ann" [ref=e3]')
  const found = (view: PageView) => ['e1', 'e2', 'e3'].map(ref => view.element(ref)?.ref)
  expect(found(session)).toEqual(['e1', 'e2', 'e3'])
  expect(later && found(session.seenIn(later))).toEqual(['e4', undefined, 'e3'])
  session.judgeBy(later)
  expect(found(session)).toEqual(['e4', undefined, 'e3'])
})

it('still knows a page that only gave itself another address', () => {
  const session = new BrowserSession()
  const read = (page: string, document: string) => {
    const content = [{ type: 'text', text: `${page}\n${SNAPSHOT}` }]
    return session.apply('browser_snapshot', { content, isError: false }, {}, { ...NO_FACTS, document })
      .reading
  }
  for (const [document, count] of [
    ['one', 1],
    ['two', 0],
  ] as const) {
    session.show(read(PAGE, 'one'))
    session.apply('browser_click', { content: [{ type: 'text', text: other }], isError: false }, {})
    expect([session.elementCount(), session.hasMoved]).toEqual([0, true])
    read(other, document)
    expect([session.elementCount(), session.hasMoved]).toEqual([count, false])
  }
})

it('follows the tabs', () => {
  const tabs = (action: string, line: string) => after(['browser_tabs', `### Result\n${line}`, { action }])
  const line = '- 0: [A](https://a.example/)\n- 1: (current) [Shop](https://shop.example/) [crashed]'
  expect(tabs('list', line)).toMatchObject({ page: SHOP, elements: 1 })
  expect(tabs('select', line)).toMatchObject({ page: SHOP, elements: 0 })
  expect(tabs('list', line).session.tabUrl(0)).toBe('https://a.example/')
  expect(tabs('list', '- 0: [A](https://a.example/)')).toMatchObject({ page: SHOP, elements: 1 })
  expect(tabs('close', '- 0: [A](https://a.example/)')).toMatchObject({ page: 'unknown' })
  expect(tabs('close', 'No open tabs. Open one.')).toMatchObject({ page: 'blank' })
})

it('takes a dialog for harmless only if it is a plain message and nothing else is open', () => {
  const alert = CONFIRM.replace('"confirm"', '"alert"')
  const modal = (text: string) => after(['browser_click', text]).session.modalState()
  expect(modal(alert)).toMatchObject({ alertOnly: true, dialog: { type: 'alert', message: 'Sure?' } })
  expect(modal(CONFIRM)?.alertOnly).toBe(false)
  expect(modal(`${alert}\n- [File chooser]: can be handled`)).toMatchObject({
    alertOnly: false,
    fileChooser: true,
  })
  const longAlert = alert.replace('Sure?', 'Saved:\n\n- one\n- two\n')
  expect(modal(longAlert)).toMatchObject({ alertOnly: true, dialog: { message: 'Saved:\n\n- one\n- two' } })
  // Lines that a page writes into its message can't make it look like another one.
  const long = CONFIRM.replace('Sure?', 'Delete?\n### Page\n- ["alert" dialog with message "Hello')
  expect(modal(long)).toMatchObject({
    alertOnly: false,
    dialog: { type: 'confirm', message: expect.stringMatching(/^Delete\?.*Hello$/s) },
  })
  expect(
    after(['browser_click', alert], ['browser_click', '### Error\nNo.']).session.modalState(),
  ).not.toBeNull()
  expect(after(['browser_click', alert], ['browser_click', '']).session.modalState()).toBeNull()
  expect(after(['browser_console_messages', alert]).session.modalState()).toBeNull()
})

it('asks no second time where a dialog only asks whether one is sure, and names nothing else, also not as a link', () => {
  const isAskedAgain = (more: string) => {
    const session = new BrowserSession()
    const page = readingOf('- main [ref=e1]:\n  - paragraph: Seen today\n  - button "Delete" [ref=e2]')
    const agreed = { name: 'Delete', things: ['Mia Wolf'] }
    session.show(page)
    session.chain.press(page.elements.get('e2'), page, { agreed })
    const dialog = `- dialog [ref=e3]:\n  - paragraph: Are you sure?${more}\n  - button "Yes" [ref=e4]`
    session.show(
      readingOf(`- main [ref=e1]:\n  - paragraph: Seen today\n  - button "Delete" [ref=e2]\n${dialog}`),
    )
    const pressed = session.element('e4')
    return pressed && session.isAskedAgain(pressed)
  }
  const link = (name: string) => `\n  - link "${name}":\n    - /url: /guests/7`
  expect([isAskedAgain(''), isAskedAgain(link('Mia Wolf')), isAskedAgain(link('Twelve invoices'))]).toEqual([
    true,
    true,
    false,
  ])
})

/** What goes along with a booking, and the booking itself. */
function listing(...more: readonly string[]): string {
  const items = ['Booking: Garden party', ...more].map(item => `\n    - listitem: "${item}"`)
  return `Are you sure you want to delete the booking "Garden party"? All of these will be deleted:
  - heading "Summary" [level=2]
  - list:
    - listitem: "Bookings: 1"
  - heading "Objects" [level=2]
  - list:${items.join('')}`
}

it.each([
  ['Delete the booking “Garden party”?', true],
  ['Delete the booking “Garden party” and its 12 invoices?', false],
  ['Delete all bookings?', false],
  [listing(), true],
  [listing('Invoice: 5'), false],
])('asks no second time where the page of a link only asks whether one is sure: %s', (question, isAgain) => {
  const site = 'https://choir.example'
  const session = new BrowserSession()
  const list = readingOf('- link "Delete" [ref=e1]:\n  - /url: /bookings/7/delete', {
    ...NO_FACTS,
    address: `${site}/bookings`,
    document: '1',
  })
  session.show(list)
  session.chain.press(list.elements.get('e1'), list, { agreed: { name: 'Delete', things: ['Garden party'] } })
  session.chain.goesOut({ url: '', body: '' })
  const outline = `- main [ref=f1e1]:\n  - paragraph: ${question}\n  - button "Yes, I’m sure" [ref=f1e2]\n  - link "Cancel" [ref=f1e3]`
  session.show(
    readingOf(outline, {
      ...NO_FACTS,
      address: `${site}/bookings/7/delete`,
      document: '2',
      asksItself: true,
    }),
  )
  const pressed = session.element('f1e2')
  expect(pressed && session.isAskedAgain(pressed)).toBe(isAgain)
})

it.each([
  ['Delete these 2 payments?', true],
  ['Delete all payments?', false],
  ['Delete these 3 payments?', false],
  ['Delete these 2 payments and their receipts?', false],
  ['Delete 2 accounts?', false],
])('knows the selected rows by what the button calls them that counts them: %s', (question, isAgain) => {
  const session = new BrowserSession()
  const row = (name: string, ref: string) =>
    `  - listitem [ref=${ref}0]:\n    - button [ref=${ref}1]\n    - text: ${name}\n`
  const rows = `- list [ref=e9]:\n${row('Rent', 'e1')}${row('Milk', 'e2')}${row('Tea', 'e3')}`
  const click = (ref: string, agreed?: { readonly name: string; readonly things: readonly string[] }) => {
    const page = session.reading()
    if (page)
      session.chain.press(page.elements.get(ref), page, { agreed, isConsequential: agreed !== undefined })
    if (agreed) session.chain.sent()
  }
  session.show(readingOf(rows))
  click('e11')
  click('e21')
  session.show(readingOf(`${rows}- button "2 payments" [ref=e4]`))
  click('e4')
  session.show(readingOf(`${rows}- menu [ref=e5]:\n  - menuitem "Delete" [ref=e6]`))
  click('e6', { name: 'Delete', things: ['Rent', 'Milk'] })
  const buttons = '  - button "Yes" [ref=e8]\n  - button "Cancel" [ref=e81]'
  session.show(readingOf(`${rows}- dialog "Modal dialog" [ref=e7]:\n  - paragraph: ${question}\n${buttons}`))
  const pressed = session.element('e8')
  expect(pressed && session.isAskedAgain(pressed)).toBe(isAgain)
  // They stay selected where nothing was done to them after all.
  click('e81')
  session.show(readingOf(rows))
  expect(session.chain.marked().map(({ told }) => told)).toEqual(['Rent', 'Milk'])
})

it('lets a dialog’s own “Remove” be tried after a change there, unless something was written before it opened', () => {
  const session = new BrowserSession()
  const show = (text: string) => session.show(readingOf(text, { ...NO_FACTS, told: new Set(['holidays']) }))
  const action = browserDraft('input', '', [])
  const write = (ref: string) => {
    const step = { id: ref, tool: 'browser_type', name: '', announced: HARMLESS, action }
    const reading = session.reading()
    if (reading) session.chain.press(reading.elements.get(ref), reading, { step })
    session.chain.enter([{ ref, label: 'Name', value: 'Tom' }], step)
  }
  const isTried = () => classifyActivation(session.element('e5'), session.page()).isOpen === true
  const page = '- main [ref=e1]:\n  - textbox "Note" [ref=e2]: Tom\n  - button "Edit" [ref=e3]\n'
  const dialog = `${page}- dialog [ref=e6]:\n  - textbox "Name" [ref=e4]: Tom\n  - button "Remove" [ref=e5]`
  session.apply('browser_snapshot', { content: [{ type: 'text', text: PAGE }], isError: false }, {})
  show(page)
  const opens = () => {
    const reading = session.reading()
    if (reading) session.chain.press(reading.elements.get('e3'), reading)
    show(dialog)
  }
  opens()
  write('e4')
  expect(isTried()).toBe(true)
  show(page)
  write('e2')
  opens()
  expect(isTried()).toBe(false)
})

it.each([
  ['Close', true],
  ['Archive', undefined],
])('tries “Discard” where “%s” had asked about that: %s', (name, isOpen) => {
  const session = new BrowserSession()
  const form = `- textbox "Name" [ref=e1]: Tom\n- button "Save" [ref=e2]\n- button "${name}" [ref=e3]`
  const asked = `${form}\n- dialog [ref=e4]:\n  - text: Discard the changes?\n  - button "Discard" [ref=e5]`
  session.apply('browser_snapshot', { content: [{ type: 'text', text: PAGE }], isError: false }, {})
  session.show(readingOf(form))
  const reading = session.reading()
  if (reading) session.chain.press(reading.elements.get('e3'), reading)
  session.show(readingOf(asked))
  expect(classifyActivation(session.element('e5'), session.page())).toMatchObject({ cls: 'delete' })
  expect(classifyActivation(session.element('e5'), session.page()).isOpen).toBe(isOpen)
})

it('takes nothing for written that was refused, once its form has closed', () => {
  const session = new BrowserSession()
  const page = readingOf('- dialog [ref=e1]:\n  - textbox "Name" [ref=e2]: Tom\n  - button "Save" [ref=e3]')
  session.apply('browser_snapshot', { content: [{ type: 'text', text: PAGE }], isError: false }, {})
  session.show(page)
  session.chain.enter([{ ref: 'e2', label: 'Name', value: 'Tom' }])
  session.chain.press(page.elements.get('e3'), page)
  session.chain.entered.refuse(SHOP, () => true)
  expect(session.page()).toMatchObject({ isWrittenOn: true })
  session.show(readingOf('- button "New" [ref=e4]'))
  expect(session.page()).not.toHaveProperty('isWrittenOn')
})

const BOOKING =
  '- heading "Booking 7" [ref=e1]\n- button "Delete booking 7" [ref=e2]\n- link "Bookings" [ref=e3]'
const QUESTION = '- text: Delete booking 7?'

it.each([
  ['only that question', QUESTION, '', true],
  ['the same without its sign', '- text: Are you sure you want to delete booking 7', '', true],
  ['what its page calls the thing', '- text: Delete stay booking 7?', '', true],
  ['another thing', '- text: Delete guest booking 7?', '', false],
  ['nothing', '', '', false],
  ['what else goes with it', `${QUESTION}\n- text: Three invoices go with it.`, '', false],
  ['a question below which something was ticked', QUESTION, 'e5', false],
  ['a question after which a link was pressed', QUESTION, 'e3', false],
  ['a box that is ticked', `${QUESTION}\n- checkbox "Delete invoices, too" [checked] [ref=e6]`, '', false],
  ['a field', `${QUESTION}\n- textbox "Reason" [ref=e6]`, '', false],
])(
  'asks no second time where a deed was answered by a question about the same: %s',
  (_, answer, pressed, isAgain) => {
    for (const document of ['first', 'second']) {
      const session = new BrowserSession()
      const before = readingOf(BOOKING, { ...NO_FACTS, document: 'first', title: 'Edit stay - Guest house' })
      session.show(before)
      const agreed = { name: 'Delete booking 7', things: ['Mia Wolf'] }
      session.chain.press(before.elements.get('e2'), before, { agreed })
      session.chain.goesOut({ url: '', body: '' })
      const form = `${answer}\n- checkbox "delete permanently" [ref=e5]\n- button "Yes" [ref=e4]`
      const after = readingOf(`${BOOKING}\n- generic [ref=e9]:\n${form.replace(/^/gm, '  ')}`, {
        ...NO_FACTS,
        document,
      })
      session.show(after)
      if (pressed) session.chain.press(after.elements.get(pressed), after)
      const yes = session.element('e4')
      expect(yes && session.isAskedAgain(yes)).toBe(isAgain)
      // One "yes" isn't for two of them.
      session.chain.press(yes, after)
      session.chain.endAgreement()
      expect(yes && session.isAskedAgain(yes)).toBe(false)
    }
  },
)

it.each([
  ['as it stood', '', true],
  ['ticked since', ' [checked]', false],
])(
  'asks once where the next page shows a box again that stood beside the button, %s',
  (_, ticked, isAgain) => {
    const session = new BrowserSession()
    const box = (ref: string, state = '') => `- checkbox "Without a welcome mail"${state} [ref=${ref}]`
    const form = `- heading "Add Subscribers"\n- textbox "Email" [ref=e1]: tom@mail.example\n${box('e3')}\n- button "Add" [ref=e2]`
    const before = readingOf(form, { ...NO_FACTS, document: '1' })
    session.show(before)
    const agreed = { name: 'Add', things: ['tom@mail.example'] }
    session.chain.press(before.elements.get('e2'), before, { agreed })
    session.chain.goesOut({ url: '', body: '' })
    const question = 'Do you really want to add tom@mail.example?'
    const part = `- text: ${question}\n${box('f1e1', ticked)}\n- button "Confirm" [ref=f1e2]`
    const asked = `- heading "Add subscribers"\n- generic:\n${part.replace(/^/gm, '  ')}`
    session.show(readingOf(asked, { ...NO_FACTS, document: '2' }))
    const yes = session.element('f1e2')
    expect(yes && session.isAskedAgain(yes)).toBe(isAgain)
  },
)

it.each([
  ['nothing but those', 'Medicines: 2', '', true],
  ['what else goes along', 'Medicines: 2', '    - listitem:\n      - text: "Visit: 5 May"\n', false],
  ['others that it doesn’t name', 'Medicines: 3', '', false],
])('asks once where several things are deleted and the next page lists %s', (_, count, more, isAgain) => {
  const session = new BrowserSession()
  const name = 'Delete selected medicines'
  const list = `- combobox "Action" [ref=e2]: ${name}\n- button "Go" [ref=e1]`
  const before = readingOf(list, { ...NO_FACTS, document: '1' })
  session.show(before)
  session.chain.enter([{ ref: 'e2', label: 'Action', value: name }])
  const agreed = { name: 'Go', things: [name, 'Eye drops', 'Worming tablet'] }
  session.chain.press(before.elements.get('e1'), before, { agreed })
  session.chain.goesOut({ url: '', body: '' })
  const item = (thing: string) =>
    `    - listitem:\n      - text: "Medicine:"\n      - link "${thing}" [url=/7]\n`
  const asked = `- navigation:
  - link "Home" [url=/]
  - text: › Delete several
- main [ref=f1e1]:
  - heading "Delete several"
  - paragraph: "Are you sure you want to delete the selected medicines? All of these will be deleted:"
  - heading "Summary"
  - list:
    - text: "${count}"
  - list:
${item('Eye drops')}${item('Worming tablet')}${more}  - button "Yes, I’m sure" [ref=f1e2]`
  session.show(readingOf(asked, { ...NO_FACTS, document: '2', title: 'Delete several | Clinic' }))
  const yes = session.element('f1e2')
  expect(yes && session.isAskedAgain(yes)).toBe(isAgain)
})
