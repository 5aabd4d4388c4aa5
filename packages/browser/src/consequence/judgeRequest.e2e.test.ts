import { toolContext } from '@velmora/core/testing'
import { expect, test } from 'vitest'
import { browse } from '../testing/browse.ts'

test('asks what a page fetches for a press only where that may do something', async () => {
  const buttons: readonly (readonly [name: string, fetched: string])[] = [
    ['', '/termine/loeschen.php?id=7'],
    ['Row 2', '/api/slots/7/book'],
    ['Row 3', '/api/slots/7/notes'],
    // The page proves itself by the same when it only reads.
    ['Row 4', '/news?part=2&_nonce=5d41402abc'],
    ['Row 5', '/news?action=zap&part=2&_nonce=5d41402abc'],
  ]
  const shown = buttons.map(
    ([name, url]) => `<button onclick="fetch('${url}').then(each => each.text())">${name || '<i>'}</button>`,
  )
  shown.push(`<iframe hidden></iframe><button onclick="frames[0].location = '/relay?state=1'">Row 6</button>`)
  const { step, opens, reads, ref } = await browse(
    {},
    {
      '/slots': () => ['Slots', `${shown.join('')}<script>fetch('/news?part=1&_nonce=5d41402abc')</script>`],
    },
  )
  await opens('/slots')
  const asks: boolean[] = []
  for (const name of [...buttons.map(([each]) => each), 'Row 6']) {
    await reads()
    const pressed = await step('click', { ref: ref(name || 'button [ref') })
    asks.push(pressed.judgeAgain === true)
  }
  expect(asks).toEqual([true, true, false, false, true, true])

  // What was sent for a press says nothing of what the page does by itself.
  await reads()
  const booking = await step('click', { ref: ref('Row 2') })
  expect(await (await booking.again()).approve()).toMatchObject({ ok: true })
  await reads()
  // Pressed once more, it may do something else, and is tried anew.
  expect(await step('click', { ref: ref('Row 2') })).toMatchObject({ judgeAgain: true })
})

test('asks for what a page of a small device doesn’t wait for, or would have loaded ahead', async () => {
  const request = (path: string) => `const r = new XMLHttpRequest(); r.open(\`GET\`, \`${path}\`);`
  const rules = `{ prefetch: [{ source: 'list', urls: ['/boats/7/delete'], eagerness: 'immediate' }] }`
  const ways: readonly (readonly [way: string, isAsked: boolean])[] = [
    ['fetch(`/player/next`)', true],
    [`${request('/forward')} r.send()`, true],
    ['fetch(`/rooms`).then(each => each.text())', false],
    ['(async () => (await fetch(`/rooms`)).text())()', false],
    ['(async () => fetch(`/rooms`))().then(each => each.text())', false],
    [`${request('/rooms')} r.onload = () => {}; r.send()`, false],
    [`${request('/rooms')} r.send(); r.addEventListener(\`load\`, () => {})`, false],
    [`ahead(${rules.replaceAll("'", '`')})`, false],
  ]
  const shown = ways.map(([way], index) => `<button onclick="${way}">Row ${index}</button>`)
  const ahead = `<script>const ahead = rules => document.head.append(Object.assign(
    document.createElement('script'), { type: 'speculationrules', textContent: JSON.stringify(rules) }))</script>`
  const received: string[] = []
  const note = (path: string) => (): [string, string] => [path, String(received.push(path))]
  const { step, opens, reads, ref } = await browse(
    {},
    {
      '/player': () => ['Player', shown.join('') + ahead],
      ...Object.fromEntries(
        ['/player/next', '/forward', '/rooms', '/boats/7/delete'].map(path => [path, note(path)]),
      ),
    },
  )
  await opens('/player')
  const asks: boolean[] = []
  for (const index of ways.keys()) {
    await reads()
    asks.push((await step('click', { ref: ref(`Row ${index}`) })).judgeAgain === true)
  }
  await new Promise(resolve => setTimeout(resolve, 500))
  expect(asks).toEqual(ways.map(([, isAsked]) => isAsked))
  expect(received).toEqual(Array(5).fill('/rooms'))
})

test('shows the page of a form that waits to be sent', async () => {
  const form = '<form method="post" action="/crew"><button>Row 1</button></form>'
  const { step, opens, reads, ref } = await browse({}, { '/boats': () => ['Boats', form] })
  await opens('/boats')
  await reads()
  const pressed = await step('click', { ref: ref('Row 1') })
  expect((await pressed.again()).seen).toMatchObject({ picture: { mediaType: 'image/jpeg' } })
})

test('presses "Delete" without a question where the page asks by itself', async () => {
  const boats = `<p>Seagull <button onclick="really.showModal()">Delete</button></p>
    <p>Old oars <button onclick="fetch('/oars', { method: 'POST' })">Delete</button></p>
    <dialog id="really">Delete it for ever? <button onclick="fetch('/boat', { method: 'DELETE' })">Delete it</button></dialog>
    <script>fetch('/boats/list')</script>`
  const { ask, step, opens, reads, ref, site, provider } = await browse(
    {},
    { '/boats': () => ['Boats', boats] },
  )
  await opens('/boats')
  const buttons = (await reads()).matchAll(/button "Delete" \[ref=(\w+)/g)
  const [seagull, oars] = [...buttons].map(([, found]) => found)
  const late = await step('click', { ref: oars })
  expect(late.judgeAgain).toBe(true)
  expect((await late.again()).reads[0]).toContain('What it does: deletes')
  // Refused, and then agreed to.
  const { ok, content } = await (await ask('click', { ref: oars })).approve()
  expect([ok, JSON.stringify(content)]).toEqual([true, expect.not.stringContaining('as before')])
  await reads()
  expect(await step('click', { ref: seagull })).toMatchObject({ ok: true, cls: 'input' })
  await reads()
  const click = provider.list().find(({ name }) => name === 'browser_click')
  expect(click?.classify({ ref: ref('Delete it"') }, toolContext()).class).toBe('delete')
  expect(site.received).toEqual(['/oars '])
})

test('asks about the answer to a page’s own question also where that is called like what brought it', async () => {
  const dialog = (text: string, press: string) =>
    `<div><button>Dismiss</button><div role="dialog" aria-label="Account">${text}
      <button onclick="${press}">Close account</button></div></div>`
  const question = dialog(
    '<p>Are you sure you want to close Old Bank? It will be permanently deleted.</p><button>Cancel</button>',
    "fetch('/old-bank', { method: 'POST' })",
  )
  const menu = dialog(
    '<button>Link account</button>',
    "this.parentNode.parentNode.remove(); document.body.append(document.querySelector('template').content)",
  )
  const account = `<button>Save</button><template>${question}</template>${menu}`
  const { site, step, opens, reads, ref } = await browse({}, { '/account': () => ['Account', account] })
  await opens('/account')
  await reads()
  expect(await step('click', { ref: ref('button "Close account"') })).toMatchObject({ ok: true })
  await reads()
  const closed = await step('click', { ref: ref('button "Close account"') })
  expect([closed.cls, site.received]).toEqual(['input', []])
  expect((await closed.again()).reads.join()).toContain('Old Bank')
})

test('asks once about a link that deletes: as its page does, or else about its address', async () => {
  const gone: string[] = []
  const link = (name: string, more = '') =>
    `<li>${name} <a href="/boats/delete?name=${name}" ${more}><b>Delete ${name}</b></a>`
  const boats = `<ul>${link('Seagull', `onclick="return confirm('Really?')"`)}${link('Oars')}
    ${link('Rope', 'target="_blank"')}</ul><p>Seen today</p>
    <button onclick="if (confirm('Are you sure?')) fetch('/said', { method: 'POST' })">Publish</button>
    <button onclick="if (confirm('Publish 4 more?')) fetch('/more', { method: 'POST' })">Publish now</button>
    <button onclick="sure.showModal()">Publish later</button>
    <dialog id="sure">Are you sure? <button onclick="sure.close(); fetch('/later', { method: 'POST' })">Yes</button></dialog>
    <button onclick="fetch('/first', { method: 'POST' }).then(() => more.showModal())">Publish first</button>
    <dialog id="more">Continue? <button onclick="fetch('/second', { method: 'POST' })">Yes</button></dialog>`
  const { ask, site, step, opens, reads, ref, provider } = await browse(
    {},
    {
      '/boats': () => ['Boats', boats],
      '/boats/delete': query => {
        gone.push(query.get('name') ?? '')
        return ['Boats', 'It is gone.']
      },
    },
  )
  await opens('/boats')
  await reads()
  expect(await step('click', { ref: ref('Delete Seagull') })).toMatchObject({ ok: true, cls: 'input' })
  expect(await step('handle_dialog', { accept: false })).toMatchObject({ ok: true })
  for (const name of ['Oars', 'Rope']) {
    await reads()
    const pressed = await step('click', { ref: ref(`Delete ${name}`) })
    expect(pressed).toMatchObject({ judgeAgain: true, cls: 'input' })
    expect((await pressed.again()).reads[0]).toContain('What it does: deletes')
  }
  // The user said no each time, and the page goes on.
  expect(await reads()).toContain('Seen today')
  const enter = await step('press_key', { key: 'Enter' })
  expect(enter).toMatchObject({ judgeAgain: true })
  expect(gone).toEqual([])
  expect(await (await enter.again()).approve()).toMatchObject({ ok: true })
  expect(gone).toEqual(['Rope'])

  await opens('/boats')
  await reads()
  await (await ask('click', { ref: ref('"Publish"') })).approve()
  expect(await step('handle_dialog', { accept: true })).toMatchObject({ ok: true, cls: 'input' })
  expect(site.received).toEqual(['/said '])
  await reads()
  await (await ask('click', { ref: ref('"Publish later"') })).approve()
  await reads()
  expect(await step('click', { ref: ref('"Yes"') })).toMatchObject({ ok: true, cls: 'input' })
  expect(site.received).toEqual(['/said ', '/later '])
  // This box tells more than the question before it.
  await reads()
  await (await ask('click', { ref: ref('"Publish now"') })).approve()
  const tool = provider.list().find(({ name }) => name === 'browser_handle_dialog')
  expect(tool?.classify({ accept: true }, toolContext()).class).toBe('publish')
  await step('handle_dialog', { accept: false })
  // What the user agreed to has gone out already.
  await reads()
  await (await ask('click', { ref: ref('"Publish first"') })).approve()
  await reads()
  expect(await step('click', { ref: ref('"Yes"') })).toMatchObject({ judgeAgain: true })
  expect(site.received).toEqual(['/said ', '/later ', '/first '])
})

test('asks before it deletes what only the browser has', async () => {
  const notes = `<ul id="notes"><li>Buy a rope <button>Delete</button></ul>
    <button onclick="notes.innerHTML = ''">Clear the list</button>
    <script>
      fetch('/notes/settings')
      const add = words => notes.innerHTML += '<li>' + words.join(' ') + ' <button>Delete</button> <button>×</button> <button>Hide</button>'
      localStorage.notes = JSON.stringify([{ title: ['Call', 'Ann'].join(' ') }])
      localStorage.look = 'dark'
      add(['Call', 'Ann'])
      add(['Not', 'saved', 'yet'])
    </script>`
  const { opens, reads, provider } = await browse({}, { '/notes': () => ['Notes', notes] })
  await opens('/notes')
  const buttons = (await reads()).matchAll(/button "(.*)" \[ref=(\w+)/g)
  const click = provider.list().find(({ name }) => name === 'browser_click')
  const classes = [...buttons].map(([, name, ref]) => [name, click?.classify({ ref }, toolContext()).class])
  expect(classes).toEqual([
    ['Delete', 'input'],
    ['Delete', 'delete'],
    ['×', 'delete'],
    ['Hide', 'delete'],
    ['Delete', 'delete'],
    ['×', 'input'],
    ['Hide', 'input'],
    ['Clear the list', 'communicate'],
  ])
})
