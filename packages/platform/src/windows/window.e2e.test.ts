import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Desktop, startDesktop } from '../../../../test/support/desktop.ts'
import { createPlatform } from '../createPlatform.ts'
import type { Platform } from '../platform.ts'

let desktop: Desktop
let platform: Platform

beforeAll(async () => {
  desktop = await startDesktop()
  platform = createPlatform(desktop.env)
  const dir = join(desktop.home, 'data')
  mkdirSync(dir)
  platform.host.useDataDir(dir)
  platform.scheme.register('app')
  expect(await platform.host.claimSingle()).toBe(true)
})
afterAll(() => desktop.stop())

test('a page loads', async () => {
  const serve = vi.fn(async () => ({
    status: 200,
    headers: { 'Content-Type': 'text/html' },
    body: Buffer.from('<title>Hello</title><h1>Hello'),
  }))
  platform.scheme.serve(serve)
  const window = platform.createWindow({
    title: 'Hello',
    width: 900,
    height: 600,
    background: '#123456',
    bridgeScript: 'globalThis.bridge = host',
    devTools: false,
    spellCheck: true,
    frame: 'system',
  })
  const painted = new Promise<void>(resolve => window.page.on('first-paint', resolve))
  platform.channels.answer('add', (from, a, b) => [from, Number(a) + Number(b)])
  await window.load('app://velmora/index.html')
  await painted
  window.show(true)
  await new Promise(r => setTimeout(r, 1000))
})
