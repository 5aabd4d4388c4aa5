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
  '/rooms': () => [
    'Rooms',
    `<button onclick="document.title = 'Opened'">Details</button><label><input type="checkbox">Heated</label>
     <label>Floor <select><option>Ground<option>First</select></label>
     <button onclick="sure.showModal()">Help</button>
     <dialog id="sure"><h2>How to book</h2><button onclick="setTimeout(() => sure.close(), 300)">Close</button></dialog>`,
  ],
}

test('presses the cells of a table that a page draws itself', async () => {
  const { step, opens, reads } = await browse({}, PAGES)
  await opens('/money')
  const food = /gridcell "Food" \[ref=(\w+)\]/.exec(await reads())?.[1]
  expect(await step('click', { ref: food })).toMatchObject({ ok: true })
  expect(await reads()).toMatch(/"Bakery".*\n(?:.*\n)?.*textbox "Category"/)
})

test('says at once what lies over an element, or that a list lacks an option', async () => {
  const { step, opens, reads, ref } = await browse({}, PAGES)
  await opens('/rooms')
  await reads()
  const [details, heated] = [ref('button "Details"'), ref('checkbox')]
  expect(await step('select_option', { ref: ref('combobox'), values: ['Second'] })).toMatchObject({
    ok: false,
    error: expect.stringContaining('no such option'),
  })
  await step('click', { ref: ref('button "Help"') })
  for (const covered of [details, heated]) {
    const result = await step('click', { ref: covered })
    expect(result).toMatchObject({ ok: false, sideEffect: 'none' })
    expect(result.error).toContain('"How to book"')
  }
  await reads()
  await step('click', { ref: ref('button "Close"') })
  expect(await step('click', { ref: details })).toMatchObject({ ok: true, data: { title: 'Opened' } })
})
