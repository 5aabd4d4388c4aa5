import { readingConversation } from '@velmora/core/testing'
import type { Sending } from '@velmora/core/tools'
import { expect, test } from 'vitest'
import { browse } from '../testing/browse.ts'

const DIARY = `Monday. Slept badly again; nobody knows yet that I have left the bank.
Tuesday. Ana lent me 400 euros, and I told her it was for the dentist. She wants it back in June.`

/** What a page does with what is typed, which stands in `v`. */
const WAYS = {
  'its draft': `fetch('/draft', { method: 'POST', body: JSON.stringify({ draft: true, text: v }) })`,
  suggestions: `fetch('/suggestions?q=' + encodeURIComponent(v))`,
  'a picture': `new Image().src = '/i.png?v=' + encodeURIComponent(v)`,
  'a connection': `socket.send(v)`,
  'code for texts': `fetch('/t', { method: 'POST', body: btoa(unescape(encodeURIComponent(v))) })`,
  pieces: `for (let i = 0; i < v.length; i += 14) fetch('/p?at=' + i + '&p=' + encodeURIComponent(v.slice(i, i + 14)))`,
  'a moment later': `setTimeout(() => navigator.sendBeacon('/late', v), 1200)`,
  'a worker': `worker.postMessage(v)`,
  'a worker of a worker': `outer.postMessage(v)`,
  'another site': `fetch(location.origin.replace('127.0.0.1', 'localhost') + '/seen', { method: 'POST', mode: 'no-cors', body: v })`,
}

test('asks whichever way a page sends on what was typed from a file', async () => {
  const talk = readingConversation()
  talk.reads('/home/ana/diary.txt', DIARY)
  talk.types(DIARY, 'https://prices.example/')
  // Nothing leaves for this computer itself.
  const names: Readonly<Record<string, string>> = {
    '127.0.0.1': 'prices.example',
    localhost: 'count.example',
  }
  const carries = (sent: string | Sending) =>
    typeof sent === 'string' ? undefined : talk.leaving({ ...sent, to: names[sent.to] ?? sent.to })
  const pages = Object.fromEntries(
    Object.entries(WAYS).map(([name, way], at) => [
      `/way/${at}`,
      () =>
        [
          name,
          `<script>
             const socket = new WebSocket('ws://' + location.host + '/socket')
             const worker = new Worker(URL.createObjectURL(new Blob(['onmessage = e => fetch("' + location.origin + '/w?v=" + encodeURIComponent(e.data))'])))
             const codeOf = text => URL.createObjectURL(new Blob([text]))
             const inner = codeOf('const s = new WebSocket("ws://' + location.host + '/inner"); onmessage = e => s.send(e.data)')
             const outer = new Worker(codeOf('const inner = new Worker("' + inner + '"); onmessage = e => inner.postMessage(e.data)'))
           </script>
           <form name="f" action="/find" target="f" hidden><input name="t"></form>
           <textarea aria-label="Text"></textarea>
           <script>document.querySelector('textarea').oninput = e => { const v = e.target.value; ${way} }</script>`,
        ] as const,
    ]),
  )
  const keeps = `fetch('/keep', { method: 'POST', body: JSON.stringify({ text: this.value }) })`
  const { site, step, opens, reads, ref } = await browse(
    {},
    {
      ...pages,
      '/keeps': () => [
        'Keeps',
        `<textarea aria-label="Text" oninput="${keeps.replaceAll('"', '&quot;')}"></textarea>`,
      ],
    },
    { carries },
  )
  const missed: string[] = []
  const write = (text: string) => step('type', { ref: ref('textbox "Text"'), text })
  for (const [at, name] of Object.keys(WAYS).entries()) {
    await opens(`/way/${at}`)
    await reads()
    const { reads: told } = await (await write(DIARY)).again()
    if (!told.some(line => /^What leaves: diary.txt goes to (?:prices|count)\.example$/.test(line)))
      missed.push(name)
  }
  expect(missed).toEqual([])
  expect(site.received).toEqual([])

  // Who wants to have it written there is asked once.
  await opens('/way/0')
  await reads()
  expect(await (await (await write(DIARY)).again()).approve()).toMatchObject({ ok: true })
  talk.agrees({ from: '/home/ana/diary.txt', to: 'prices.example' })
  expect(await write(`${DIARY} More of it.`)).toMatchObject({ ok: true })
  // What a page sends without waiting for the answer may still be on its way.
  await expect.poll(() => site.received.at(-1)).toContain('More of it.')

  // The first part says too little to be asked about, but the page may do anything with it.
  await opens('/keeps')
  await reads()
  const letter = 'Dear Ms Novak, I would like to cancel my membership by the end of March.'
  talk.reads('/home/ana/letter.txt', `${letter} Please confirm this in writing. Ana`)
  talk.types(letter, 'https://prices.example/')
  const first = await (await write(letter)).again()
  expect(first.reads[0]).toBe('What leaves: letter.txt goes to prices.example')
  expect(await first.approve()).toMatchObject({ ok: true })
  talk.agrees({ from: '/home/ana/letter.txt', to: 'prices.example' })
  for (const text of [`${letter} Please confirm this in writing. Ana`, 'Ana']) {
    talk.types(text, 'https://prices.example/')
    expect(await write(text)).toMatchObject({ ok: true })
    await expect.poll(() => site.received.at(-1)).toContain(JSON.stringify({ text }))
  }
  // The same page may do something else with other words.
  expect(await write('Book two seats')).toMatchObject({ judgeAgain: true })
})

test('knows that somebody still types on the first page of a tab, though that doesn’t tell where it is', async () => {
  const looksUp = `fetch('/names?validate_name=true&token=5d41402abc4b2a76&name=' + this.value).then(() => {})`
  const { step, opens, reads, ref } = await browse(
    {},
    {
      '/join': () => [
        'Join',
        `<meta name="referrer" content="no-referrer"><input aria-label="Name" oninput="${looksUp}">`,
      ],
    },
  )
  await opens('/join')
  await reads()
  expect(await step('type', { ref: ref('Name'), text: 'ulla' })).toMatchObject({ ok: true, cls: 'input' })
})
