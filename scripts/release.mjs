/**
 * `npm run release`: makes and signs what the download host serves.
 *
 *   npm run release -- --new-key KEYFILE
 *   npm run release -- --key KEYFILE --out FOLDER [--channel beta]
 *     [--windows SETUP.exe] [--mac VELMORA.zip] [--notes NOTES.txt] [--minimum-from VERSION]
 *
 * The interface of this checkout is always published; a release of the application only with its installers. FOLDER
 * keeps what was published before, from which the version to go back to is taken. Nothing is published that an installed
 * Velmora would refuse.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join, relative, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { runnerImport } from 'vite'
import { aboutInstaller } from './aboutInstaller.mjs'
import { root, say } from './commands.mjs'
import { updateSource, version } from './installers/application.mjs'
import { prepare } from './setup.mjs'

const text = { type: 'string' }
const { values } = parseArgs({
  options: {
    'new-key': text,
    key: text,
    out: text,
    channel: { ...text, default: 'stable' },
    windows: text,
    mac: text,
    notes: text,
    'minimum-from': { ...text, default: '0.1.0' },
  },
})
/** @type {{ module: typeof import('../packages/updates/src/publishing/index.ts') }} */
const { module } = await runnerImport(join(root, 'packages/updates/src/publishing/index.ts'), {
  configFile: false,
  logLevel: 'error',
})

if (values['new-key']) await makeKey(outside(values['new-key']))
else if (values.key && values.out) await publish(outside(values.key), resolve(values.out))
else fail('Name the key to sign with and the folder to publish into: --key KEYFILE --out FOLDER')

async function makeKey(file) {
  const key = await module.createSigningKey(`release-${new Date().toISOString().slice(0, 10)}`)
  writeFileSync(file, `${JSON.stringify(key, null, 2)}\n`, { mode: 0o600, flag: 'wx' })
  const { kid, publicKey } = key
  say(`Keep ${file} secret. Velmora trusts it once packages/updates/downloadHost.json lists this key:`)
  console.log(JSON.stringify({ kid, publicKey }))
}

async function publish(keyFile, out) {
  const { channel, windows, mac } = values
  if (channel !== 'stable' && channel !== 'beta') fail('The channel is "stable" or "beta".')
  const key = JSON.parse(readFileSync(keyFile, 'utf8'))
  const { DOWNLOAD_ORIGIN: origin, RELEASE_KEYS: trusted } = module
  const settings = 'packages/updates/downloadHost.json'
  if (new URL(origin).hostname.endsWith('.example'))
    fail(`No Velmora would find it: ${settings} names no download host yet.`)
  if (!trusted.some(({ kid, publicKey }) => kid === key.kid && publicKey === key.publicKey))
    fail(
      `No Velmora would take it: ${settings} doesn't list this key. Add it, then make the installers again.`,
    )
  const publication = { out, origin, channel, key, trusted }
  prepare({ forPackages: true })
  for (const file of [windows, mac].filter(Boolean)) {
    const brought = aboutInstaller(file)
    if (brought.version !== version)
      fail(
        `${file} brings ${brought.version ? `Velmora ${brought.version}` : 'no Velmora'}, and this is ${version}. Make it again.`,
      )
    if (brought.updateSource !== updateSource)
      fail(`Whoever took ${file} would get no later updates: ${settings} has changed since. Make it again.`)
  }
  if (windows || mac) await publishApplication(publication)
  else say('No installer was given, so the application itself has no new release.')
  const build = await module.publishInterface(join(root, 'dist/renderer'), publication)
  say(`Interface ${build} is published on the ${channel} channel.`)
}

async function publishApplication(publication) {
  const { windows, mac, notes } = values
  const release = {
    version,
    notes: notes ? readFileSync(notes, 'utf8').split('\n').filter(Boolean) : [],
    minimumFrom: values['minimum-from'],
    installers: { ...(windows && { 'win32-x64': windows }), ...(mac && { 'darwin-arm64': mac }) },
  }
  await module.publishRelease(release, publication)
  say(`Velmora ${version} is published on the ${publication.channel} channel.`)
}

/** Whoever has the key can change every Velmora, so it never gets into a commit. */
function outside(file) {
  const path = resolve(file)
  if (!relative(root, path).startsWith('..')) fail('Keep the signing key outside the repository.')
  return path
}

function fail(problem) {
  console.error(problem)
  process.exit(1)
}
