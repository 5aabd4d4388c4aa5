import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { startLocalSite } from '@velmora/browser/testing'
import { createDefaultOperatorAgent, SqliteStore } from '@velmora/core'
import { temporaryFolder } from '@velmora/ground/testing'
import { startAnthropicServer } from '@velmora/inference/testing'
import { expect, onTestFinished, test, vi } from 'vitest'
import { makeLinuxPackages } from '../../scripts/installers/linux.mjs'
import { call, finish } from '../journeys/journey.ts'
import { startDesktop } from '../support/desktop.ts'

// Packing takes most of the time, and more on a busy computer.
vi.setConfig({ testTimeout: 600_000 })

const canInstall = process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')
if (!canInstall) console.log('Skipped: only root can install the package, and only on Debian and its kin.')

test.skipIf(!canInstall)(
  'Linux installs Velmora, which checks itself, does a first task and ends when it is removed',
  async () => {
    const work = temporaryFolder()
    const [, debian = ''] = await makeLinuxPackages(work, work, { level: 0 })
    onTestFinished(() => void execFileSync('dpkg', ['--purge', 'velmora'], { stdio: 'ignore' }))
    const apt = (...args: string[]) =>
      execFileSync('apt-get', ['-y', '-qq', '-o', 'DPkg::Lock::Timeout=120', ...args], { stdio: 'pipe' })
    apt('install', '--no-install-recommends', debian)

    const desktop = await startDesktop()
    onTestFinished(() => desktop.stop())
    const site = await startLocalSite()
    onTestFinished(() => site.close())
    const service = await startAnthropicServer([
      call('browser_navigate', { url: site.origin }),
      call('browser_snapshot', {}),
      finish('It sells shoes.'),
    ])
    onTestFinished(() => service.close())
    const env = {
      ...desktop.env,
      PATH: programsWithout(work, /^(?:git|node|npm|npx)/),
      ANTHROPIC_API_KEY: service.key,
      NODE_OPTIONS: `--import=${askAt(service.origin)}`,
    }
    const start = (...args: string[]) =>
      once(spawn('/usr/bin/velmora', args, { env, stdio: ['ignore', 'ignore', 'inherit'] }), 'exit')

    const found = join(work, 'found.json')
    expect(await start('--smoke', found)).toEqual([0, null])
    expect(JSON.parse(readFileSync(found, 'utf8'))).toMatchObject({ ok: true })

    const data = join(desktop.home, '.local/share/velmora')
    mkdirSync(data, { recursive: true })
    const store = await SqliteStore.open(join(data, 'velmora.db'))
    onTestFinished(() => store.close())
    store.setSetting('desktop.onboardingCompleted', true)
    const agent = createDefaultOperatorAgent(new Date().toISOString())
    store.upsertAgent({ ...agent, grants: { ...agent.grants, domains: ['127.0.0.1'] } })
    const ended = start()
    const xdotool = (...args: string[]) => execFileSync('xdotool', args, { env: desktop.env, stdio: 'pipe' })
    await vi.waitFor(
      () => {
        // The first keys may come before the page hears any.
        if (store.listTasks({}).length === 0) {
          xdotool('search', '--onlyvisible', '--name', 'Velmora$', 'windowactivate', '--sync')
          xdotool('key', 'ctrl+a')
          xdotool('type', 'What does this shop sell?\n')
        }
        expect(store.listTasks({})).toMatchObject([{ state: 'completed' }])
      },
      { timeout: 120_000, interval: 2000 },
    )
    expect(JSON.stringify(service.requests.at(-1)?.messages)).toContain('shoes')

    apt('remove', 'velmora')
    expect(await ended).toEqual([0, null])
  },
)

/** A path of the programs that the system has, without some. */
function programsWithout(work: string, left: RegExp): string {
  const folder = join(work, 'programs')
  mkdirSync(folder)
  for (const name of readdirSync('/usr/bin').filter(name => !left.test(name)))
    symlinkSync(join('/usr/bin', name), join(folder, name))
  return folder
}

/** A script by which Node.js asks a stand-in for Anthropic's service. */
function askAt(origin: string): string {
  const script = `const { fetch } = globalThis
    globalThis.fetch = (input, init) =>
      fetch(typeof input === 'string' ? input.replace('https://api.anthropic.com', '${origin}') : input, init)`
  return `data:text/javascript,${encodeURIComponent(script)}`
}
