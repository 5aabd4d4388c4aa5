import { setTimeout as pause } from 'node:timers/promises'
import { createPlatform } from '../createPlatform.ts'

const DRAWN = 'new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve)))'
const IDLE_MS = 4000

/** Shows an empty page. Prints the moment when it is drawn, then the part of a core that this process uses idle. */
const platform = createPlatform()
platform.host.useDataDir(process.argv[2] ?? '')
platform.scheme.register('app')
platform.scheme.serve(async () => ({
  status: 200,
  headers: { 'Content-Type': 'text/html' },
  body: Buffer.from('<!doctype html><title>Empty</title>&nbsp;'),
}))
await platform.host.claimSingle()
const window = platform.createWindow({
  title: 'Empty',
  width: 1200,
  height: 800,
  background: '#ffffff',
  bridgeScript: '',
  devTools: false,
  spellCheck: false,
  frame: 'system',
})
window.page.on('first-paint', () => window.show(true))
const shown = new Promise<void>(resolve => window.on('focus', resolve))
await window.load('app://empty/index.html')
await shown
await window.page.run(DRAWN)
const drawnAt = Date.now()

await pause(1000)
const before = process.cpuUsage()
await pause(IDLE_MS)
const { user, system } = process.cpuUsage(before)
process.stdout.write(JSON.stringify({ drawnAt, idle: (user + system) / 1000 / IDLE_MS }))
platform.host.exit(0)
