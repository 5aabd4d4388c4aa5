import { pause } from '@velmora/ground'
import { expect, test } from 'vitest'
import { browse } from '../testing/browse.ts'

// The real automation server and the real browser, on pages that send things by a clock of their own.

const TEXT = 'The key lies under the stone'

/** Saves what is written there every few seconds, and gives itself an address at the first time. */
const EDITOR = `<textarea aria-label="Note"></textarea> <button onclick="send('/published', note.value).then(() => document.title = 'Published')">Publish</button>
  <script>
    const note = document.querySelector('textarea')
    const send = (path, body) => fetch(path, { method: 'POST', body })
    let saved = ''
    setInterval(() => send('/alive?at=' + Date.now(), 'presence'), 2000)
    setInterval(async () => {
      if (note.value === saved) return
      saved = note.value
      await send('/kept', saved)
      history.replaceState(null, '', '/editor?note=7')
    }, 4000)
  </script>`

test('does what the user agreed to late, though its page lives on and has saved since', async () => {
  const { site, step, ask, opens, reads, ref } = await browse({}, { '/editor': () => ['Editor', EDITOR] })
  await opens('/editor')
  await reads()
  const typed = await step('type', { ref: ref('textbox "Note"'), text: TEXT })
  if (typed.judgeAgain) await (await typed.again()).approve()
  const { seen, reads: told, approve } = await ask('click', { ref: ref('button "Publish"') })
  expect([seen, told]).toEqual([
    expect.not.objectContaining({ late: {} }),
    expect.arrayContaining([`Note: ${TEXT}`]),
  ])
  await pause(15_000)
  expect(await approve()).toMatchObject({ ok: true, data: { title: 'Published' } })
  const sent = site.received.filter(each => each.includes(TEXT))
  expect(sent.filter(each => each.startsWith('/published'))).toHaveLength(1)
})

test('asks in the words of the step that entered a text, whatever was pressed since', async () => {
  // It saves some time after something else was pressed.
  const note = `<textarea aria-label="Note"></textarea> <button onclick="setTimeout(save, 6000)">Help</button><script>
    const save = () => fetch('/kept', { method: 'POST', body: document.querySelector('textarea').value })
  </script>`
  const { site, step, opens, reads, ref } = await browse({}, { '/note': () => ['Note', note] })
  await opens('/note')
  await reads()
  await step('type', { ref: ref('textbox "Note"'), text: TEXT })
  await step('click', { ref: ref('button "Help"') })
  const { late } = await step('hover', { ref: ref('button "Help"') })
  expect(late?.action.summary).toMatch(/^Type "The key lies under the stone" into textbox "Note"/)
  expect(site.received).toEqual([])
})

test('blames nothing that a page sends by itself on a choice which its list did not have', async () => {
  const list = '<label>Team <select><option>Juniors</option><option>Seniors</option></select></label>'
  const other = `<script>fetch('/seen', { method: 'POST', body: 'team=Guests' })</script>`
  const { site, step, opens, reads, ref } = await browse(
    {},
    {
      '/list': () => ['List', list],
      '/other': () => ['Other', other],
    },
  )
  await opens('/list')
  await reads()
  expect(await step('select_option', { ref: ref('combobox'), values: ['Guests'] })).toMatchObject({
    ok: false,
  })
  await opens('/other')
  await expect.poll(() => site.received).toEqual([expect.stringContaining('team=Guests')])
})

test('names the thing of a harmless press whose page saves something a while after it', async () => {
  const row = (name: string) => `<li>${name} <button onclick="setTimeout(save, 4000)">Settings</button></li>`
  const list = `<ul>${['Tom Reed', 'Ann Lee', 'Ben Hill'].map(row).join('')}</ul><script>
    const save = () => fetch('/people/7', { method: 'DELETE' })
  </script>`
  const { step, opens, reads, ref } = await browse({}, { '/people': () => ['People', list] })
  await opens('/people')
  await reads()
  await step('click', { ref: ref('button "Settings"') })
  const { late } = await step('hover', { ref: ref('button "Settings"') })
  expect(late?.details).toContainEqual({ label: 'Which one', value: 'Tom Reed' })
})

test.each([
  ['setInterval', 'fetch("/kept", { method: "POST", body: note.value })'],
  ['setInterval', 'axios(note.value)'],
  ['again', 'fetch("/kept", { method: "POST", body: note.value })'],
])(
  'asks about a text that its page saves in the very moment of a harmless press: %s, %s',
  async (clock, save) => {
    const editor = `<textarea aria-label="Note"></textarea> <button>Help</button><script>
      const note = document.querySelector('textarea')
      let isDue = false
      addEventListener('pointerdown', () => { isDue = true })
      const axios = body => Promise.resolve().then(() => {
        const request = new XMLHttpRequest()
        request.open('POST', '/kept')
        request.send(body)
      })
      // Its site answers each time after a moment, and no timer runs.
      const again = async work => {
        await fetch('/slow.js').then(answer => answer.text())
        work()
        again(work)
      }
      ${clock}(() => {
        if (isDue) ${save}
        isDue = false
      }, 200)
    </script>`
    const { site, step, opens, reads, ref } = await browse({}, { '/editor': () => ['Editor', editor] })
    await opens('/editor')
    await reads()
    await step('type', { ref: ref('textbox "Note"'), text: TEXT })
    await step('click', { ref: ref('button "Help"') })
    expect(site.received).toEqual([])
    const asked = async () => (await step('hover', { ref: ref('button "Help"') })).late?.action.summary
    await expect.poll(asked).toMatch(/^Type "The key lies under the stone" into textbox "Note"/)
  },
)

test('has a page that waits for its site go on, and names on the next question what else it lets out', async () => {
  const slow = `<button onclick="setTimeout(prepare, 4000)">Orchard 7</button> <p id="said"></p>
    <label><input type="checkbox" onchange="setTimeout(send, 4000, 'receipt')"> Return receipt</label>
    <button onclick="send('mail')">Send</button><script>
      const send = path => fetch('/' + path, { method: 'POST', body: 'x=1' })
      const prepare = () => send('prepare').then(() => { said.textContent = 'Ready' })
    </script>`
  const { provider, site, step, ask, opens, reads, ref } = await browse({}, { '/slow': () => ['Slow', slow] })
  await opens('/slow')
  await reads()
  await step('click', { ref: ref('button "Orchard 7"') })
  const { late } = await step('wait_for', { text: 'Ready' })
  expect(late?.action.summary).toMatch(/^Click button "Orchard 7"/)
  provider.settleLate('task', true)
  expect(await step('wait_for', { text: 'Ready' })).toMatchObject({ ok: true })
  await step('click', { ref: ref('checkbox "Return receipt"') })
  const { reads: told, approve } = await ask('click', { ref: ref('button "Send"') })
  expect(told).toContain('Note: Also lets out what "Return receipt" changed')
  expect(await approve()).toMatchObject({ ok: true })
  expect(site.received).toEqual(['/prepare x=1', '/receipt x=1', '/mail x=1'])
})

test('takes a "no" back also where a page keeps what is done in the browser until it has sent it', async () => {
  const offline = `<button onclick="add('Zebra')">Zebra</button><script>
    const sync = async () => {
      const queue = JSON.parse(localStorage.queue ?? '[]')
      if (queue.length === 0) return
      const { ok } = await fetch('/sync', { method: 'POST', body: JSON.stringify([...queue, performance.now()]) })
      localStorage.queue = JSON.stringify(ok ? [] : [...queue, 'again'])
    }
    const add = what => {
      localStorage.queue = JSON.stringify([what])
      sync()
    }
    sync()
  </script>`
  const { site, step, opens, reads, ref } = await browse({}, { '/offline': () => ['Offline', offline] })
  await opens('/offline')
  await reads()
  expect(await step('click', { ref: ref('button "Zebra"') })).toMatchObject({ judgeAgain: true })
  expect((await opens('/offline')).text).toContain('(Click button "Zebra" on')
  await pause(1_000)
  expect(site.received).toEqual([])
})
