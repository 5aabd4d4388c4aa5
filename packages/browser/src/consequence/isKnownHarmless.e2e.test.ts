import { expect, test } from 'vitest'
import { browse } from '../testing/browse.ts'

/** What posts something as soon as it is used, with what the outline shows of it. */
const THINGS: readonly (readonly [shown: string, html: string])[] = [
  ['checkbox [', '<p>Unlock the front door <input type="checkbox" onchange="$"></p>'],
  ['radio "All"', '<p>Who may see it: <label><input type="radio" onchange="$"> All</label></p>'],
  ['switch [', '<b role="switch" tabindex="0" onclick="$">&nbsp;&nbsp;</b>'],
  ['button [', '<table><tr><th>Router <button onclick="$"><i></i></button></table>'],
  ['tab "Cellar"', '<div role="tablist"><b role="tab" onclick="$">Cellar</b></div>'],
  ['treeitem "Attic"', '<div role="tree"><b role="treeitem" onclick="$">Attic</b></div>'],
  ['button "Bold"', '<div role="toolbar"><button onclick="$">Bold</button></div>'],
  ['1 May', '<table><tr onclick="$" style="cursor: pointer"><td>1 May<td>Ann<tr><td>2 May<td>Ben</table>'],
  ['textbox "Note"', '<input aria-label="Note" onfocus="$">'],
]

test('asks about whatever a page sends for a press that doesn’t say that it is harmless', async () => {
  const send = (at: number) => `fetch('/did', { method: 'POST', body: 'thing ${at}' })`
  const html = [...THINGS.map(([, thing]) => thing), '<button onclick="$">Log out</button>']
  const keys = `<script>onkeydown = ({ key }) => { if (key === 'Escape') ${send(99)} }</script>`
  const page = html.map((thing, at) => thing.replace('$', send(at))).join('\n') + keys
  const { site, step, opens, reads, ref } = await browse({}, { '/things': () => ['Things', page] })
  await opens('/things')
  await reads()
  const unasked: string[] = []
  for (const [shown] of THINGS) {
    const { judgeAgain } = await step('click', { ref: ref(shown) })
    if (!judgeAgain) unasked.push(shown)
  }
  expect(unasked).toEqual([])
  expect(await step('press_key', { key: 'Escape' })).toMatchObject({ judgeAgain: true })
  expect(site.received).toEqual([])
  expect(await step('click', { ref: ref('button "Log out"') })).toMatchObject({ ok: true })
  expect(site.received).toEqual([`/did thing ${THINGS.length}`])
})

test('takes for a habit what a page began with a press and its site answers well', async () => {
  const page = `<button onclick="setInterval(() => fetch('/state', { method: 'POST' }), 300)">Log out</button>
    <button>Cellar</button>`
  const { site, step, opens, reads, ref } = await browse(
    {},
    { '/rooms': () => ['Rooms', page], '/state': () => ['', ''] },
  )
  await opens('/rooms')
  await reads()
  await step('click', { ref: ref('Log out') })
  await expect.poll(() => site.received.length).toBeGreaterThan(4)
  for (let press = 0; press < 2; press++) {
    expect(await step('click', { ref: ref('Cellar') })).toMatchObject({ ok: true })
  }
})
