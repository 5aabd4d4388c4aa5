import { pause } from '@velmora/ground'
import { expect, test } from 'vitest'
import { browse } from '../testing/browse.ts'
import type { Pages } from '../testing/localSite.ts'

// The real automation server and the real browser, on pages that don't wait for the user.

const book = (
  signal: string,
  then = '',
  body = "'tree=7'",
) => `<button onclick="book()">Orchard 7</button><script>
  let count = 0
  const book = () => fetch('/orchard', { method: 'POST', body: ${body}, signal: ${signal} }).then(
    () => { document.title = 'Booked' },
    () => { ${then} },
  )
</script>`

const PAGES: Pages = {
  '/orchard': () => ['Thanks', ''],
  '/patient': () => ['Patient', book('AbortSignal.timeout(1500)')],
  '/numbered': () => ['Numbered', book('AbortSignal.timeout(1500)', '', '`tree=7&try=` + ++count')],
  '/leaving': () => [
    'Leaving',
    `<input type="password" value="of a new member">${book('AbortSignal.timeout(1500)', 'location = "/patient"')}`,
  ],
  '/retrying': () => [
    'Retrying',
    `${book('AbortSignal.timeout(1500)', 'document.body.hidden = true')}<script>
      const plain = fetch
      const tryAgain = (url, given) => plain(url, { ...given, body: given.body + '&try=' + ++count })
      fetch = (...given) => tryAgain(...given).catch(() => tryAgain(...given))
    </script>`,
  ],
  '/reloading': () => [
    'Reloading',
    `${book(
      'AbortSignal.timeout(1500)',
      'location.reload()',
      '(localStorage.left = JSON.stringify({ tree: 7 }))',
    )}<script>if (localStorage.left) book()</script>`,
  ],
  '/renewing': () => [
    'Renewing',
    `<script>document.cookie = 'session=' + Date.now(); fetch('/welcome', { method: 'POST' })</script>`,
  ],
  '/other': () => [
    'Signing in',
    `<input type="password" value="pear tree 7"><script>
      fetch('/welcome', { method: 'POST' }).then(() => {
        document.cookie = 'session=T1'
        return fetch('/orchard')
      })
    </script>`,
  ],
  '/late': () => [
    'Late',
    `<button onclick="setTimeout(book, 4000)">Row 7</button>${book('AbortSignal.timeout(1500)')}`,
  ],
}

test('does once what the user agreed to, though the page had given it up by then', async () => {
  const { provider, site, step, opens, reads, ref } = await browse({}, PAGES)
  await opens('/patient')
  await reads()
  const asked = await step('click', { ref: ref('button "Orchard 7"') })
  expect(asked).toMatchObject({ judgeAgain: true })
  const { approve } = await asked.again()
  await pause(3_500)
  expect(provider.userPages.unsentBeside('other')).toEqual([])
  expect(await approve()).toMatchObject({ ok: true, data: { title: 'Booked' } })
  expect(site.received).toEqual(['/orchard tree=7'])
})

test('goes on after a late answer with what its page sends only once its site has answered', async () => {
  const members = `<button onclick="add('Ann')">Ann</button><script>
    const socket = new WebSocket('ws://' + location.host + '/answering')
    const say = text => new Promise((resolve, reject) => {
      const patience = setTimeout(reject, 2000)
      socket.onmessage = () => [clearTimeout(patience), resolve()]
      socket.send(text)
    })
    const add = name => say('new ' + name).then(() => say('password of ' + name))
      .then(() => { document.title = 'Added' }, () => { document.title = 'Gave up' })
  </script>`
  const { site, step, opens, reads, ref } = await browse({}, { '/members': () => ['Members', members] })
  await opens('/members')
  await reads()
  const { approve } = await (await step('click', { ref: ref('button "Ann"') })).again()
  await pause(4_000)
  expect(await approve()).toMatchObject({ ok: true, data: { title: 'Added' } })
  expect(site.received).toEqual(['/answering new Ann', '/answering password of Ann'])
  await (await step('click', { ref: ref('button "Ann"') })).again()
  await pause(4_000)
  // Whoever goes on without an answer has none.
  expect(await reads()).toContain('Added')
  await pause(2_500)
  expect(await reads()).toContain('Gave up')
  expect(site.received).toHaveLength(2)
})

test('does what the user agreed to, and nothing to the thing that its page chose next once it had given that up', async () => {
  const rows = ['Mailbox full', 'Bill of May', 'Choir'].map(
    (name, at) => `<tr role="row" aria-selected="${at === 0}"><td>${name}</td><td>${at + 3} kB</td></tr>`,
  )
  const mails = `<table role="grid" aria-multiselectable="true">${rows.join('')}</table>
    <button onclick="zap()">Zap</button><script>
      const zap = () => {
        const row = document.querySelector('[aria-selected=true]')
        const signal = AbortSignal.timeout(1500)
        fetch('/orchard', { method: 'POST', body: row.innerText, signal }).catch(() => {})
        row.nextSibling.setAttribute('aria-selected', 'true')
        row.remove()
      }
    </script>`
  const { site, step, opens, reads, ref } = await browse({}, { ...PAGES, '/mails': () => ['Mails', mails] })
  await opens('/mails')
  await reads()
  const { reads: told, approve } = await (await step('click', { ref: ref('button "Zap"') })).again()
  expect(told.join()).toContain('Mailbox full')
  await pause(3_500)
  expect(await approve()).toMatchObject({ ok: true, sideEffect: 'applied' })
  expect(site.received).toEqual(['/orchard Mailbox full\t3 kB'])
})

test.each([
  ['its page has gone on', '/leaving', 'tree=7'],
  ['its page numbers each try', '/numbered', 'tree=7&try=1'],
])('does once what the user agreed to, though %s by then', async (_, path, sent) => {
  const { provider, site, step, opens, reads, ref } = await browse({}, PAGES)
  await opens(path)
  await reads()
  const { approve } = await (await step('click', { ref: ref('button "Orchard 7"') })).again()
  await pause(14_000)
  expect(provider.takeBack('task', 'call 2')).toBe(false)
  const [told] = (await approve()).content
  expect(told).toMatchObject({ text: expect.stringContaining('as the user had agreed') })
  await pause(2_000)
  expect(site.received).toEqual([`/orchard ${sent}`])
})

test.each([
  ['tries again by a function of its own', '/retrying', 'tree=7&try=1'],
  ['opens itself anew and tries again', '/reloading', '{"tree":7}'],
])('does nothing before the user has agreed, and then once, though its page %s', async (_, path, sent) => {
  const { site, step, opens, reads, ref } = await browse({}, PAGES)
  await opens(path)
  await reads()
  const { approve } = await (await step('click', { ref: ref('button "Orchard 7"') })).again()
  await pause(14_000)
  expect(site.received).toEqual([])
  expect(await approve()).toMatchObject({ ok: true })
  await pause(4_000)
  expect(site.received).toEqual([`/orchard ${sent}`])
})

test.each([
  ['nothing for whoever signed in', '/other', 'Somebody has signed in or out there', []],
  ['it though its site renewed the session', '/renewing', 'as the user had agreed', ['/orchard tree=7']],
])('does %s after its page had given it up', async (_, path, said, sent) => {
  const { site, step, stepsOf, opens, reads, ref } = await browse({}, PAGES)
  await opens('/renewing')
  await opens('/leaving')
  await reads()
  const { approve } = await (await step('click', { ref: ref('button "Orchard 7"') })).again()
  await pause(2_500)
  await stepsOf('other').opens(path)
  await pause(10_000)
  expect(JSON.stringify(await approve())).toContain(said)
  expect(site.received.filter(each => each.startsWith('/orchard'))).toEqual(sent)
})

test('tells of what a page gave up before anybody was asked about it', async () => {
  const { site, step, opens, reads, ref } = await browse({}, PAGES)
  await opens('/late')
  await reads()
  await step('click', { ref: ref('button "Row 7"') })
  await pause(8_000)
  expect((await step('snapshot')).text).toMatch(/for an earlier step \(Click button "Row 7".*gave it up/)
  expect(site.received).toEqual([])
})

test('asks about another button, though it sends the same as one whose page never heard of its "yes"', async () => {
  const unheard = `<button onclick="send({ signal: AbortSignal.timeout(1500) })">Orchard</button>
    <button onclick="send()">Meadow</button><script>
      const send = more => fetch('/never', { method: 'POST', ...more }).catch(() => {})
    </script>`
  const { site, step, opens, reads, ref } = await browse({}, { '/unheard': () => ['Unheard', unheard] })
  await opens('/unheard')
  await reads()
  const { approve } = await (await step('click', { ref: ref('button "Orchard"') })).again()
  await approve()
  await pause(2_000)
  expect(await step('click', { ref: ref('button "Meadow"') })).toMatchObject({ judgeAgain: true })
  expect(site.received).toEqual(['/never '])
})
