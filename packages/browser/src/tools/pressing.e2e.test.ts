import { expect, test } from 'vitest'
import { browse } from '../testing/browse.ts'
import type { Pages } from '../testing/index.ts'

const PAGES: Pages = {
  // Frameworks hear all clicks in one place, and keep with each element what it does.
  '/money': () => [
    'Money',
    `<div id="table"></div><script>
       for (const row of [['Movies', 'General'], ['Bakery', 'Food']]) {
         const line = table.appendChild(document.createElement('div'))
         line.style.display = 'flex'
         for (const text of row) {
           const cell = line.appendChild(document.createElement('div'))
           cell.textContent = text
           cell.style.width = '99px'
           cell.props$1 = { onClick: () => { cell.innerHTML = '<input aria-label="Category">' } }
         }
       }
       document.onclick = ({ target }) => target.props$1?.onClick()
     </script>`,
  ],
  '/people': () => [
    'People',
    `<style>
       input { position: absolute; z-index: -1; opacity: 0 }
       label { position: relative; margin-left: 2em }
       label::before { content: ''; position: absolute; left: -2em; width: 1em; height: 1em; border: 1px solid }
     </style>
     <div style="position: relative"><input type="checkbox" id="tom"><label for="tom"><a href="/rooms">Tom Reed</a></label></div>`,
  ],
  '/rooms': () => [
    'Rooms',
    `<button onclick="document.title = 'Opened'">Details</button><label><input type="checkbox">Heated</label>
     <div style="cursor: pointer" onclick="">Lamp</div>
     <label>Floor <select><option>Ground<option>First</select></label>
     <button onclick="sure.showModal()">Help</button>
     <dialog id="sure"><h2>How to book</h2><button onclick="setTimeout(() => sure.close(), 300)">Close</button></dialog>`,
  ],
  '/songs': () => [
    'Songs',
    `<label><input type="checkbox" onclick="event.preventDefault(); sure.showModal()">Show all</label>
     <dialog id="sure">Really all? <button>OK</button></dialog>
     <script>sure.showModal = () => { document.title += ' asked'; HTMLDialogElement.prototype.showModal.call(sure) }</script>`,
  ],
  // Business programs show a number as a text, until somebody wants to write there.
  '/order': () => [
    'Order',
    `<label>Pieces <span><input id="shown" value="8"><input id="number" type="number" value="8" hidden></span></label>
     <button>Back</button><script>
       shown.onfocus = () => { shown.hidden = true; number.hidden = false; setTimeout(() => number.focus()) }
       number.onblur = () => { number.hidden = true; shown.hidden = false; shown.value = number.value }
     </script>`,
  ],
  '/bookings': () => [
    'Bookings',
    ['Tom Reed', 'Mia Wolf']
      .map(
        (name, index) => `<li><div role="button" style="width: 12px; height: 12px; border: 1px solid"></div>
        ${name} <a href="/bookings/${index + 7}/delete">Delete ${name}</a></li>`,
      )
      .join(''),
  ],
  '/scripts': () => [
    'Scripts',
    `<ul><li style="display: flex; width: 320px" onclick="document.title = 'Chosen'">
       <span style="width: 140px; overflow: hidden; white-space: nowrap">Ring for breakfast at eight every day but Sunday</span>
       <button style="width: 40px" onclick="event.stopPropagation(); document.title = 'Run'">▶</button></li></ul>`,
  ],
  '/files': () => [
    'Files',
    `<div style="position: relative" onclick="document.title = 'Opened'"><input type="file">
     <p style="position: absolute; inset: 0; margin: 0">Drop files</p></div>`,
  ],
  '/bookings/7/delete': () => ['Sure?', '<form method="post">Delete Tom Reed? <button>Yes</button></form>'],
  '/bookings/8/delete': () => ['Sure?', '<form method="post">Delete Mia Wolf? <button>Yes</button></form>'],
}

test('ticks a drawn box whose label is a link, and stays on its page', async () => {
  const { step, opens, reads, ref } = await browse({}, PAGES)
  await opens('/people')
  await reads()
  expect(await step('click', { ref: ref('checkbox') })).toMatchObject({ ok: true })
  expect(await reads()).toMatch(/checkbox "Tom Reed" \[checked\]/)
})

test('presses a box once whose page asks in a dialog before it ticks it', async () => {
  const { step, opens, reads, ref } = await browse({}, PAGES)
  await opens('/songs')
  await reads()
  expect(await step('click', { ref: ref('checkbox') })).toMatchObject({ ok: true })
  expect(await reads()).toMatch(/Title: Songs asked\n/)
})

test('writes a number where its field takes the place of the text that showed it', async () => {
  const { step, opens, reads, ref } = await browse({}, PAGES)
  await opens('/order')
  await reads()
  expect(await step('type', { ref: ref('textbox'), text: '12' })).toMatchObject({ ok: true })
  expect(await reads()).toMatch(/: "12"|: 12/)
})

test('leaves what it wrote in a field that shows its old value until the page has taken the new one', async () => {
  const field = `<input aria-label="Amount" value="10.00"
    onfocus="this.value = this.defaultValue" onblur="const taken = this.value; queueMicrotask(() => (this.defaultValue = taken))"><button>Back</button>`
  const { step, opens, reads, ref } = await browse({}, { '/move': () => ['Move', field] })
  await opens('/move')
  await reads()
  await step('type', { ref: ref('textbox'), text: '12' })
  expect(await reads()).toMatch(/"Amount".*: "?12/)
})

test('has a list offer to make something new that opens with the first letter', async () => {
  const field = `<input role="combobox" aria-label="Payee"
    oninput="if (this.dataset.open) document.title = 'New: ' + this.value; this.dataset.open = 1">`
  const { step, opens, reads, ref } = await browse({}, { '/payees': () => ['Payees', field] })
  await opens('/payees')
  await reads()
  await step('type', { ref: ref('combobox'), text: 'Polar Oil' })
  expect(await reads()).toContain('Page Title: New: Polar Oil')
})

test('clicks the text of a row that has a button in its middle', async () => {
  const { step, opens, reads, ref } = await browse({}, PAGES)
  await opens('/scripts')
  await reads()
  expect(await step('click', { ref: ref('listitem') })).toMatchObject({ ok: true, data: { title: 'Chosen' } })
})

test('chooses files where the part of the page that one can drop them on lies over the button', async () => {
  const { step, opens, reads, ref } = await browse({}, PAGES)
  await opens('/files')
  await reads()
  expect(await step('click', { ref: ref('Choose File') })).toMatchObject({ ok: true })
  expect(await reads()).toContain('Opened')
})

test('presses the cells of a table that a page draws itself', async () => {
  const { step, opens, reads } = await browse({}, PAGES)
  await opens('/money')
  const food = /gridcell "Food" \[ref=(\w+)\]/.exec(await reads())?.[1]
  expect(await step('click', { ref: food })).toMatchObject({ ok: true })
  expect(await reads()).toMatch(/"Bakery".*\n(?:.*\n)?.*textbox "Category"/)
})

test('says at once what lies over an element, or that a list lacks an option', async () => {
  const { step, ask, opens, reads, ref } = await browse({}, PAGES)
  await opens('/rooms')
  await reads()
  const [details, heated, lamp] = [ref('button "Details"'), ref('checkbox'), ref('Lamp')]
  expect(await step('select_option', { ref: ref('combobox'), values: ['Second'] })).toMatchObject({
    ok: false,
    error: expect.stringContaining('no such option'),
  })
  await step('click', { ref: ref('button "Help"') })
  for (const covered of [details, heated, lamp]) {
    const result = await step('click', { ref: covered })
    expect(result).toMatchObject({ ok: false, sideEffect: 'none' })
    expect(result.error).toContain('"How to book"')
  }
  await reads()
  await step('click', { ref: ref('button "Close"') })
  // Nobody pressed it, so no card tells of it.
  expect((await ask('click', { ref: details })).reads).not.toContain('Pressed before: Lamp')
  expect(await step('click', { ref: details })).toMatchObject({ ok: true, data: { title: 'Opened' } })
})

test('says at once that a page takes no press beside the menu that it has open', async () => {
  const page = `<main><button>Save</button><button onclick="main.inert = true; menu.hidden = false">Range</button></main>
    <div id="menu" role="dialog" aria-label="Months" hidden>March</div><script>const main = menu.previousElementSibling</script>`
  const { step, opens, reads, ref } = await browse({}, { '/report': () => ['Report', page] })
  await opens('/report')
  await reads()
  const save = ref('button "Save"')
  await step('click', { ref: ref('button "Range"') })
  expect(await step('click', { ref: save })).toMatchObject({
    ok: false,
    error: expect.stringContaining('"Months"'),
  })
})

test('says at once which news lies over a button until it is closed', async () => {
  const page = `<button>Save</button>
    <div role="alert" style="position: fixed; inset: 0 50% 0 0">Welcome! <button>Take the tour</button></div>`
  const { step, opens, reads, ref } = await browse({}, { '/report': () => ['Report', page] })
  await opens('/report')
  await reads()
  expect(await step('click', { ref: ref('button "Save"') })).toMatchObject({
    ok: false,
    error: expect.stringContaining('"Welcome!'),
  })
})

test('asks once about what a link deletes whose page asks again, from then on only there', async () => {
  const { site, step, opens, reads, ref } = await browse({}, PAGES)
  const follow = async (name: string) => {
    await opens('/bookings')
    expect(await reads()).toContain('button [tick-box]')
    return await step('click', { ref: ref(`link "Delete ${name}"`) })
  }
  const first = await follow('Tom Reed')
  expect(first.ok).toBe(false)
  await (await first.again()).approve()
  await reads()
  expect(site.received).toEqual([])
  expect(await step('click', { ref: ref('button "Yes"') })).toMatchObject({ ok: true })
  expect(site.received).toHaveLength(1)
  expect(await follow('Mia Wolf')).toMatchObject({ ok: true, cls: 'input' })
  await reads()
  expect(await step('click', { ref: ref('button "Yes"') })).toMatchObject({ cls: 'delete' })
})
