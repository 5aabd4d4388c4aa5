import { readFileSync, writeFileSync } from 'node:fs'
import { DOWNLOAD_ORIGIN, UpdatesService } from '../index.ts'
import { createSigningKey, publishRelease } from '../publishing/index.ts'

/**
 * A program for the Node.js of Windows: an installed Velmora that updates itself. Its installer is Node.js again, which
 * notes in `C:\installed` with which arguments it was started.
 */

const NOTE = `require('fs').writeFileSync('C:/installed', process.argv.slice(1).join(' ')); process.exit()`
writeFileSync('C:/note.cjs', NOTE)

const key = await createSigningKey('test')
const out = 'C:/host'
await publishRelease(
  { version: '0.2.0', notes: [], minimumFrom: '0.1.0', installers: { 'win32-x64': process.execPath } },
  { out, origin: DOWNLOAD_ORIGIN, channel: 'stable', key, trusted: [key] },
)
const updates = new UpdatesService({
  dir: 'C:\\Velmora\\updates',
  settings: { getSetting: () => undefined, setSetting() {} },
  log: { info: console.log, warn: console.log, error: console.log },
  version: '0.1.0',
  packaged: true,
  automatic: false,
  platform: 'win32-x64',
  appBundle: undefined,
  origin: DOWNLOAD_ORIGIN,
  keys: [key],
  site: 'velmora.example',
  // Under Wine, Node.js reaches no server.
  fetch: async url => new Response(readFileSync(url.replace(DOWNLOAD_ORIGIN, out))),
  quit: () => process.exit(),
  changed({ state }) {
    if (state.phase === 'error') throw new Error(state.message)
    if (state.phase !== 'ready') return
    process.env.NODE_OPTIONS = '--require C:/note.cjs'
    void updates.install()
  },
})
await updates.start()
await updates.check()
updates.download('offered')
