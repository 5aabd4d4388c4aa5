import type { ToolInput } from '@velmora/core/tools'
import { isRecord } from '@velmora/ground'
import { expect, it } from 'vitest'
import { verdictOf } from '../consequence/verdict.ts'
import { parsePage } from '../session/ariaSnapshot.ts'
import { BrowserSession } from '../session/BrowserSession.ts'
import { isPressedByCells } from '../session/cells.ts'
import { readingOf } from '../session/PageReading.ts'
import { NO_FACTS } from '../session/pageFacts.ts'
import { createBrowserMappings } from './createBrowserMappings.ts'
import { pageOutline } from './pageOutline.ts'

const SHOP = `### Page
- Page URL: https://shop.example/
### Snapshot
\`\`\`yaml
- button "Place order" [ref=e1]
- textbox "Password" [ref=e2]
- textbox "Name" [ref=e3]
\`\`\``

function open(text = SHOP) {
  const session = new BrowserSession()
  const setting = {
    session,
    profileDir: '/profile',
    outputDir: '/out',
    navigationTimeoutMs: 30_000,
    actionTimeoutMs: 10_000,
  }
  const mappings = createBrowserMappings(setting)
  const tool = (name: string) => {
    const mapping = mappings.find(each => each.name === `browser_${name}`)
    if (!mapping) throw new Error(`There is no tool ${name}.`)
    return mapping
  }
  const answer = (name: string, answerText: string, input: ToolInput = {}) => {
    const isError = answerText.startsWith('### Error')
    return tool(name).fromServerResult({ content: [{ type: 'text', text: answerText }], isError }, input)
  }
  if (text) answer('snapshot', text)
  const classify = (name: string, input: ToolInput) => {
    const { summary, targets, class: cls } = tool(name).classify(input)
    return { cls, summary, targets: targets.map(({ kind, value }) => (kind === 'text' ? value : kind)) }
  }
  return { session, mappings, tool, answer, classify }
}

it('knows what a choice in a list takes the place of', () => {
  const list = '- combobox "Theme" [ref=e9]:\n  - option "Light" [selected]\n  - option "Dark"'
  const { session, tool } = open(SHOP.replace('- button', `${list}\n- button`))
  const entries = tool('select_option').acting?.enters?.({ ref: 'e9', values: ['Dark'] }, session)
  expect(entries).toMatchObject([{ label: 'Theme', value: 'Dark', before: 'Light' }])
})

it('names a list without a label by what it shows', () => {
  const list = '- combobox [ref=e9]:\n  - option "Maintenance" [selected]\n  - option "Print test page"'
  const { classify } = open(SHOP.replace('- button', `${list}\n- button`))
  const { summary } = classify('select_option', { ref: 'e9', values: ['Print test page'] })
  expect(summary).toContain('Choose "Print test page" in combobox "Maintenance"')
})

it('judges a tried step by what the page turned out to do for it', () => {
  const { session, tool, classify } = open(SHOP.replace('Place order', 'Apply'))
  const click = { ref: 'e1' }
  const step = tool('click').stepOf(click, session)
  session.noteFound(step, verdictOf('delete'))
  // What else the page wants to send after the user's "yes" doesn't change what they have agreed to.
  session.noteFound(step)
  const summary = 'Click button "Apply" on shop.example (deletes or cancels something)'
  expect(classify('click', click)).toMatchObject({ cls: 'delete', summary })
  // Of the next thing, "Apply" may do something else.
  session.forgetTried('another step')
  expect(classify('click', click).cls).toBe('input')
})

it.each([
  ['click', 'e1', 'communicate'],
  ['click', 'e2', 'communicate'],
  ['click', 'e3', 'input'],
  ['click', 'e4', 'input'],
  ['click', 'e7', 'input'],
  ['click', 'e10', 'input'],
  ['type', 'e5', 'input'],
  ['type', 'e8', 'communicate'],
  ['click', 'e11', 'communicate'],
  ['click', 'e12', 'communicate'],
  ['click', 'e13', 'input'],
  ['click', 'e14', 'input'],
  ['click', 'e15', 'communicate'],
  ['click', 'e16', 'input'],
  ['click', 'e17', 'communicate'],
  ['click', 'e18', 'communicate'],
])('asks in a program that keeps its data in the browser before a %s on %s: %s', (name, ref, cls) => {
  const outline = `- generic:
  - button "Copy last month’s budget" [ref=e1]
  - generic:
    - button [ref=e2]
    - generic [ref=e3]: "400.00"
    - gridcell "General" [ref=e10]
  - generic:
    - textbox "Amount" [ref=e5]: "50"
    - combobox [expanded]:
      - textbox "To" [ref=e6]: Gi
    - generic:
      - button "Cancel" [ref=e4]
      - button "Transfer" [ref=e9]
      - button "Add" [ref=e18]
  - listbox:
    - option "Gift 24.51" [ref=e7]
  - generic:
    - textbox [ref=e8]: Savings
    - button "4,118.83"
  - generic:
    - textbox "Filter schedules…"
    - button "Add new schedule" [ref=e11]
  - button "Start over" [ref=e12]
  - link "Mia Wolf" [ref=e16]:
    - /url: "#Mia%20Wolf"
  - link "Start over" [ref=e17]:
    - /url: "#start-over"
  - list:
    - listitem:
      - text: Kroger
      - checkbox [ref=e13]
      - button [ref=e14] [box=9,9,12,12]
      - button [ref=e15] [box=99,9,12,12]
    - listitem:
      - text: Publix
      - checkbox
      - button
      - button`
  const { session, classify } = open()
  session.show(readingOf(outline, { ...NO_FACTS, databases: ['money'], boxes: ['9,9,12,12'] }))
  expect(classify(name, { ref, text: 'Holidays' }).cls).toBe(cls)
})

it('tries a button though its site has left a database behind, with which nobody works', () => {
  const { session, classify } = open()
  const judge = (keeper: 'opener' | 'nobody') => {
    session.show(readingOf('- button "Rows" [ref=e1]', { ...NO_FACTS, databases: ['map'], keeper }))
    return classify('click', { ref: 'e1' }).cls
  }
  expect([judge('opener'), judge('nobody')]).toEqual(['communicate', 'input'])
})

it('opens an address that only one of several links to it calls a deletion', () => {
  const { session, classify } = open()
  const link = (name: string, at: number) =>
    `- link "${name}" [ref=e${at}]:\n  - /url: https://shop.example/review/choir`
  const judge = (...names: readonly string[]) => {
    session.show(readingOf(names.map(link).join('\n')))
    return classify('navigate', { url: 'https://shop.example/review/choir' }).cls
  }
  expect([judge('Delete members'), judge('7 members', 'All members')]).toEqual(['delete', 'navigate'])
})

it.each([
  ['by the text before it', '- generic:\n  - text: "Subject:"\n  - textbox [ref=e1]: Milk', '"Subject"'],
  ['by what it holds', '- textbox [ref=e1]: Milk', '"Milk"'],
  ['nothing, where it holds a secret', '- textbox [secret] [ref=e1]: Milk', 'e1 (no label)'],
])('calls a field %s', (_, page, called) => {
  const { session, classify } = open()
  session.show(readingOf(page))
  const { summary } = classify('type', { ref: 'e1', text: 'Tea' })
  expect(summary).toContain(`into textbox ${called} on`)
})

it('offers seventeen tools, each with the time that its step may need', () => {
  const seconds = open().mappings.map(({ timeoutMs }) => timeoutMs / 1_000)
  expect(seconds).toEqual([50, 50, 20, 30, 15, 65, 50, 35, 40, 60, 35, 25, 35, 35, 35, 35, 60])
})

it.each<[string, ToolInput, string, string, readonly string[]]>([
  [
    'click',
    { ref: 'e1', element: 'Cancel' },
    'purchase',
    'Click button "Place order" on shop.example (spends money or commits to a purchase)',
    ['url', 'button "Place order"'],
  ],
  [
    'click',
    { ref: 'e7', button: 'right' },
    'communicate',
    'Right-click element e7 on shop.example (the element is not in the latest page snapshot)',
    ['url', 'element e7 (not in the latest snapshot)'],
  ],
  [
    'type',
    { ref: 'e2', text: 'päss👍' },
    'credential',
    'Type hidden text into textbox "Password" on shop.example (enters a password, code or card detail)',
    ['url', 'textbox "Password"', '•••••• (5 characters, hidden)'],
  ],
  [
    'fill_form',
    {
      fields: [
        { ref: 'e2', type: 'textbox', value: 'abc' },
        { ref: 'e3', type: 'textbox', value: 'Ann' },
      ],
    },
    'credential',
    'Fill 2 form fields on shop.example (enters a password, code or card detail)',
    ['url', 'textbox "Password" = •••••• (3 characters, hidden)', 'textbox "Name" = Ann'],
  ],
  ['wait_for', {}, 'observe', 'Wait for 0 seconds on shop.example', ['url']],
  ['press_key', { key: '"' }, 'input', 'Press "\\"" on shop.example', ['url', 'key "\\""']],
  [
    'file_upload',
    { paths: ['/a/report.pdf'] },
    'communicate',
    'Upload report.pdf to shop.example (sends local files to the site)',
    ['url', 'path'],
  ],
  ['file_upload', {}, 'input', 'Cancel the file chooser on shop.example', ['url']],
  ['pdf_save', {}, 'write_local', 'Save the page on shop.example as a PDF in /out', ['url', 'path']],
  ['tabs', { action: 'select', index: 3 }, 'navigate', 'Switch to tab 3', []],
])('says what %s %j would do', (name, input, cls, summary, targets) => {
  const action = open().classify(name, input)
  expect(action).toMatchObject({ cls, targets })
  expect(action.summary).toContain(summary)
})

it('names a field without a name by what it holds, in one line', () => {
  const text = SHOP.replace('"Name" [ref=e3]', String.raw`[ref=e3]: "Dear Ben,\nthe train leaves at 8:40"`)
  expect(open(text).classify('type', { ref: 'e3', text: 'Hi' }).summary).toBe(
    'Type "Hi" into textbox "Dear Ben, the train leaves at 8:40" on shop.example',
  )
})

it('lets only a plain message be accepted unasked', () => {
  const { answer, classify } = open()
  const show = (type: string) =>
    answer(
      'click',
      `### Modal state\n- ["${type}" dialog with message "Really?"]: can be handled by browser_handle_dialog`,
    )
  show('alert')
  expect(classify('handle_dialog', { accept: true }).cls).toBe('input')
  expect(classify('handle_dialog', { accept: true, promptText: 'a' }).cls).toBe('communicate')
  show('confirm')
  expect(classify('handle_dialog', { accept: false })).toMatchObject({
    cls: 'input',
    summary: 'Dismiss "Really?" on shop.example',
  })
  expect(classify('handle_dialog', { accept: true })).toEqual({
    cls: 'communicate',
    summary: 'Accept the "confirm" dialog on shop.example (accepting it can confirm an action)',
    targets: ['url', 'confirm dialog: "Really?"'],
  })
})

it('opens an address without a question where the site’s other links show that it only leads to something', () => {
  const link = (name: string, url: string) => `- link "${name}" [ref=e${name.length}]:\n  - /url: ${url}`
  const links = [link('Ben', '/?action=normal&get=3'), link('Clara', '/?action=normal&get=4')].join('\n')
  const opening = (text?: string) =>
    open(text).classify('navigate', { url: 'https://shop.example/?action=normal&get=3' }).cls
  expect(opening()).toBe('communicate')
  expect(opening(SHOP.replace('- button', `${links}\n- button`))).toBe('navigate')
})

it('opens an address without a question where only the menus of several pages have a link of that name', () => {
  const menuOf = (project: string) => {
    const link = (name: string, ref: string) =>
      `- link "${name}" [ref=${ref}]:\n  - /url: /projects/${project}/${name.toLowerCase()}`
    const menu = [link('New', 'e8'), link('Wiki', 'e9')].join('\n')
    return SHOP.replace('example/', `example/projects/${project}`).replace('- button', `${menu}\n- button`)
  }
  const { answer, classify } = open(menuOf('garden'))
  answer('navigate', menuOf('fair'))
  const opening = (project: string) =>
    classify('navigate', { url: `https://shop.example/projects/${project}/wiki` }).cls
  expect(['garden', 'fair', 'lake'].map(opening)).toEqual(['navigate', 'navigate', 'navigate'])
})

it('takes nothing of a link that sends a form for what opening its address does', () => {
  const opening = (flags: string) => {
    const link = `- link "Delete" [ref=e9]${flags}:\n  - /url: /projects/fair`
    const { classify } = open(SHOP.replace('- button', `${link}\n- button`))
    return classify('navigate', { url: 'https://shop.example/projects/fair' }).cls
  }
  expect([opening(''), opening(' [posts]')]).toEqual(['delete', 'navigate'])
})

it('judges an address like the link that led there', () => {
  const { answer, classify } = open(
    SHOP.replace('```yaml', '```yaml\n- link "Unsubscribe" [ref=e9]:\n  - /url: /n/7'),
  )
  answer('navigate', page('https://other.example/'))
  const opening = (url: string) => [
    classify('navigate', { url }).cls,
    classify('tabs', { action: 'new', url }).cls,
  ]
  expect(opening('shop.example/n/7')).toEqual(['communicate', 'communicate'])
  expect(opening('shop.example/n/8')).toEqual(['navigate', 'navigate'])
  expect(opening('shop.example/account/delete')).toEqual(['delete', 'delete'])
  expect(opening('search.example/?q=delete')).toEqual(['navigate', 'navigate'])
})

it('gives the server what it understands, and only what was said', () => {
  const { tool } = open()
  const args = (name: string, input: ToolInput) => tool(name).toServerArgs(input)
  expect(args('click', { ref: 'e1', element: 'x', doubleClick: false, modifiers: [] })).toEqual({
    target: 'aria-ref=e1',
  })
  expect(args('take_screenshot', { fullPage: false })).toEqual({ scale: 'css', fullPage: false })
  expect(args('tabs', { action: 'list', url: 'https://a.example' })).toEqual({ action: 'list' })
})

const page = (url: string, status = '') =>
  `### Page\n- Page URL: ${url}${status && `\n- HTTP status: ${status}`}`

it.each([
  [page('https://shop.example/a'), true, 'The open page is on shop.example, the requested site.'],
  [page('https://www.shop.example/'), true, 'after a redirect from shop.example (the same site).'],
  [page('https://other.example/'), false, 'The site redirected from shop.example to other.example'],
  [page('https://shop.example/', '503 Busy'), false, 'shop.example answered with HTTP 503.'],
  [page('about:blank'), false, 'The browser shows a blank page, not the requested address.'],
])('checks which page opened: %j', (answerText, passed, detail) => {
  const result = open('').answer('navigate', answerText, { url: 'shop.example' })
  expect(result?.verification).toMatchObject({ passed, method: 'final-url' })
  expect(result?.verification?.detail).toContain(detail)
})

it.each([
  ['["beforeunload" dialog with message ""]: can be handled by browser_handle_dialog', true],
  ['["alert" dialog with message "Hello"]: can be handled by browser_handle_dialog', false],
  ['[File chooser]: can be handled by browser_file_upload', false],
])('takes no page for opened while the one before shows %s', (asked, ok) => {
  const result = open().answer('navigate', `### Modal state\n- ${asked}`, { url: 'shop.example/cart' })
  expect(result?.verification).toBeUndefined()
  expect(result?.ok).toBe(ok)
})

it.each([
  [
    "Chromium distribution 'chrome' is not found at /opt",
    'The browser Velmora is set to use (chrome) is not',
  ],
  ['Browser "msedge" is not installed; expected', 'The browser Velmora is set to use (msedge) is not'],
  ['Timeout 400ms exceeded.\n - element is outside of the viewport', 'The element is out of sight.'],
  [
    'Timeout 700ms exceeded.\n - element is not enabled',
    'The element is greyed out, so nothing was pressed.',
  ],
  ['Timeout 400ms exceeded.', 'The browser gave up waiting after 1 seconds.'],
  ['\u001b[2mRef f1e5 not\u001b[22m found', 'Element f1e5 is not in the current page snapshot.'],
  ['net::ERR_NAME_NOT_RESOLVED at', 'The page could not be loaded (ERR_NAME_NOT_RESOLVED).'],
  [
    'Odd.\n### Result\nTimeout 9000ms exceeded',
    'The browser reported an error; the details are in the result.',
  ],
])('explains the failure "%s"', (failure, sentence) => {
  const result = open().answer('click', `### Error\n${failure}`)
  expect(result).toMatchObject({ ok: false, sideEffect: 'none', untrusted: true })
  expect(result?.error).toContain(sentence)
})

/** What the model gets to read of a page, line by line. */
function shown(lines: readonly string[], wish: ToolInput = {}) {
  const { answer, classify } = open('')
  const result = answer('snapshot', `### Snapshot\n\`\`\`yaml\n${lines.join('\n')}\n\`\`\``, wish)
  const text = result.content.map(part => (part.type === 'text' ? part.text : '')).join('\n')
  return { lines: text.split('\n').slice(2, -1), result, classify }
}

it('shows a page without the places of its elements and without passwords', () => {
  const page = shown([
    '- textbox "Password [ref=e3]:" [ref=e1] [box=8,8.5,100,20]: hunter22',
    '- textbox "Security code" [ref=e2]:',
    '  - /placeholder: Three digits',
    '  - text: "123"',
    '- generic [ref=e4]:',
    '  - text: Name',
    '  - textbox "Name" [ref=e3]: Ann',
  ])
  expect(page.lines).toEqual([
    '- textbox "Password [ref=e3]:" [ref=e1]: ••••••',
    '- textbox "Security code" [ref=e2] [placeholder="Three digits"]: ••••••',
    '- textbox "Name" [ref=e3]: Ann',
  ])
})

it('shortens the rows of a long page before it leaves any out, and says how to read on', () => {
  const rows = (count: number) =>
    Array.from({ length: count }, (_, row) => [
      `  - row [ref=e${row}0]:`,
      `    - cell [ref=e${row}1]: ${`Article ${row} about birds. `.repeat(5)}`,
      `    - cell [ref=e${row}3]: ${row}`,
      `    - link "Edit" [ref=e${row}2]:`,
      `      - /url: /edit/${row}`,
    ]).flat()
  const page = (count: number, wish?: ToolInput) => shown(['- table [ref=e1]:', ...rows(count)], wish).lines
  expect(page(20)).toContain('    - link "Edit" [ref=e192] [url=/edit/19]')
  const long = page(130).join('\n')
  expect(long).toMatch(/row \[ref=e1290\]: Article 129 .* \| 129/)
  expect(long).toContain('pass the ref of one to see all of it')
  const part = page(900)
  const after = /with after "(\w+)"/.exec(part.at(-1) ?? '')?.[1]
  const rest = page(900, { after })
  expect(part.at(-3)).toContain(`[ref=${after}]`)
  expect(rest[0]).toContain(`[ref=e${Number(after?.slice(1, -1)) + 1}0]`)

  // Nothing else on the page can be pressed before it is answered.
  const question = ['- generic [ref=e2]:', '  - dialog [ref=e3]:', '    - button "Keep" [ref=e4]']
  const asking = (wish?: ToolInput) => shown(['- table [ref=e1]:', ...rows(900), ...question], wish).lines
  expect(asking().slice(0, 2)).toEqual(['- dialog [ref=e3]:', '  - button "Keep" [ref=e4]'])
  expect(asking({ after: 'e8990' }).join()).not.toContain('Keep')
})

it('tells what brings the rows of a list that are not drawn yet, where the list is shown', () => {
  const page = [
    '- heading "Bookings" [ref=e1] [box=0,0,400,20]',
    '- list [ref=e2] [box=0,20,400,300]:',
    '  - generic [ref=e3] [box=0,20,380,30]: Rent',
    '  - generic [ref=e4] [box=0,290,380,30]: Trams',
  ]
  // The outline has no name for the last row itself.
  const drawnRows = [{ first: [], last: ['0,290,400,30', '0,290,380,30'] }]
  const reading = readingOf(page.join('\n'), { ...NO_FACTS, drawnRows })
  expect(pageOutline(reading, {}, 1000)).toMatch(
    /Trams\n# A list shows only the rows in sight: hover over e4 for the next ones, then take a new snapshot\.$/,
  )
  expect(pageOutline(reading, { ref: 'e1' }, 1000)).toBe('- heading "Bookings" [ref=e1]')
})

it('keeps the rows of a long page apart where its parts stand side by side like rows, with their boxes', () => {
  const rows = Array.from({ length: 125 }, (_, row) => [
    `    - row [ref=e${row}0]:`,
    `      - checkbox [ref=e${row}1]`,
    `      - cell [ref=e${row}2]: ${`Booking ${row} of Mia. `.repeat(5)}`,
    `      - link "Delete" [ref=e${row}3]:`,
    `        - /url: /delete/${row}`,
  ]).flat()
  const parts = ['Menu', 'Path', 'Search', 'Help'].map(name => `- generic [ref=e${name.length}]: ${name}`)
  const { lines } = shown([...parts, '- generic [ref=e9]:', '  - table [ref=e8]:', ...rows])
  const row = lines.find(line => line.includes('Booking 7 '))
  expect(row).toMatch(
    /^ *- row \[ref=e70\]: checkbox \[ref=e71\] \| Booking 7 .* \| link "Delete" \[ref=e73\]$/,
  )
})

it('leaves out boxes that hold nothing but empty ones, and says of a blank page that it is one', () => {
  const boxes = ['  - generic [ref=e1]:', '    - generic [ref=e2]:', '      - generic [ref=e3]: \ue123']
  const page = ['- main [ref=e4]:', ...boxes, '  - button "Save" [ref=e5]']
  expect(shown(page).lines).toEqual(['- main [ref=e4]:', '  - button "Save" [ref=e5]'])
  expect(shown([]).lines.join()).toContain('The page shows nothing yet.')
})

it('leaves out the many buttons of a menu that waits far beside the window, and nothing else there', () => {
  const far = '[box=-99999,8,1,1]'
  const page = [
    '- main:',
    `  - generic [ref=e1] ${far}:`,
    ...[...'©®™§¶†‡×÷±¼½¾'].map((sign, index) => `    - button "${sign}" [ref=e${index + 10}] ${far}`),
    `  - button "Archive" [ref=e2] ${far}`,
    `  - generic [ref=e3] ${far}: Saved.`,
    `  - textbox "To" [ref=e4] ${far}`,
    '  - button "Send" [ref=e5] [box=8,8,90,20]',
  ]
  const { lines } = shown(page)
  expect(lines.join()).toMatch(/^(?!.*©).*"Archive".*Saved\..*"To".*"Send"/)
})

it('shows a row of a plain table in one line, with its empty cells', () => {
  const table = [
    '- row "4 Ben" [ref=e1]:',
    '  - cell "4" [ref=e2]',
    '  - cell [ref=e3]',
    '  - cell "Ben" [ref=e4]',
  ]
  expect(shown(table).lines).toEqual(['- row [ref=e1]: 4 |  | Ben'])
})

it('lets the days of a calendar be pressed one by one, and a mail as a whole', async () => {
  const row = (ref: string, flag: string, ...cells: readonly string[]) => [
    `- row [ref=${ref}]${flag}:`,
    ...cells.map((cell, index) => `  - cell "${cell}" [ref=${ref}${index}]`),
  ]
  const week = row('e1', '', '29', '30', '31', '1', '2')
  const mail = row('e2', ' [cursor=pointer]', 'Ben', 'Photos', 'Monday')
  expect(shown([...week, ...mail]).lines).toEqual([
    '- row [ref=e1]: 29 [ref=e10] | 30 [ref=e11] | 31 [ref=e12] | 1 [ref=e13] | 2 [ref=e14]',
    '- row [ref=e2]: Ben | Photos | Monday',
  ])
  const root = parsePage([...week, ...mail].join('\n')).elements
  expect(['e1', 'e2', 'e10'].map(ref => root.get(ref)).map(each => each && isPressedByCells(each))).toEqual([
    true,
    false,
    false,
  ])
})

it('shows no password in the log of a step that failed', () => {
  const log = (old: string, entered: string) => `### Error
Timeout 1000ms exceeded.
    - locator resolved to <input disabled value="${old}" type="password"/>
    - fill("${entered}")
  - attempting fill action`
  const result = open().answer('type', log('letmein', 'hunter\n"22")'), { ref: 'e2', text: '' })
  expect(result?.content).toEqual([{ type: 'text', text: log('••••••', '••••••') }])
})

it('shows no more of a page than was asked for, and judges a click by all of it', () => {
  const page = [
    '- article "Red shoes" [ref=e1] [box=0,0,9,9]:',
    '  - link "Size" [ref=e2]:',
    '    - /url: /size',
  ]
  const inside = ['    - button "Buy now" [ref=e3] [box=0,0,9,9]', '- button "Next" [ref=e4]']
  const { lines, classify } = shown([...page, ...inside], { ref: 'e1', depth: 1 })
  expect(lines).toEqual(['- article "Red shoes" [ref=e1]:', '  - link "Size" [ref=e2] [url=/size]'])
  expect(classify('click', { ref: 'e1' }).cls).toBe('purchase')
  expect(classify('click', { ref: 'e4' }).cls).toBe('input')
  expect(shown(page, { ref: 'e9' }).result.error).toContain('The page no longer has this element.')
})

it('names the file that a step wrote', () => {
  const result = open().answer('take_screenshot', '### Result\n- [Screenshot](./page.png)')
  expect(isRecord(result?.data) && result.data.file).toBe('/out/page.png')
})
