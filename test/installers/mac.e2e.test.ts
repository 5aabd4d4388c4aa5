import { execFileSync } from 'node:child_process'
import { copyFileSync, existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, onTestFinished, test, vi } from 'vitest'
import { aboutInstaller } from '../../scripts/aboutInstaller.mjs'
import { updateSource, version } from '../../scripts/installers/application.mjs'
import { makeMacArchive } from '../../scripts/installers/mac.mjs'
import { startDesktop } from '../support/desktop.ts'

test.skipIf(process.platform !== 'linux')(
  'the application for macOS starts from its archive, and checks itself',
  async () => {
    const work = temporaryFolder()
    const [archive = ''] = await makeMacArchive(work, work, { level: 1 })
    expect(aboutInstaller(archive)).toEqual({ version, updateSource })
    const applications = join(work, 'My applications')
    execFileSync('unzip', ['-q', archive, '-d', applications])
    const programs = join(applications, 'Velmora.app/Contents/MacOS')
    // All but the native parts runs here, too.
    copyFileSync(process.execPath, join(programs, 'node'))

    const desktop = await startDesktop()
    onTestFinished(() => desktop.stop())
    const found = join(work, 'found.json')
    execFileSync(join(programs, 'Velmora'), ['--smoke', found], { env: desktop.env })
    await vi.waitFor(() => expect(existsSync(found)).toBe(true), { timeout: 120_000, interval: 200 })
    expect(JSON.parse(readFileSync(found, 'utf8'))).toMatchObject({ ok: true })
  },
)
