import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { browse } from '../testing/browse.ts'
import type { Pages } from '../testing/index.ts'

// What the user reads before something is deleted, sent or bought, on pages as real programs have them.

const NAMES = ['Mia Wolf', 'Tom Reed', 'Clara Lind']

const PAGES: Pages = {
  '/shelf': () => [
    'Shelf',
    `<div>${['Recipes', 'Letters'].map(name => `<div style="cursor: pointer" onclick="this.style.background = 'silver'; inside.hidden = false">${name}</div>`).join('')}</div>
     <div id="inside" hidden><button>To Ben</button></div>
     <button onclick="file.click()">Browse</button><input type="file" id="file" hidden>`,
  ],
  // A menu at the end of the page's code, the same for all rows, and a dialog behind it.
  '/bookings': () => [
    'Bookings',
    `<table>${NAMES.map(name => `<tr><td><input type="checkbox" aria-label="Select"><td>${name}<td><button onclick="menu.hidden = false">…</button>`).join('')}</table>
     <div id="menu" role="menu" hidden><div role="menuitem" tabindex="0" onclick="menu.hidden = true; sure.showModal()">Delete entry</div></div>
     <dialog id="sure"><p>Are you sure you want to delete this entry?</p><button>Yes</button><button onclick="sure.close()">Cancel</button></dialog>`,
  ],
  // The buttons for all cards show above them once one is ticked.
  '/links': () => [
    'Links',
    `<div id="bar" hidden><button>Delete</button></div>
     ${['Old club', 'Village page', 'Bakery'].map(name => `<div><div><h2><a href="/">${name}</a></h2><p>Found by Ben.</p></div><div><input type="checkbox" onclick="bar.hidden = false"><a href="/">Edit</a></div></div>`).join('')}`,
  ],
  // The same buttons, whichever mail is open.
  '/mails': () => [
    'Mails',
    `<ul>${NAMES.map((name, i) => `<li><a href="#${i}" onclick="show(${i})">${name}</a>`).join('')}</ul>
     <div role="toolbar"><button onclick="show(at + 1)">Next</button><button>Delete</button></div><section id="mail"></section>
     <script>
       let at = 0
       const show = i => { at = i; mail.innerHTML = '<h2>' + ['Rent', 'Choir', 'Boats'][i] + '</h2><p>From ' + ${JSON.stringify(NAMES)}[i] + '</p>' }
     </script>`,
  ],
  // Of three steps, only one is there at a time.
  '/transfer': () => [
    'Transfer',
    `<main id="step"></main><script>
       const steps = [
         '<label>Amount <input></label><button onclick="go(1)">Next</button>',
         '<label>To <input></label><label><input type="radio" name="when">Today</label><label><input type="radio" name="when">Monthly</label><button onclick="go(2)">Next</button>',
         '<p>Check it once more.</p><button>Send money</button>',
       ]
       const go = i => { step.innerHTML = steps[i] }
       go(0)
     </script>`,
  ],
  '/news': () => [
    'News',
    `<button onclick="window.open('/story')">Read the story</button>
     <button onclick="if (confirm('Really?\\n\\n- ' + Array.from('abcdefghij').join('\\n- '))) document.title = 'Gone'">Unsubscribe</button>`,
  ],
  // Buttons as a common library draws them, and links that only the page's code knows.
  '/members': () => [
    'Members',
    `<button onclick="sure.showModal()"><span><svg aria-hidden="true" width="9" height="9"></svg></span>Leave the club</button>
     <dialog id="sure"><p>Leave the club?</p><button style="text-transform: uppercase"><span><svg aria-hidden="true" width="9" height="9"></svg></span>Confirm</button></dialog>
     <button onclick="more.hidden = false; more.scrollTop = 300">Details</button>
     <div id="more" style="position: fixed; inset: 0; overflow: auto" hidden><div style="margin: 99px; height: 2000px; background: white"><p>Since 1987</p><button onclick="more.hidden = true">Close</button></div></div>
     <p>The <a onclick="document.title = 'Rules'">rules</a> are short. <a id="fees">Fees</a> are due in May. <a href="#fees">Why?</a></p>`,
  ],
  '/letter': () => [
    'Letter',
    `<div contenteditable aria-label="Text" onfocus="if (textContent === 'Type here') textContent = ''">Type here</div>
     <pre contenteditable style="height: 2em"><span></span></pre>
     <pre contenteditable><span><b>Yours</b>, Ben</span></pre><button>Send</button>
     <div onfocusout="if (!event.relatedTarget) this.remove()"><input aria-label="Copies" value="1"><button>Print</button></div>`,
  ],
  // It takes a file at once, and lists it until the rest is sent. What somebody imported before is still in a field of its code.
  '/mail': () => [
    'New mail',
    `<p><label><input type="checkbox">Return receipt</label>
     <label>Attach <input type="file" onchange="fetch('/file', { method: 'POST', body: new FormData() }).then(() => { attached.textContent = files[0].name; value = '' })"></label><span id="attached"></span></p>
     <p><label>Subject <input></label><button>Send</button></p><script>
       const [used, chosen] = [document.createElement('input'), new DataTransfer()]
       chosen.items.add(new File([''], 'old.csv'))
       used.type = 'file'
       used.hidden = true
       used.files = chosen.files
       document.body.append(used)
     </script>`,
  ],
  // Its code shows another part of it for each "#…".
  '/house': () => [
    'House',
    `<a href="#users">Users</a><main id="part"><input aria-label="Folder"></main><script>
       onhashchange = () => { part.innerHTML = '<ul><li>Ann<li>Ben <button onclick="fetch(&quot;/out&quot;, { method: &quot;POST&quot; })"><svg data-testid="ClearIcon" width="20" height="20"></svg></button></ul>' }
     </script>`,
  ],
  // The label is for a field that isn't there, and nothing but its look tells what the sign in each row does.
  '/lessons': () => [
    'Lessons',
    `<p tabindex="0">Choir<span style="margin-left: 9px">7 pm</span></p><p><b>Strong</b> <br> Re-type:</p><div><label for="lost">Lesson</label><div><input placeholder="nothing"></div></div>
     <select aria-label="Kind"><option><span>Duet</span></option><option><span>Solo</span></option></select>
     <ul>${NAMES.map(name => `<li>${name} <div data-testid="paid"><div data-testid="cell-button" tabindex="0" style="cursor: pointer"><svg width="20" height="20"></svg></div></div>`).join('')}</ul>`,
  ],
  // It takes only what is chosen from its list, and holds that again once it is left.
  '/rule': () => [
    'Rule',
    `<div role="dialog" aria-label="Rule"><div id="box" role="combobox" aria-expanded="false" aria-label="Category">
       <input value="Eating out" oninput="box.ariaExpanded = 'true'" onblur="value = 'Eating out'; box.ariaExpanded = 'false'"></div>
     <button>Cancel</button><button onclick="fetch('/rules', { method: 'POST', body: document.querySelector('input').value })">Save</button></div>`,
  ],
  // Nothing but frames: a menu, and a list whose boxes send it at once.
  '/books': () => [
    '',
    `<iframe src="/story" width="100"></iframe><iframe src="/payments" width="600" height="400"></iframe>`,
  ],
  '/payments': () => [
    'Payments',
    `<form method="post" action="/payments">
     ${NAMES.map(name => `<p><label><input type="checkbox" name="paid" value="${name}" onchange="form.submit()">${name}</label>`).join('')}
     <label>Memo <input name="memo"></label><button>Book</button></form>`,
  ],
  // Dialogs that lie over each other, each closed by a cross that is written as a letter.
  '/files': () => [
    'Files',
    `<button onclick="order.showModal()">Options</button><button onclick="sending.showModal()">Upload</button>
     <ul>${['tax.pdf', 'rent.pdf'].map(name => `<li><a href="/${name}" onclick="event.preventDefault(); file.textContent = '${name}'; menu.showModal()">${name}</a> 4 KB`).join('')}</ul>
     ${['order', 'menu', 'sure', 'note', 'sending'].map(id => `<dialog id="${id}"><button aria-label="Close" onclick="${id === 'note' ? "fetch('/note', { method: 'POST' });" : ''}${id}.close()">x</button><div></div></dialog>`).join('')}
     <script>
       const fill = (dialog, html) => { dialog.lastElementChild.innerHTML = html }
       fill(order, '<label>Sort by <select><option>name<option>size</select></label>')
       fill(menu, '<p id="file"></p><a href="#" onclick="sure.showModal()">Delete</a> <a href="#" onclick="note.showModal()">Comment</a>')
       fill(sure, '<p>Delete 1 item?</p><button onclick="fetch(&quot;/files&quot;, { method: &quot;POST&quot; })">Confirm</button><button onclick="sure.close()">Don’t</button>')
       fill(note, '<label>Comment <textarea></textarea></label><button>Continue</button>')
       fill(sending, '<button>Pick files</button>')
     </script>`,
  ],
  '/story': () => ['A story', '<textarea aria-label="Letter"></textarea>'],
}

test('names the row whose menu was opened, while another one is ticked', async () => {
  const { ask, step, opens, reads, ref } = await browse({}, PAGES)
  await opens('/bookings')
  const outline = await reads()
  const buttons = [...outline.matchAll(/button "?…"? \[ref=(\w+)\]/g)].map(([, found = '']) => found)
  await step('click', { ref: ref('checkbox') })
  await step('click', { ref: buttons[1] })
  await reads()
  const entry = await ask('click', { ref: ref('Delete entry') })
  expect(entry.reads).toContain('In the row of: Tom Reed')
  expect(entry.reads.join()).not.toContain('Mia')
  await entry.approve()
  await reads()
  expect((await ask('click', { ref: ref('button "Yes"') })).reads).toContain('In the row of: Tom Reed')
  await step('click', { ref: ref('button "Cancel"') })
  // The first row is ticked, and so is another one now.
  await reads()
  await step('click', { ref: [...outline.matchAll(/checkbox "Select" \[ref=(\w+)\]/g)][2]?.[1] })
  await step('click', { ref: buttons[0] })
  await reads()
  expect((await ask('click', { ref: ref('Delete entry') })).reads).toEqual(
    expect.arrayContaining(['In the row of: Mia Wolf', 'May be meant, too: Clara Lind']),
  )
})

test('names the ticked card, the open mail, and what was entered in earlier steps', async () => {
  const { ask, step, opens, reads, ref } = await browse({}, PAGES)
  await opens('/links')
  const boxes = [...(await reads()).matchAll(/checkbox \[ref=(\w+)\]/g)]
  await step('click', { ref: boxes[1]?.[1] })
  await reads()
  expect((await ask('click', { ref: ref('button "Delete"') })).reads).toEqual([
    'Selected: Village page · Found by Ben.',
    'Page: Links',
  ])

  await opens('/mails')
  await reads()
  await step('click', { ref: ref('link "Mia Wolf"') })
  await reads()
  await step('click', { ref: ref('button "Next"') })
  await reads()
  const mail = (await ask('click', { ref: ref('button "Delete"') })).reads.join('\n')
  expect(mail).toContain('Choir\nFrom Tom Reed')
  expect(mail).not.toMatch(/Rent|Mia/)

  await opens('/transfer')
  await reads()
  await step('type', { ref: ref('textbox "Amount"'), text: '500' })
  await step('click', { ref: ref('button "Next"') })
  await reads()
  await step('type', { ref: ref('textbox "To"'), text: 'Bob' })
  await step('click', { ref: ref('radio "Today"') })
  await step('click', { ref: ref('radio "Monthly"') })
  await step('click', { ref: ref('button "Next"') })
  await reads()
  expect((await ask('click', { ref: ref('Send money') })).reads).toEqual([
    'Page: Transfer',
    'Entered before: Amount: 500\nTo: Bob\nMonthly',
    'The page says: Check it once more.',
  ])
})

test('goes on beside a window that the page opened, whatever the page asks', async () => {
  const { ask, step, opens, reads, ref } = await browse({}, PAGES)
  await opens('/news')
  await reads()
  expect(await step('click', { ref: ref('Read the story') })).toMatchObject({ ok: true })
  await step('tabs', { action: 'select', index: 1 })
  await reads()
  await step('type', { ref: ref('Letter'), text: 'Dear Ann' })
  await step('tabs', { action: 'select', index: 0 })
  await reads()
  const begun = Date.now()
  const { approve } = await ask('click', { ref: ref('Unsubscribe') })
  expect(await approve()).toMatchObject({ ok: true })
  expect(Date.now() - begun).toBeLessThan(20_000)
  expect(await ask('click', { ref: ref('Unsubscribe') })).toMatchObject({ seen: { possible: false } })
  const { reads: told } = await ask('handle_dialog', { accept: true })
  expect(told[0]).toBe('Pressed: Unsubscribe')
  expect(told[1]).toMatch(/^The page asks: Really\?\n\n- a\n.*- j$/s)
  expect(await step('handle_dialog', { accept: true })).toMatchObject({ ok: true })
  expect(await reads()).toContain('Page Title: Gone')
  await step('tabs', { action: 'select', index: 1 })
  expect(await reads()).toContain('Dear Ann')
})

test('tells all that was written where the page’s own hint went first, or nothing stood there', async () => {
  const { ask, step, opens, reads, ref } = await browse({}, PAGES)
  await opens('/letter')
  await reads()
  await step('type', { ref: ref('"Text"'), text: 'The trees are here' })
  await reads()
  await step('type', { ref: ref('textbox [ref'), text: 'Bring gloves' })
  await reads()
  await step('type', { ref: ref('Yours, Ben'), text: 'Yours, Tom' })
  await reads()
  // Its menu closes once the focus is nowhere.
  await step('type', { ref: ref('"Copies"'), text: '2' })
  expect(await reads()).toMatch(/"Copies".*: "?2/)
  const { reads: told } = await ask('click', { ref: ref('"Send"') })
  expect(told).toEqual(
    expect.arrayContaining(['Text: The trees are here', 'Entered: Bring gloves', 'Entered: Yours, Tom']),
  )
})

test('calls buttons what they show, presses links without an address, and knows a dialog by its place', async () => {
  const { ask, step, opens, reads, ref } = await browse({}, PAGES)
  await opens('/members')
  expect(await reads()).not.toContain('button "Fees"')
  expect(await step('click', { ref: ref('button "rules"') })).toMatchObject({ data: { title: 'Rules' } })
  expect(await ask('handle_dialog', { accept: true })).toMatchObject({ seen: { possible: false } })
  await step('click', { ref: ref('button "Details"') })
  expect(await reads()).toMatch(/- dialog.*\n.*Since 1987/)
  await step('click', { ref: ref('button "Close"') })
  await reads()
  await (await ask('click', { ref: ref('button "Leave the club"') })).approve()
  expect(await reads()).toContain('button "Confirm"')
})

test('calls a button without words by its picture, and tells nothing of a part that was left', async () => {
  const { ask, step, opens, reads, ref } = await browse({}, PAGES)
  await opens('/house')
  await reads()
  await step('type', { ref: ref('textbox "Folder"'), text: 'Cellar' })
  await step('click', { ref: ref('link "Users"') })
  await reads()
  const card = (await ask('click', { ref: ref('button') })).reads
  expect(card).toContain('The page’s code calls it: clear')
  expect(card.join()).not.toContain('Cellar')
})

test('calls a field by a label that lost it, a sign without a name as the page’s code does, and parts what stands apart', async () => {
  const { ask, opens, reads } = await browse({}, PAGES)
  await opens('/lessons')
  const outline = await reads()
  expect(outline).toContain('textbox "Lesson"')
  expect(outline).toMatch(/"Kind".*Duet[^-]*Solo/)
  expect(outline).toMatch(/text: Choir\n.*text: 7 pm/)
  expect(outline).toMatch(/text: Strong\n.*text: "?Re-type:/)
  const [, sign] = /Tom Reed\s[\s\S]*?ref=(\w+)\] \[cursor=pointer\]/.exec(outline) ?? []
  expect((await ask('click', { ref: sign })).reads).toEqual(
    expect.arrayContaining(['The page’s code calls it: paid', 'Which one: Tom Reed']),
  )
})

test('tells what a field holds once it is left, where its open list has no such entry as was typed', async () => {
  const { ask, opens, reads, ref, step } = await browse({}, PAGES)
  await opens('/rule')
  await reads()
  await step('type', { ref: ref('textbox'), text: 'Swimming' })
  await reads()
  const { reads: told } = await ask('click', { ref: ref('"Save"') })
  expect(told).toContain('Category: Eating out')
  expect(told.join()).not.toContain('Swimming')
})

test('tells what goes with a mail after a file was attached', async () => {
  const { folder, ask, step, opens, reads, ref } = await browse({}, PAGES)
  const file = join(folder, 'plan.txt')
  writeFileSync(file, 'Friday: Ben drives.')
  await opens('/mail')
  await reads()
  await step('type', { ref: ref('textbox "Subject"'), text: 'Hut weekend' })
  await step('click', { ref: ref('checkbox "Return receipt"') })
  await step('click', { ref: ref('button "Attach"') })
  await step('file_upload', { paths: [file] })
  expect(await reads()).toContain('plan.txt')
  const sending = await ask('click', { ref: ref('button "Send"') })
  expect(sending.reads).toEqual(
    expect.arrayContaining(['Subject: Hut weekend', 'Ticked: Return receipt', 'Uploaded: plan.txt']),
  )
  expect(sending.reads).not.toContain('Files: old.csv')
})

test('tells into which folder a file goes that its page only colours', async () => {
  const { folder, ask, step, opens, reads, ref } = await browse({}, PAGES)
  const file = join(folder, 'soup.txt')
  writeFileSync(file, 'Leek and potato')
  await opens('/shelf')
  await reads()
  for (const name of ['Recipes', 'Letters', 'button "Browse"']) await step('click', { ref: ref(name) })
  const { reads: told } = await ask('file_upload', { paths: [file] })
  expect(told).toContain('Pressed before: Letters')
  expect(told.join()).not.toContain('Recipes')
})

test('knows a page of frames by the largest, and lets no box go along that the user refused to have ticked', async () => {
  const { step, opens, reads, ref, site } = await browse({}, PAGES)
  await opens('/books')
  await reads()
  await step('click', { ref: ref('checkbox "Tom Reed"') })
  await reads()
  await (await (await step('click', { ref: ref('checkbox "Clara Lind"') })).again()).approve()
  expect(site.received.at(-1)).toBe('/payments paid=Clara+Lind&memo=')
  await reads()
  await step('type', { ref: ref('textbox "Memo"'), text: 'May' })
  const { reads: told } = await (await step('press_key', { key: 'Enter' })).again()
  expect(told).toEqual(expect.arrayContaining(['Page: Payments', 'Memo: May']))
  expect(told.join()).not.toMatch(/Tom|Clara/)
})

test('asks once to delete a file from its menu, whatever was closed before, and names it', async () => {
  const { step, opens, reads, ref } = await browse({}, PAGES)
  const press = async (name: string, isLast = true) => {
    const found = [...(await reads()).matchAll(new RegExp(`${name}.*?\\[ref=(\\w+)\\]`, 'g'))]
    return await step('click', { ref: (isLast ? found.at(-1) : found[0])?.[1] })
  }
  await opens('/files')
  await press('button "Options"')
  await reads()
  await step('select_option', { ref: ref('combobox'), values: ['size'] })
  const harmless = ['button "Close"', 'button "Upload"', 'button "Close"', 'link "rent.pdf"', 'link "Delete"']
  for (const name of [...harmless, 'button "Don’t"', 'link "Delete"', 'button "Close"', 'link "Comment"'])
    expect(await press(name), name).toMatchObject({ ok: true })
  const closing = await (await press('button "Close"')).again()
  expect(closing.reads.join('\n')).toContain('rent.pdf')
  await press('link "Delete"')
  const { reads: told } = await (await press('button "Confirm"')).again()
  expect(told.join('\n')).toMatch(/rent\.pdf.*Delete 1 item\?/s)
  expect(told.join()).not.toMatch(/size|Close|tax/)
})
