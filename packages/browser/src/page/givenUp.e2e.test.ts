import { pause } from '@velmora/ground'
import { expect, test } from 'vitest'
import { browse } from '../testing/browse.ts'
import type { Pages } from '../testing/localSite.ts'

// The real automation server and the real browser, on pages that don't wait for the user.

const book = (signal: string, then = '') => `<button onclick="book()">Orchard 7</button><script>
  const book = () => fetch('/orchard', { method: 'POST', body: 'tree=7', signal: ${signal} }).then(
    () => { document.title = 'Booked' },
    () => { ${then} },
  )
</script>`

const PAGES: Pages = {
  '/patient': () => ['Patient', book('AbortSignal.timeout(1500)')],
  '/leaving': () => ['Leaving', book('AbortSignal.timeout(1500)', 'location = "/patient"')],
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

test('does nothing to the thing that its page chose next, once it gave up what the user agreed to', async () => {
  const rows = ['Mailbox full', 'Bill of May', 'Choir'].map(
    (name, at) => `<tr role="row" aria-selected="${at === 0}"><td>${name}</td><td>${at + 3} kB</td></tr>`,
  )
  const mails = `<table role="grid" aria-multiselectable="true">${rows.join('')}</table>
    <button onclick="zap()">Zap</button><script>
      const zap = () => {
        const row = document.querySelector('[aria-selected=true]')
        const signal = AbortSignal.timeout(1500)
        fetch('/zap', { method: 'POST', body: row.innerText, signal }).catch(() => {})
        row.nextSibling.setAttribute('aria-selected', 'true')
        row.remove()
      }
    </script>`
  const { site, step, opens, reads, ref } = await browse({}, { '/mails': () => ['Mails', mails] })
  await opens('/mails')
  await reads()
  const { reads: told, approve } = await (await step('click', { ref: ref('button "Zap"') })).again()
  expect(told.join()).toContain('Mailbox full')
  await pause(3_500)
  expect(await approve()).toMatchObject({ ok: false, error: expect.stringContaining('nothing was sent') })
  expect(site.received).toEqual([])
})

test('knows that a question has become vain once its page has left', async () => {
  const { provider, site, step, opens, reads, ref } = await browse({}, PAGES)
  await opens('/leaving')
  await reads()
  const input = { ref: ref('button "Orchard 7"') }
  await step('click', input)
  await expect.poll(() => provider.takeBack('task', 'call 2'), { timeout: 8_000 }).toBe(true)
  await reads()
  expect(await step('click', { ref: ref('button "Orchard 7"') })).toMatchObject({ judgeAgain: true })
  expect(site.received).toEqual([])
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
