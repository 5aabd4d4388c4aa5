import { pause, until } from '@velmora/ground'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startDesktop } from '../../../../test/support/desktop.ts'
import { browse } from '../testing/browse.ts'
import type { Pages } from '../testing/index.ts'

// The real automation server and the real browser, for several tasks at once.

test('gives each task a tab of its own, so that a late answer finds what it was asked about', async () => {
  const { site, stepsOf } = await browse()
  const [hives, honey] = [stepsOf('hives'), stepsOf('honey')]
  await hives.opens('/hives')
  await hives.reads()
  const requeen = await hives.step('click', { ref: hives.ref('button "Requeen"') })
  const asked = await requeen.again()

  // While the user thinks about it, another task does its work.
  expect(await honey.reads()).not.toContain('Hives')
  await honey.opens('/honey')
  await honey.reads()
  const sold = await honey.step('click', { ref: honey.ref('checkbox "Sold out"') })
  expect(sold).toMatchObject({ judgeAgain: true })
  expect(await (await sold.again()).approve()).toMatchObject({ ok: true })
  expect(site.received).toEqual(['/sold true'])
  const tabs = await honey.step('tabs', { action: 'list' })
  expect(tabs.text).toContain('- 0: (current) [Honey]')
  expect(tabs.text).not.toContain('Hives')
  await honey.step('tabs', { action: 'close', index: 1 })

  expect(await asked.approve()).toMatchObject({ ok: true, data: { title: 'A new queen' } })
  expect(site.received).toEqual(['/sold true', '/queen '])
  expect(await honey.reads()).toContain('Page Title: Honey')
})

test('goes on with a dialog that another task came between', async () => {
  const { site, stepsOf } = await browse()
  const [hives, shop] = [stepsOf('hives'), stepsOf('shop')]
  await hives.opens('/hives')
  await hives.reads()
  await hives.step('click', { ref: hives.ref('button "Swarm"') })
  await shop.opens('/dialogs')
  await shop.reads()
  await shop.step('click', { ref: shop.ref('button "Open a window"') })
  expect((await shop.step('tabs', { action: 'select', index: 1 })).text).toContain('[Sign in]')
  await shop.step('tabs', { action: 'close' })
  expect(await shop.reads()).toContain('Page Title: Dialogs')
  expect(await hives.step('handle_dialog', { accept: true })).toMatchObject({ ok: true })
  expect(site.received).toEqual(['/swarm '])
})

test('closes the tabs of ended tasks but the last, and tells a task whose tab was closed what it showed', async () => {
  const open = new Set(['schedule', 'first', 'last'])
  const taskStages = {
    isOpenTask: (id: string) => open.has(id),
    isScheduledTask: (id: string) => id === 'schedule',
  }
  const live = `<script>setInterval(() => fetch(location.search.slice(1), { method: 'POST' }), 100)</script>`
  const { stepsOf, site } = await browse({ taskStages }, { '/live': () => ['News', live] })
  for (const id of open) await stepsOf(id).opens(`/live?${id}`)
  open.clear()
  await expect.poll(() => new Set(site.received.slice(-9))).toEqual(new Set(['/last ']))
  // The user writes to it again.
  open.add('first')
  const gone = await stepsOf('first').step('click', { ref: 'e2' })
  expect(gone.error).toContain(`It showed ${site.origin}/live?first:`)
  expect(await stepsOf('last').reads()).toContain('News')
})

test('opens a page anew after a "no", also where its address names a place on it', async () => {
  const row = `<button onclick="fetch('/rows', { method: 'POST', body: 'gone' }).catch(() => {}); this.remove()">Row 7</button>`
  const { step, opens, reads, ref, site } = await browse({}, { '/rows': () => ['Rows', row] })
  await opens('/rows#all')
  await reads()
  expect(await step('click', { ref: ref('Row 7') })).toMatchObject({ judgeAgain: true })
  expect(await reads()).not.toContain('- button')
  await opens('/rows#new')
  expect(await reads()).toContain('- button')
  expect(site.received).toEqual([])
})

test('judges the same press anew after a "no" to what it did', async () => {
  const row = `<button onclick="if (!this.title) fetch('/rows', { method: 'POST', body: 'seen' }); this.title = 'Seen'">Row 7</button>`
  const { step, opens, reads, ref, site } = await browse({}, { '/rows': () => ['Rows', row] })
  await opens('/rows')
  await reads()
  expect(await step('click', { ref: ref('Row 7') })).toMatchObject({ judgeAgain: true })
  expect(await step('click', { ref: ref('Row 7') })).toMatchObject({ ok: true, cls: 'input' })
  expect(site.received).toEqual([])
})

/** What it does can be taken back for some seconds. */
const MAILS = {
  '/mails': () =>
    [
      'Mails',
      `<p id="said"></p><script>
         let timer
         const later = (what, ms) => {
           said.innerHTML = what + ' <button onclick="clearTimeout(timer); said.textContent = \\'Taken back\\'">Undo</button>'
           timer = setTimeout(() => fetch('/' + what, { method: 'POST' }), ms)
         }
       </script>
       <button onclick="later('deleted', 6000)">Delete</button>
       <button onclick="later('sent', 13000)">Send</button>`,
    ] as const,
}

test('takes back in time what can be taken back, and leaves no page before it has sent a mail', async () => {
  const { provider, site, step, opens, reads, ref } = await browse({}, MAILS)
  await opens('/mails')
  const click = async (name: string) => {
    await reads()
    return await step('click', { ref: ref(`button "${name}"`) })
  }
  await click('Delete')
  expect(await click('Undo')).toMatchObject({ ok: true })
  expect(await reads()).toContain('Taken back')
  await click('Send')
  expect(await provider.finish('task', new AbortController().signal)).toBeUndefined()
  expect(site.received).toEqual(['/sent '])
})

test('opens the page of each task again after one of them has signed in', async () => {
  const desktop = await startDesktop()
  onTestFinished(() => desktop.stop())
  vi.stubEnv('DISPLAY', desktop.display)
  const { provider, site, stepsOf } = await browse()
  const [mail, plants] = [stepsOf('mail'), stepsOf('plants')]
  await mail.opens('/account')
  await plants.opens('/plants')
  await plants.reads()
  const window = await provider.userPages.open('mail', site.origin)
  expect(await until(() => site.received.includes('/signed-in '), 20_000)).toBe(true)
  await window.close()
  expect(await window.closed).toBe('changed')
  expect(await plants.reads()).toContain('Page Title: Plants')
  expect(await mail.reads()).toContain('user=ann T4711')
  await plants.opens('/account')
  expect(await plants.reads()).toContain('user=ann')
})

test('asks about what a page saves of a draft as a harmless link leaves it', async () => {
  const note = `<textarea aria-label="Note"></textarea> <a href="/plants">Plants</a><script>
    onpagehide = () => navigator.sendBeacon('/kept', document.querySelector('textarea').value)
  </script>`
  const { site, step, opens, reads, ref } = await browse({}, { '/note': () => ['Note', note] })
  await opens('/note')
  await reads()
  await step('type', { ref: ref('textbox "Note"'), text: 'The key lies under the stone' })
  const left = await step('click', { ref: ref('link "Plants"') })
  const { late } = left.judgeAgain ? left : await step('snapshot')
  expect(left.judgeAgain || late).toBeTruthy()
  expect(site.received).toEqual([])
})

test('has a page save once more what its field holds, which it gave up sending before the answer', async () => {
  const field = `<textarea aria-label="Note" oninput="
    fetch('/saved', { method: 'POST', body: this.value, signal: AbortSignal.timeout(1000) }).catch(() => {})
  "></textarea>`
  const { site, step, opens, reads, ref } = await browse({}, { '/note': () => ['Note', field] })
  await opens('/note')
  await reads()
  const typed = await step('type', { ref: ref('textbox "Note"'), text: 'Water the leeks' })
  const asked = await typed.again()
  await pause(1_500)
  expect(await asked.approve()).toMatchObject({ ok: true })
  expect(site.received).toEqual(['/saved Water the leeks'])
})

test('counts to a task also the tabs that a link of its page opens without telling them where from', async () => {
  const links =
    '<a href="/plants" target="_blank">Plants</a> <a href="/login" target="_blank" rel="noopener">Members</a>'
  const { step, opens, reads, ref } = await browse({}, { '/links': () => ['Links', links] })
  await opens('/links')
  await reads()
  for (const name of ['Plants', 'Members']) await step('click', { ref: ref(`link "${name}"`) })
  const { text } = await step('tabs', { action: 'list' })
  expect(text).toMatch(/0: \(current\) \[Links\].*\n- 1: \[Plants\].*\n- 2: \[Sign in\]/)
})

test('asks about what a link deletes also where that opens in a tab which the browser tells nothing of', async () => {
  const asked: string[] = []
  const pages: Pages = {
    '/rows': () => ['Rows', '<table><tr><td>Mia Wolf<td><a href="/rows/delete?id=7">Delete</a></table>'],
    '/rows/delete': (query: URLSearchParams) => [asked.push(String(query)) ? 'Deleted' : '', ''],
  }
  const { step, opens, reads, ref } = await browse({}, pages)
  await opens('/rows')
  await reads()
  const click = await step('click', { ref: ref('link "Delete"'), button: 'middle' })
  expect(click).toMatchObject({ judgeAgain: true })
  expect(asked).toEqual([])
  expect(await (await click.again()).approve()).toMatchObject({ ok: true })
  expect(asked).toEqual(['id=7'])
  expect((await step('tabs', { action: 'list' })).text).toContain('1: [Deleted]')
})

test('reads a page only once it has fetched what it shows', async () => {
  const draw = `const code = document.createElement('script'); code.src = '/slow.js'; document.body.append(code)`
  const body = `<p id="boats">Loading</p><script>send = () => { boats.textContent = 'Seven' }; onload = () => { ${draw} }</script>`
  const { opens, reads } = await browse({}, { '/boats': () => ['Boats', body] })
  await opens('/boats')
  expect(await reads()).toContain('Seven')
})
