import { execFileSync } from 'node:child_process'
import { mkdir } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Deferred, pause } from '@velmora/ground'
import { expect, onTestFinished, test } from 'vitest'
import { startDesktop } from '../../../../test/support/desktop.ts'
import { resolveBrowserOptions } from '../launch/BrowserOptions.ts'
import { prepareProfile } from '../launch/prepareProfile.ts'
import { browse } from '../testing/browse.ts'
import { realBrowser } from '../testing/realBrowser.ts'
import { PageWindow } from './PageWindow.ts'

test('sends nothing to a search engine that is typed before the page is there', async () => {
  const desktop = await startDesktop()
  const shown = new Deferred<void>()
  const site = createServer(async (_, response) => {
    await pause(5_000)
    response.end('Sign in', () => shown.resolve())
  })
  onTestFinished(async () => {
    site.close()
    await desktop.stop()
  })
  await new Promise<void>(resolve => site.listen(0, '127.0.0.1', resolve))
  const url = `http://127.0.0.1:${(site.address() as AddressInfo).port}/`
  const env = { DISPLAY: `${desktop.env.DISPLAY}`, HOME: desktop.home }
  const settings = { ...resolveBrowserOptions(realBrowser(desktop.home)), env }
  await prepareProfile(settings.profileDir)
  await mkdir(settings.outputDir, { recursive: true })
  const window = await PageWindow.open(settings, { url, cookies: [], logins: [], stored: {} })
  execFileSync('xdotool', ['type', 'my secret\n'], { env: desktop.env })
  await shown.promise
  await pause(2_000)
  await window.close()
  expect((await window.closed)?.url).toBe(url)
})

/** It sends what it has kept in the browser, also when it is opened anew. */
const OUTBOX = `<button onclick="localStorage.box = 'milk'; send()">Put on the list</button><script>
  const send = () => localStorage.box && fetch('/list', { method: 'POST', body: localStorage.box })
  send()
</script>`

test('sends nothing that the user refused the agent until they do it themselves, and lets its page go on with that', async () => {
  const desktop = await startDesktop()
  const env = { DISPLAY: `${desktop.env.DISPLAY}`, HOME: desktop.home }
  const { site, provider, opens, reads, ref, step } = await browse({ env }, { '/': () => ['List', OUTBOX] })
  onTestFinished(() => desktop.stop())
  await opens('/')
  await reads()
  expect(await step('click', { ref: ref('Put on'), element: 'Put on the list' })).toMatchObject({
    judgeAgain: true,
  })
  const window = await provider.userPages.open('task', `${site.origin}/`)
  await pause(2_000)
  expect(site.received).toEqual([])
  execFileSync('xdotool', ['key', 'Tab', 'Return'], { env: desktop.env })
  await pause(1_000)
  expect(site.received).toEqual(['/list milk'])
  window.close()
  await window.closed
  expect(await reads()).not.toContain('did not agree')
  expect(site.received).toEqual(['/list milk', '/list milk'])
})
