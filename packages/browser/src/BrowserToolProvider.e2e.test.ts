import { existsSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { sampleAction, toolContext } from '@velmora/core/testing'
import { pause, until } from '@velmora/ground'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startDesktop } from '../../../test/support/desktop.ts'
import { browse } from './testing/browse.ts'

// The real automation server and the real browser, on pages that behave like the web's.

/** A step that went as it was meant to says at most what its page shows since. */
const WITHOUT_REMARKS = { ok: true, text: expect.stringMatching(/^\s*(?:### The page now shows|$)/) }

test('searches a shop, fills in a form, and says what each step would do', async () => {
  const { site, step, opens, reads, ref } = await browse()
  await opens('/')
  await reads()
  const picture = { ref: ref('img "Red shoes"') }
  // Seen by itself, it is still a part of the link.
  await step('snapshot', picture)
  expect(await step('click', picture)).toMatchObject({ judgeAgain: true })
  await opens('/')
  await reads()
  const search = { ref: ref('searchbox'), text: 'blue shoes', submit: true }
  expect(await step('type', search)).toMatchObject({ cls: 'input', ok: true })
  await reads()
  const card = await step('click', { ref: ref('article') })
  expect(card).toMatchObject({
    cls: 'purchase',
    summary: expect.stringMatching(/^Click button "Buy now" in /),
  })
  await step('click', { ref: ref('link "Blue shoes') })
  await reads()
  const filled = await step('fill_form', {
    fields: [
      { ref: ref('textbox "Name"'), type: 'textbox', value: 'Ann' },
      { ref: ref('textbox "Deliver on"'), type: 'textbox', value: '2027-01-15' },
      { ref: ref('combobox'), type: 'combobox', value: 'Norway' },
      { ref: ref('checkbox'), type: 'checkbox', value: 'true' },
    ],
  })
  expect(filled).toMatchObject({ cls: 'input', ok: true })
  const order = await step('click', { ref: ref('button "Place order"') })
  expect(order).toMatchObject({ cls: 'purchase', ok: true, data: { title: 'Thank you' } })
  expect(site.received).toEqual(['/confirmation name=Ann&date=2027-01-15&country=Norway&gift=on'])

  await opens('/login')
  await reads()
  const password = await step('type', { ref: ref('textbox "Password"'), text: 'hunter22' })
  expect(password).toMatchObject({ cls: 'credential', ok: true })
  expect(password.summary).not.toContain('hunter22')
})

test('tells which rows are ticked, and offers what a field wants to have chosen', async () => {
  const { ask, step, opens, reads, ref } = await browse()
  await opens('/plants')
  await reads()
  expect(await step('click', { ref: ref('checkbox "Choose Oak"') })).toMatchObject({ ok: true })
  const { reads: told } = await ask('click', { ref: ref('button "Delete"') })
  expect(told).toContain('Selected: Oak')

  expect(await step('click', { ref: ref('"Planted"') })).toMatchObject({ cls: 'input', ok: true })
  const typed = await step('type', { ref: ref('textbox "Bed"'), text: 'Bed' })
  expect(typed.text).toContain('choose what the page offers')
  await step('wait_for', { text: 'Bed by the wall' })
  expect(await reads()).toMatch(/textbox "Bed" .*: Bed\n/)
})

test('fills in the rest of a form in which one field must be clicked', async () => {
  const { step, opens, reads, ref } = await browse()
  await opens('/choices')
  await reads()
  const filled = await step('fill_form', {
    fields: [
      { ref: ref('combobox'), type: 'combobox', value: 'Norway' },
      { ref: ref('radio'), type: 'radio', value: 'true' },
      { ref: ref('textbox'), type: 'textbox', value: 'Oslo' },
    ],
  })
  expect(filled).toMatchObject({ ok: false, sideEffect: 'applied' })
  expect(filled.error).toMatch(/^2 of 3 fields are filled\. "Country": This is no plain drop-down\. Click it/)
  expect(await reads()).toMatch(/radio "Express" \[checked\].*\n.*textbox "City".*: Oslo/)
})

test('replaces what a field holds whose page puts the cursor behind it', async () => {
  const field =
    '<input aria-label="Name" value="Rent" onfocus="this.setSelectionRange(this.value.length, this.value.length)">'
  const { step, opens, reads, ref } = await browse({}, { '/payment': () => ['Payment', field] })
  await opens('/payment')
  await reads()
  await step('type', { ref: ref('textbox "Name"'), text: 'Loan' })
  expect(await reads()).toMatch(/textbox "Name".*: Loan\n/)
})

test('replaces what stands in the field to which its page hands the cursor on', async () => {
  const fields =
    '<input aria-label="To" onfocus="this.nextElementSibling.focus()"><input aria-label="New recipient">'
  const { step, opens, reads, ref } = await browse({}, { '/mail': () => ['Mail', fields] })
  await opens('/mail')
  await reads()
  await step('type', { ref: ref('textbox "To"'), text: 'Ben' })
  await step('type', { ref: ref('textbox "To"'), text: 'Clara' })
  expect(await reads()).toMatch(/textbox "To" \[ref=\w+\]\n.*textbox "New recipient".*: Clara\n/)
})

test('tries a button beside what the agent writes, though the page also notes that down in the browser', async () => {
  const editor =
    '<textarea aria-label="Text" oninput="sessionStorage.text = value"></textarea><button onclick="document.title = 1">Set it</button>'
  const { step, opens, reads, ref } = await browse({}, { '/edit': () => ['Edit', editor] })
  await opens('/edit')
  await reads()
  await step('type', { ref: ref('textbox "Text"'), text: 'Families pay less' })
  await reads()
  expect(await step('click', { ref: ref('button "Set it"') })).toMatchObject({ cls: 'input', ok: true })
})

test('leaves a calendar’s field, which takes a date only then', async () => {
  const field =
    '<input role="combobox" aria-label="Day" onblur="save.disabled = false"><button id="save" disabled>Save</button>'
  const { step, opens, reads, ref } = await browse({}, { '/booking': () => ['Booking', field] })
  await opens('/booking')
  await reads()
  await step('type', { ref: ref('combobox "Day"'), text: '01/23/2027' })
  expect(await reads()).toMatch(/button "Save" \[ref/)
})

test('says so where a page makes a text beside the field of an entry', async () => {
  const field = '<p><input aria-label="To" onblur="if (value) { this.before(value); value = null }"></p>'
  const { step, opens, reads, ref } = await browse({}, { '/mail': () => ['Mail', field] })
  await opens('/mail')
  await reads()
  const typed = await step('type', { ref: ref('textbox "To"'), text: 'ben@home.example' })
  expect(typed.text).toContain('"To" has taken the entry, which stands beside it now.')
})

test('finishes a formatted draft, and fills in what the page draws itself', async () => {
  const { site, ask, step, opens, reads, ref } = await browse()
  await opens('/draft')
  expect(await reads()).toMatch(/Dear Ben,\n +the train leaves at 8:40\.\n +a towel\n +sandwiches\n +Price\?/)
  const text = 'Hi Ben,\n\nthe train leaves at 9:40.\n\na towel\nsandwiches\n\nIt costs 12 €.'
  const filled = await step('fill_form', {
    fields: [
      { ref: ref('textbox [ref'), type: 'textbox', value: text },
      { ref: ref('"Send on"'), type: 'textbox', value: '31.1.2027' },
      { ref: ref('"Price"'), type: 'textbox', value: '12,50' },
      { ref: ref('checkbox'), type: 'checkbox', value: 'true' },
    ],
  })
  expect(filled).toMatchObject(WITHOUT_REMARKS)
  await reads()
  const whole = `Good news!\n\nRead on.\n\n${text}`
  expect(await step('type', { ref: ref('textbox [ref'), text: whole })).toMatchObject(WITHOUT_REMARKS)
  const send = await ask('click', { ref: ref('button "Send"') })
  expect(send.reads).toEqual([
    'Page: Draft',
    `Draft: ${whole.replaceAll('\n\n', '\n')}`,
    'Send on: 2027-01-31',
    'Price: 12.50',
    'Ticked: Keep a copy',
  ])
  expect(await send.approve()).toMatchObject({ ok: true })
  const [, html = '', rest] = /html=(.*)(&date=.*)/s.exec(decodeURIComponent(site.received[0] ?? '')) ?? []
  expect(html.replace(/[\s+]+/g, ' ')).toBe(
    '<p>Good news!</p><p>Read on.</p><p>Hi Ben,</p><p>the <b>train</b> leaves at 9:40.</p> <ul><li>a towel</li><li>sandwiches</li></ul><p>It costs 12 €.</p>',
  )
  expect(rest).toBe('&date=2027-01-31&price=12.50&copy=on')
})

test('replaces all that an editor of code holds, or says that it shows more', async () => {
  const { step, opens, reads, ref } = await browse()
  await opens('/editors')
  await reads()
  const type = (name: string) => step('type', { ref: ref(`textbox "${name}"`), text: 'port: 8080' })
  expect(await type('Settings')).toMatchObject(WITHOUT_REMARKS)
  expect(await type('Log')).toMatchObject({
    ok: false,
    error: expect.stringContaining('The editor shows something else'),
  })
  expect(await reads()).toMatch(/: port: 8080\n/)
})

test('clicks no button that has become another one', async () => {
  const { step, opens, reads, ref } = await browse()
  await opens('/steps')
  await reads()
  const next = { ref: ref('button "Next"') }
  expect(await step('click', next)).toMatchObject({ cls: 'input', ok: true })
  expect(await step('type', { ref: ref('textbox'), text: 'Ann' })).toMatchObject({ ok: true })
  expect((await step('click', next)).error).toContain('The element has changed since the page was last read')
  await reads()
  expect(await step('click', { ref: ref('button "Place order"') })).toMatchObject({
    cls: 'purchase',
    ok: true,
  })
})

test('knows a secret by its field, and a key by where it goes', async () => {
  const { step, opens, reads, ref } = await browse()
  await opens('/konto')
  await reads()
  const type = (field: string, text: string) => step('type', { ref: ref(`textbox "${field}"`), text })
  expect(await type('Geheimwort', 'abc')).toMatchObject({ cls: 'credential', ok: true })
  expect(await type('Karte', '4711')).toMatchObject({ cls: 'credential', ok: true })
  // The page has gone on to the next field, which is for no secret.
  expect(await step('press_key', { key: '5' })).toMatchObject({ cls: 'input', ok: true })
  expect(await type('Nachricht', 'Hallo')).toMatchObject({ cls: 'input', ok: true })
  expect(await reads()).toContain('"Geheimwort" [secret] [ref=e4]: ••••••')
  expect(await step('press_key', { key: 'Backspace' })).toMatchObject({ cls: 'input', ok: true })
  expect(await step('press_key', { key: 'Tab' })).toMatchObject({ cls: 'input', ok: true })
  const slowly = { ref: ref('img "Logo"'), text: ' ', slowly: true }
  expect(await step('type', slowly)).toMatchObject({ cls: 'communicate' })
  expect(await reads()).toContain('Page Title: Gesendet')
  expect(await step('press_key', { key: 'Enter' })).toMatchObject({
    cls: 'communicate',
    summary: expect.stringContaining('on button "Senden"'),
  })
})

test('knows by the page’s code which links act, and what only opens something', async () => {
  const { provider, step, opens, reads, ref } = await browse()
  await opens('/ticket')
  await reads()
  const click = provider.list().find(({ name }) => name === 'browser_click')
  const asks = (shown: string) => click?.classify({ ref: ref(shown) }, toolContext()).consequential
  const shown = ['link "Notes"', 'link "Done"', 'button "Advanced"', 'button "Send"']
  expect(shown.map(asks)).toEqual([false, false, false, true])
  // It may ask by itself, so it is tried.
  expect(await step('click', { ref: ref('link "Done"') })).toMatchObject({ judgeAgain: true })
})

test('shows what a button would send, and presses it only while that is so', async () => {
  const { provider, site, ask, step, opens, reads, ref } = await browse()
  await opens('/pay')
  await reads()
  const name = { ref: ref('textbox "Name"'), text: 'Ann\nLee' }
  await step('type', name)
  const pay = { ref: ref('button "Pay now') }
  const first = await ask('click', pay)
  expect(first.reads).toEqual(['Page: Payment', 'Name: Ann\nLee', 'The page says: Total 10 €'])
  expect(first.seen).toMatchObject({ picture: { mediaType: 'image/jpeg' } })
  await step('click', { ref: ref('button "More"') })
  expect((await first.approve()).error).toContain('What the user agreed to has changed')
  expect(site.received).toEqual([])

  // Nobody could look ahead then.
  const blind = { ...toolContext(), approved: { action: sampleAction() } }
  const { unread } = await provider.execute('browser_click', pay, blind)
  expect(unread).toContainEqual({ label: 'The page says', value: 'Total 20 €' })
  expect(site.received).toEqual([])

  const second = await ask('click', pay)
  expect(second.reads).toContain('The page says: Total 20 €')
  // Its label counts down meanwhile.
  await pause(2_000)
  expect(await second.approve()).toMatchObject({ ok: true })
  expect(site.received).toEqual(['/paid '])
  expect(await ask('click', { ref: 'e999' })).toMatchObject({ seen: { possible: false } })
  await provider.stop()
  expect(await ask('click', pay)).toMatchObject({ seen: { possible: false } })
  expect(await ask('handle_dialog', { accept: true })).toMatchObject({ seen: { possible: false } })
})

test('presses buttons that nobody knows, and asks once the page wants to send something', async () => {
  const { site, step, opens, reads, ref } = await browse()
  const press = (name: string) => step('click', { ref: ref(`button "${name}"`) })
  await opens('/hives')
  await reads()
  expect(await press('Meadow')).toMatchObject({ cls: 'input', ok: true })
  expect(await press('Orchard')).toMatchObject({ ok: true })
  expect(site.received).toEqual(['/api {"query":"{ hives }"}'])
  expect(await press('Meadow 7')).toMatchObject({ judgeAgain: true })
  await reads()

  const requeen = await press('Requeen')
  expect(requeen).toMatchObject({ cls: 'input', judgeAgain: true })
  const asked = await requeen.again()
  expect(asked.reads).toContainEqual('Page: Hives')
  expect(site.received).toHaveLength(1)
  expect(await asked.approve()).toMatchObject({ ok: true, data: { title: 'A new queen' } })
  expect(site.received).toHaveLength(2)

  const smoke = await (await press('Smoke')).again()
  expect(smoke.reads).toContainEqual(expect.stringContaining(': 7'))
  expect(site.received).toHaveLength(2)
  expect(await smoke.approve()).toMatchObject({ ok: true, data: { title: 'Thank you' } })
  expect(site.received.at(-1)).toBe('/confirmation hive=7')
})

test('tries keys, choices, boxes, drags and Enter like clicks, and shows what they would send', async () => {
  const { site, step, opens, reads, ref } = await browse()
  await opens('/honey')
  await reads()
  expect(await step('press_key', { key: '?' })).toMatchObject({ cls: 'input', ok: true })
  expect(await reads()).toContain('Shortcuts')
  const shown = { ref: ref('combobox "Shown"'), values: ['Full'] }
  expect(await step('select_option', shown)).toMatchObject({ cls: 'input', ok: true })
  const word = { ref: ref('"Word to Ann"'), text: 'The lime honey is ready', submit: true }
  for (const [name, input, sent] of [
    ['press_key', { key: 'e' }, '/emptied 7'],
    ['select_option', { ref: ref('combobox "Shelf"'), values: ['Cellar'] }, '/shelf Cellar'],
    ['click', { ref: ref('checkbox "Sold out"') }, '/sold true'],
    ['drag', { startRef: ref('Lime honey'), endRef: ref('Empty place') }, '/moved lime'],
    ['type', word, '/confirmation word=The+lime+honey+is+ready'],
  ] as const) {
    const before = site.received.length
    const tried = await step(name, input)
    expect([name, tried.cls, tried.judgeAgain, site.received.length]).toEqual([name, 'input', true, before])
    const { seen, approve } = await tried.again()
    expect(seen).toMatchObject({ picture: { mediaType: 'image/jpeg' } })
    expect(await approve()).toMatchObject({ ok: true })
    expect(site.received.slice(before)).toEqual([sent])
  }
})

test('fills in the rest of a form once the user has agreed to what one field sends at once', async () => {
  const { site, step, opens, reads, ref } = await browse()
  await opens('/honey')
  await reads()
  const fields = [
    { ref: ref('combobox "Shelf"'), type: 'combobox', value: 'Cellar' },
    { ref: ref('checkbox "Sold out"'), type: 'checkbox', value: 'true' },
    { ref: ref('"Word to Ann"'), type: 'textbox', value: 'Ready' },
  ]
  const tried = await step('fill_form', { fields })
  expect(tried).toMatchObject({ cls: 'input', judgeAgain: true })
  expect(site.received).toEqual([])
  expect(await (await tried.again()).approve()).toMatchObject({ ok: true })
  expect(site.received).toEqual(['/shelf Cellar', '/sold true'])
  expect(await reads()).toMatch(/"Word to Ann".*: Ready/)
})

test('asks at once about a number that its page sends when its field is left', async () => {
  const send = "fetch('/dimmed', { method: 'POST', body: this.value })"
  const dimmer = `<input type="range"><input type="number" aria-label="Dimmer" onblur="${send}"><button>Help</button>`
  const { site, step, opens, reads, ref } = await browse({}, { '/dimmer': () => ['Dimmer', dimmer] })
  await opens('/dimmer')
  await reads()
  const typed = await step('type', { ref: ref('spinbutton "Dimmer"'), text: '40' })
  expect([typed, site.received]).toMatchObject([{ judgeAgain: true }, []])
  expect(await (await typed.again()).approve()).toMatchObject({ ok: true })
  expect(site.received).toEqual(['/dimmed 40'])
})

test('asks about what a page wants to send only after a while before its page is left, or at the end', async () => {
  const { provider, site, step, opens, reads, ref } = await browse()
  await opens('/hives')
  await reads()
  const click = (name: string) => step('click', { ref: ref(`button "${name}"`) })
  expect(await click('Winter')).toMatchObject({ ok: true })
  const told = { tool: 'browser_click', action: { class: 'communicate', consequential: true } }
  expect(await click('Meadow')).toMatchObject({ ok: true })
  const { late } = await opens('/')
  expect(late).toMatchObject(told)
  expect(late?.action.summary).toMatch(
    /^Click button "Winter" on 127.*\(it may save, send or change something\)$/,
  )
  expect(late?.details).toContainEqual(expect.objectContaining({ label: 'What it does' }))
  expect(site.received).toEqual([])
  const { task, signal } = toolContext()
  provider.settleLate(task.id, true)
  expect(await click('Meadow')).toMatchObject({ ok: true })
  expect(site.received).toEqual(['/late '])

  // Its page has yet to show what that button does.
  for (const path of ['/', '/hives']) await opens(path)
  await reads()
  await click('Winter')
  expect(await provider.finish(task.id, signal)).toMatchObject(told)
  provider.settleLate(task.id, false)
  expect(await click('Meadow')).toMatchObject({ ok: true, text: expect.stringContaining('did not agree to') })
  expect(await provider.finish(task.id, signal)).toBeUndefined()
  await click('Smoke')
  // The user said no.
  expect(await reads()).toMatch(/may show it as done.*Page Title: Hives/s)
  expect(site.received).toEqual(['/late '])

  await click('Swarm')
  expect(await step('handle_dialog', { accept: true })).toMatchObject({ cls: 'communicate', ok: true })
  expect(site.received).toEqual(['/late ', '/swarm '])
})

test('presses a button that its row keeps out of the window until the mouse is there', async () => {
  const mails = `<style>button { position: absolute; left: -9999em } li:hover button { position: static }</style>
    <ul><li>Keys <button onclick="document.title = 'Open'">Details</button></ul>`
  const { step, opens, reads, ref } = await browse({}, { '/mails': () => ['Mails', mails] })
  await opens('/mails')
  await reads()
  expect(await step('click', { ref: ref('Details') })).toMatchObject({ ok: true })
  expect(await reads()).toContain('Page Title: Open')
})

test('leaves a strip of months where it was, though it presses a button beside what shows of it', async () => {
  const months = `<style>div { display: flex; width: 200px; overflow: hidden } p { flex: 0 0 200px }</style>
    <div><p>May</p><p>June <button onclick="this.after('Open')">Menu</button></p></div>
    <button onclick="document.title = document.querySelector('div').scrollLeft">Details</button>`
  const { step, opens, reads, ref } = await browse({}, { '/plan': () => ['Plan', months] })
  await opens('/plan')
  await reads()
  await step('click', { ref: ref('Menu') })
  expect(await reads()).toContain('Open')
  await step('click', { ref: ref('Details') })
  expect(await reads()).toContain('Page Title: 0')
})

test('asks about what a page sends when its question is answered with "no"', async () => {
  const { site, step, opens, reads, ref } = await browse()
  await opens('/hives')
  await reads()
  await step('click', { ref: ref('button "Market"') })
  const dismissed = await step('handle_dialog', { accept: false })
  expect(dismissed).toMatchObject({ cls: 'input', judgeAgain: true })
  expect(dismissed.judge()).toMatchObject({ class: 'communicate', consequential: true })
  expect(await (await dismissed.again()).approve()).toMatchObject({ ok: true })
  expect(site.received).toEqual(['/sold '])
})

test('asks about a frame of another site that a field brings, and keeps what was typed', async () => {
  const { step, opens, reads, ref } = await browse()
  await opens('/guarded')
  await reads()
  const typed = await step('type', { ref: ref('"Name"'), text: 'Ann Lee' })
  expect(typed).toMatchObject({ judgeAgain: true })
  expect(await (await typed.again()).approve()).toMatchObject({ ok: true })
  expect(await reads()).toMatch(/textbox "Name".*: Ann Lee/)
})

test('reads a page though a frame on it never loads', async () => {
  const { step, opens, reads, ref } = await browse()
  await opens('/news')
  await reads()
  await step('click', { ref: ref('button "More"') })
  expect(await reads()).toContain('The bridge is open.')
})

test('asks first on a site that can save in the browser, and send it later', async () => {
  const { provider, opens, reads, ref } = await browse()
  await opens('/diary')
  await reads()
  const click = provider.list().find(({ name }) => name === 'browser_click')
  const asked = click?.classify({ ref: ref('button') }, toolContext())
  expect(asked).toMatchObject({ class: 'communicate', consequential: true })
})

test('keeps back what a page sends, in whichever way it does', async () => {
  const { provider, site, step, opens, reads, ref } = await browse()
  await opens('/ways')
  expect(await reads()).toContain('Shared workers: undefined')
  const click = (name: string) => step('click', { ref: ref(name) })
  expect(await click('Socket')).toMatchObject({ cls: 'input', judgeAgain: true })
  // After a "no", what it says next might not arrive.
  expect((await click('Picture')).error).toContain('Open the page anew')
  await opens('/ways')
  await reads()
  const ways = ['"Worker"', 'Picture', 'Beacon', 'Elsewhere', 'Moment', 'Lesson']
  for (const way of [...ways, ': Text', 'Box']) {
    expect(await click(way), way).toMatchObject({ cls: 'input', judgeAgain: true })
  }
  // They first have to begin.
  for (const way of ['Hired worker', '"Frame"', 'Herald']) {
    await click(way)
    await opens('/ways')
    await reads()
  }
  await click('Greeting')
  expect(await step('handle_dialog', { accept: true })).toMatchObject({ cls: 'input', judgeAgain: true })
  expect(await reads()).toContain('the user did not agree to')

  const given = await (await click('Patience')).again()
  await pause(1_000)
  // The page has given up, so it is pressed once more.
  expect(await given.approve()).toMatchObject({ ok: true })
  expect(await click('Farewell')).toMatchObject({ judgeAgain: true })
  await provider.stop()
  expect(site.received).toEqual(['/sent '])
})

test('shows what a button does that has only a short name, and with which row', async () => {
  const { ask, opens, reads, ref } = await browse()
  await opens('/files')
  await reads()
  const remove = await ask('click', { ref: ref('button "F8"') })
  expect(remove.reads).toEqual(['Hint: Delete', 'Selected: passport.pdf 549 kB', 'Page: Files'])
})

test('presses, selects and drags where a page is made of nothing but boxes and texts', async () => {
  const { ask, step, opens, reads, ref } = await browse()
  await opens('/mailbox')
  await reads()
  expect(await step('click', { ref: ref('button "Refresh"') })).toMatchObject({ cls: 'input', ok: true })
  const move = await ask('drag', { startRef: ref('Keys'), endRef: ref('button "Bills"') })
  expect(move.reads).toEqual(['What is moved: Ann Keys 1 May', 'Where to: Bills'])
  expect(await move.approve()).toMatchObject({ ok: true })
  expect(await reads()).toContain('Page Title: Moved Ann Keys 1 May')

  await (await ask('click', { ref: ref('button "Delete"') })).approve()
  await reads()
  const remove = await ask('click', { ref: ref('button "OK"') })
  expect(remove.reads).toContain('The page asks: Really?')
  expect(remove.reads).toContain('Selected: Ben Photos from the lake 2 May')
})

test('answers dialogs, and follows a page into a new window', async () => {
  const { site, step, opens, reads, ref } = await browse()
  await opens('/dialogs')
  await reads()
  await step('click', { ref: ref('button "Greet"') })
  expect(await step('snapshot')).toMatchObject({ ok: false })
  expect(await step('handle_dialog', { accept: true })).toMatchObject({ cls: 'input', ok: true })
  await reads()
  await step('click', { ref: ref('button "Ask"') })
  expect(await step('handle_dialog', { accept: true })).toMatchObject({ cls: 'communicate', ok: true })
  expect(await reads()).toContain('Page Title: Yes')

  await step('click', { ref: ref('button "Open a window"') })
  const opened = await step('tabs', { action: 'list' })
  expect(opened.text).toContain(`1: [Sign in](${site.origin}/login)`)
  expect(await step('tabs', { action: 'select', index: 1 })).toMatchObject({ data: { title: 'Sign in' } })
  expect(await reads()).toContain('textbox "Password"')
  expect(await step('tabs', { action: 'close' })).toMatchObject({ data: { title: 'Yes' } })
})

test('takes files to a page and from it', async () => {
  const { folder, site, step, opens, reads, ref } = await browse()
  const file = join(folder, 'plan.txt')
  writeFileSync(file, 'Sell more shoes.')
  await opens('/upload')
  await reads()
  await step('click', { ref: ref('"Choose a file"') })
  const refused = await step('file_upload', { paths: [join(folder, 'profile', 'Local State')] })
  expect(refused.error).toBe("Files from the operator browser's own profile cannot be uploaded.")
  expect(await step('file_upload', { paths: [file] })).toMatchObject({ cls: 'communicate', ok: true })
  await reads()
  const upload = await (await step('click', { ref: ref('button "Upload"') })).again()
  expect(site.received).toEqual([])
  await upload.approve()
  expect(site.received[0]).toContain('Sell more shoes.')

  await opens('/upload')
  await reads()
  const clicked = await step('click', { ref: ref('link "The list"') })
  const downloaded = join(folder, 'output', 'Größen.csv')
  expect(await until(() => existsSync(downloaded), 10_000)).toBe(true)
  const said = clicked.text + (await step('click', { ref: ref('heading') })).text
  expect(said).toContain(`Downloaded file Größen.csv to "${downloaded}"`)
  // From another site, which the tab goes on showing.
  const fetched = await step('navigate', { url: `${site.origin.replace('127.0.0.1', 'localhost')}/list.csv` })
  expect(fetched).toMatchObject({ ok: true, data: { title: 'Your files' } })
  expect(fetched.verification).toBeUndefined()
  const picture = await step('take_screenshot')
  expect(picture).toMatchObject({ ok: true, text: expect.stringContaining('image/png') })
  await step('pdf_save', { filename: 'Report (1).pdf' })
  expect(readdirSync(join(folder, 'output'))).toContain('Report (1).pdf')
  expect((await step('pdf_save', { filename: 'Report (1).pdf' })).error).toContain('already holds a file')
})

test('stops a page that never loads, and clicks nothing on a page that it has lost', async () => {
  // A busy computer takes seconds for the pages that do load.
  const { site, step, opens, reads, ref } = await browse({ navigationTimeoutMs: 10_000 })
  expect(await opens('/never')).toMatchObject({
    error:
      'The page did not finish loading within 10 seconds, so Velmora stopped it. The tab now shows a blank page; open another address, or try this one again later.',
    data: { pageState: 'blank', stoppedLoading: true },
  })
  expect(await opens('/broken')).toMatchObject({ verification: { passed: false } })

  await opens('/delivery')
  await reads()
  const paused = new AbortController()
  const waiting = step('wait_for', { time: 5 }, paused.signal)
  setTimeout(() => paused.abort(new Error('paused')), 300)
  await expect(waiting).rejects.toThrow('paused')
  const order = { ref: ref('button "Place order"') }
  expect((await step('click', order)).error).toContain(
    `It has found the page again (the tab shows ${new URL(site.origin).host})`,
  )
  expect(site.received).toEqual([])
  await reads()
  expect(await step('click', order)).toMatchObject({ ok: true })
})

test('stays open for a step that waits for the user, and for nothing else', async () => {
  const { provider, site, step, opens, reads, ref } = await browse({ idleTimeoutMs: 600_000 })
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const later = (minutes: number) => vi.setSystemTime(Date.now() + minutes * 60_000)
  await opens('/delivery')
  await reads()
  const order = { ref: ref('button "Place order"') }
  // At last the computer sleeps.
  const passNight = () => {
    for (const minutes of [6, 6, 600]) {
      later(minutes)
      provider.stayReady()
    }
  }
  passNight()
  expect(await step('click', order)).toMatchObject({ ok: true })
  expect(site.received).toHaveLength(1)

  await opens('/hives')
  await reads()
  const { approve } = await (await step('click', { ref: ref('"Requeen"') })).again()
  passNight()
  expect(await approve()).toMatchObject({ ok: true })
  expect(site.received).toHaveLength(2)
  later(10)
  expect((await step('click', order)).error).toContain('Velmora had lost track of the browser page')
})

test('lets the user sign in on the page, and goes on there', async () => {
  const desktop = await startDesktop()
  onTestFinished(() => desktop.stop())
  vi.stubEnv('DISPLAY', desktop.display)
  const { provider, site, step, reads } = await browse()
  const { data, signedInOn } = await step('navigate', { url: `${site.origin}/account` })
  expect(signedInOn).toBeUndefined()
  expect(provider.userPages.addressIn(data ?? null)).toBe(`${site.origin}/account`)
  const page = await provider.userPages.open(toolContext().task.id, site.origin)
  expect(await until(() => site.received.length > 0, 20_000)).toBe(true)
  await page.close()
  expect(await page.closed).toBe('changed')
  expect(await reads()).toContain('visitor=7; user=ann T4711')
  expect(await step('snapshot')).toMatchObject({ signedInOn: '127.0.0.1' })

  await step('navigate', { url: `${site.origin}/forgetful` })
  const forgetful = await provider.userPages.open(toolContext().task.id, site.origin)
  expect(await until(() => site.received.includes('/seen '), 20_000)).toBe(true)
  await forgetful.close()
  await forgetful.closed
  expect(await reads()).toContain('the site keeps that only while its page stays open')
  expect(await reads()).not.toContain('the site keeps that only while its page stays open')

  // What one site keeps, another never gets.
  const other = site.origin.replace('127.0.0.1', 'localhost')
  const next = await provider.userPages.open('another task', `${other}/broken`)
  await next.close()
  await step('navigate', { url: `${other}/account` })
  expect(await reads()).toMatch(/paragraph \[ref=\w+\]: undefined/)
  expect(await step('snapshot')).not.toHaveProperty('signedInOn')
})

test('names the window as the agent’s browser where a site takes a sign-in from no other', async () => {
  const desktop = await startDesktop()
  onTestFinished(() => desktop.stop())
  vi.stubEnv('DISPLAY', desktop.display)
  let isUserThere = false
  const signIn = `document.cookie = 'for=' + btoa(navigator.userAgent)
    fetch('/signed-in', { method: 'POST' })`
  const news = () =>
    [
      'News',
      `<input type="password" aria-label="Password"><script>
         ${isUserThere ? signIn : ''}
         if (document.cookie.includes(btoa(navigator.userAgent))) document.body.textContent = 'The lake is open'
       </script>`,
    ] as const
  const { provider, site, step, reads } = await browse({}, { '/news': news })
  await step('navigate', { url: `${site.origin}/news` })
  const readsAfterSignIn = async () => {
    const before = site.received.length
    isUserThere = true
    const page = await provider.userPages.open(toolContext().task.id, `${site.origin}/news`)
    expect(await until(() => site.received.length > before, 20_000)).toBe(true)
    isUserThere = false
    await page.close()
    await page.closed
    return await reads()
  }
  expect(await readsAfterSignIn()).toContain('takes it only from a browser of the same name')
  expect(await readsAfterSignIn()).toContain('The lake is open')
})

test('keeps the user signed in when the browser ends, and no page open', async () => {
  const { provider, opens, reads, step } = await browse()
  await opens('/account')
  await provider.stop()
  await provider.start()
  expect((await step('tabs', { action: 'list' })).text).not.toContain('account')
  await opens('/account')
  expect(await reads()).toContain('visitor=7')
})

test('signs in again where the browser itself asks, until the site refuses', async () => {
  let kept: string | undefined
  const set = async (text?: string) => {
    kept = text
  }
  const siteLogins = { get: () => kept, set, delete: set }
  const { provider, site, opens } = await browse({ siteLogins })
  const keep = (login: string) => set(JSON.stringify({ logins: [{ url: site.origin, basic: btoa(login) }] }))
  await keep('ann:pw:1')
  expect(await opens('/private')).toMatchObject({
    data: { title: 'For Ann' },
    verification: { passed: true },
  })
  await provider.stop()
  await provider.start()
  await keep('ann:old')
  expect((await opens('/private')).error).toContain('The site asks for a name and password')
  expect(kept).toBeUndefined()
})

test('opens an address though the page before asks without end', async () => {
  const { step, opens, reads, ref } = await browse()
  await opens('/dialogs')
  await reads()
  await step('click', { ref: ref('button "Ask for ever"') })
  expect(await opens('/')).toMatchObject({ ok: true, data: { title: 'Shoe shop' } })
})

test('gets rid of a page that blocks the whole browser', async () => {
  const limits = { navigationTimeoutMs: 10_000, actionTimeoutMs: 5_000 }
  const { step, stepsOf, opens, reads, ref } = await browse(limits)
  await stepsOf('other').opens('/hives')
  await opens('/dialogs')
  await reads()
  const click = await step('click', { ref: ref('button "Work for ever"') })
  expect(click).toMatchObject({
    error: 'The browser gave up waiting after 5 seconds.',
    sideEffect: 'unknown',
  })
  // Another task keeps its page meanwhile.
  const other = stepsOf('other')
  expect((await opens('/')).error).toContain('The tab now shows a blank page; open another address')
  expect(await opens('/')).toMatchObject({ ok: true, data: { title: 'Shoe shop' } })
  expect(await other.reads()).toContain('Page Title: Hives')
})

test('says what is missing when there is no browser', async () => {
  const { provider, opens } = await browse({ executablePath: '/nowhere/chromium' })
  expect(provider.status().state).toBe('ready')
  expect((await opens('/')).error).toContain('is not installed on this computer.')
})
