import { execFileSync } from 'node:child_process'
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Answer } from '@velmora/download/testing'
import { macTools, type ReleaseHost, startReleaseHost } from '@velmora/updates/testing'
import { expect, onTestFinished, vi } from 'vitest'
import type { Desktop } from '../support/desktop.ts'
import { PATIENCE } from '../support/patience.ts'
import { gate, test } from './journey.ts'

const HOME = 'What should Velmora do?'

test('a release is found, installed and reported, and the version before comes back', async ({
  desktop,
  start,
}) => {
  const host = await openHost()
  for (const version of ['0.0.9', '0.2.0']) await host.release(version, archive(desktop, version))
  const { bin, opened } = macTools(desktop.home)
  const bundle = join(desktop.home, 'Applications/Velmora.app')
  mkdirSync(bundle, { recursive: true })
  const env = (version: string) => ({
    ...installation(desktop, host, { version, platform: 'darwin-arm64', appBundle: bundle }),
    PATH: `${bin}${delimiter}${desktop.env.PATH}`,
  })
  const isInstalled = (version: string) =>
    vi.waitFor(() => {
      expect(readFileSync(join(bundle, 'version'), 'utf8')).toBe(version)
      expect(existsSync(opened)).toBe(true)
    }, PATIENCE)

  const never = gate()
  const model = [() => never.opened.then(() => ({ text: '' }))]
  const { person } = await start({ user: 'with a key', model, env: env('0.1.0') })
  await person.sees('Velmora 0.2.0 is ready.', HOME)
  await person.press('Later')
  await person.types('Sort the photos\n', 'What should Velmora do?')
  await person.sees('Planning')
  await person.press('Settings')
  await person.press('Updates')
  await person.press('Restart and update')
  await person.sees('starts Velmora 0.2.0', 'A running task is paused and can be resumed afterwards.')
  await person.press('Restart now')
  await person.seesItEnd()
  await isInstalled('0.2.0')

  const next = await start({ user: 'with a key', model: [], env: env('0.2.0') })
  await next.person.sees('Velmora was updated to 0.2.0.', HOME)
  await next.person.press('Settings')
  await next.person.press('Updates')
  await next.person.sees('Updated from 0.1.0 to 0.2.0. Your data was kept.', 'Velmora 0.2.0 is up to date.')
  await next.person.press('Reinstall the previous version')
  await next.person.press('Download 0.0.9')
  await next.person.sees('Velmora 0.0.9 is ready.')
  await next.person.press('Later')
  await next.person.press('Restart and update')
  await next.person.press('Restart now')
  await next.person.seesItEnd()
  await isInstalled('0.0.9')
})

test('the interface renews itself, but never over what is being written', async ({
  desktop,
  shell,
  start,
}) => {
  const host = await openHost()
  await host.interface(changedPages(desktop, 219901010000, text => text.replaceAll(HOME, 'What is next?')))
  const env = installation(desktop, host, { version: '0.1.0' })
  const first = answerLater(host)
  const { person } = await start({ user: 'without a model', model: [], env })
  await person.sees(HOME)
  await person.press('Settings')
  await person.press('Account and AI')
  await person.press('Your own Anthropic key')
  await person.types('sk-ant-', 'Anthropic API key')
  await person.keys('alt+F4')
  first.open()
  await vi.waitFor(
    () => expect(readdirSync(join(desktop.home, 'data/ui'))).toContain('219901010000'),
    PATIENCE,
  )
  await shell.pressInTray('Open Velmora')
  await person.press('New look ready · Reload')
  await person.press('Not now')
  await person.press('Anthropic API key')
  await person.keys('ctrl+a', 'Delete')
  await person.press('New look ready · Reload')
  await person.sees('What is next?')
  await person.quits()

  await host.interface(changedPages(desktop, 219901020000, () => 'throw new Error()'))
  const second = answerLater(host)
  const next = await start({ user: 'without a model', model: [], env })
  await next.person.sees('What is next?')
  second.open()
  await next.person.press('New look ready · Reload')
  // The interface that came with the application takes over once the new one had its time.
  await next.person.sees(HOME)
  expect(readFileSync(join(desktop.home, 'data/ui/state.json'), 'utf8')).toBe('{"bad":[219901020000]}\n')
})

test('an interface that hangs gives way to the one that came with the application', async ({
  desktop,
  start,
}) => {
  const host = await openHost()
  await host.interface(changedPages(desktop, 219901010000, () => 'for (;;);'))
  const env = installation(desktop, host, { version: '0.1.0' })
  const { person } = await start({ user: 'without a model', model: [], env })
  await vi.waitFor(
    () => expect(readdirSync(join(desktop.home, 'data/ui'))).toContain('219901010000'),
    PATIENCE,
  )
  await person.quits()

  const next = await start({ user: 'without a model', model: [], env })
  await next.person.sees(HOME)
})

async function openHost(): Promise<ReleaseHost> {
  const host = await startReleaseHost()
  onTestFinished(() => host.close())
  return host
}

/** Holds up the two questions of a start, for a release and for an interface: a hidden window is renewed at once. */
function answerLater({ files }: ReleaseHost) {
  const later = gate()
  const hold: Answer = ({ url }, response) =>
    void later.opened.then(() => response.writeHead(307, { location: url }).end())
  files.misbehave(hold, hold)
  return later
}

/** An installed Velmora that trusts that host. */
function installation({ home }: Desktop, { key, files }: ReleaseHost, played: object): NodeJS.ProcessEnv {
  const file = join(home, 'installation.json')
  const { kid, publicKey } = key
  writeFileSync(file, JSON.stringify({ ...played, keys: [{ kid, publicKey }] }))
  return {
    VELMORA_UPDATES_TEST: file,
    VELMORA_UPDATES_DIR: join(home, 'updates'),
    VELMORA_TEST_DOWNLOADS: files.origin,
  }
}

/** A Mac's application of that version, packed as its installer is. */
function archive({ home }: Desktop, version: string): Uint8Array {
  const folder = join(home, `release-${version}`)
  mkdirSync(join(folder, 'Velmora.app'), { recursive: true })
  writeFileSync(join(folder, 'Velmora.app/version'), version)
  writeFileSync(join(folder, 'Velmora.app/program'), Buffer.alloc(2 ** 20))
  return execFileSync('tar', ['-c', '-C', folder, 'Velmora.app'], { maxBuffer: 2 ** 24 })
}

/** The interface as it is built, with other scripts. */
function changedPages({ home }: Desktop, build: number, change: (script: string) => string): string {
  const folder = join(home, `pages-${build}`)
  cpSync(fileURLToPath(new URL('../../dist/renderer', import.meta.url)), folder, { recursive: true })
  writeFileSync(join(folder, 'ui-build.json'), JSON.stringify({ build, bridge: 4 }))
  const assets = join(folder, 'assets')
  for (const name of readdirSync(assets).filter(file => file.endsWith('.js')))
    writeFileSync(join(assets, name), change(readFileSync(join(assets, name), 'utf8')))
  return folder
}
