import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { userInfo } from 'node:os'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, test, vi } from 'vitest'
import { aboutInstaller } from '../../scripts/aboutInstaller.mjs'
import { updateSource } from '../../scripts/installers/application.mjs'
import { windowsIcon } from '../../scripts/installers/icons.mjs'
import { makeInstaller, makeWindowsApplication } from '../../scripts/installers/windows.mjs'
import { fitForWine } from '../../scripts/wine.mjs'
import { hasWine, startWindows } from '../support/wine.ts'

// Packing takes most of the time, and more on a busy computer.
vi.setConfig({ testTimeout: 600_000 })

const WAIT = { timeout: 60_000, interval: 200 }

test.skipIf(!hasWine)('Windows installs Velmora, updates it while it runs, and removes it', async () => {
  const work = temporaryFolder()
  const { source, icon } = await makeWindowsApplication(work)
  fitForWine(join(source, 'Velmora.exe'))
  const about = JSON.parse(readFileSync(join(source, 'package.json'), 'utf8'))
  const [first, second] = ['1.0.0', '2.0.0'].map(version => {
    writeFileSync(join(source, 'package.json'), JSON.stringify({ ...about, version }))
    const output = join(work, `${version}.exe`)
    makeInstaller({ source, icon, version, output, compression: 'zlib' })
    return output
  }) as [string, string]

  // Windows' own browser isn't there, and any program will do until a window is needed.
  const windows = await startWindows({ VELMORA_BROWSER: 'C:\\windows\\system32\\notepad.exe' })
  try {
    const user = join(windows.drive, 'users', userInfo().username)
    const installed = join(user, 'AppData/Local/Programs/Velmora')
    const data = join(user, 'AppData/Roaming/Velmora')
    const log = () =>
      readFileSync(join(data, 'logs/main.log'), 'utf8').match(/starting Velmora \S+|services stopped/g)
    const logs = (...lines: string[]) => vi.waitFor(() => expect(log()).toEqual(lines), WAIT)

    // A double click.
    expect(await windows.run(first)).toBe(0)
    await logs('starting Velmora 1.0.0')
    const entry = join(user, 'AppData/Roaming/Microsoft/Windows/Start Menu/Programs/Velmora.lnk')
    expect(existsSync(entry)).toBe(true)

    // As Velmora's own updater starts it.
    expect(await windows.run(second, '/S', '--force-run')).toBe(0)
    const updated = ['starting Velmora 1.0.0', 'services stopped', 'starting Velmora 2.0.0']
    await logs(...updated)

    // Another program holds a file of the version that is there.
    const held = '%LOCALAPPDATA%\\Programs\\Velmora\\package.json'
    void windows.run('cmd', '/c', `regedit <${held}`)
    expect(await windows.run(first, '/S', '--force-run')).not.toBe(0)
    const kept = [...updated, 'services stopped', 'starting Velmora 2.0.0']
    await logs(...kept)
    await windows.run('taskkill', '/F', '/IM', 'regedit.exe')

    expect(await windows.run(join(installed, 'Uninstall.exe'), '/S')).toBe(0)
    await logs(...kept, 'services stopped')
    await vi.waitFor(() => expect([installed, entry].filter(existsSync)).toEqual([]), WAIT)
    expect(existsSync(join(data, 'velmora.db'))).toBe(true)
  } finally {
    await windows.stop()
  }
})

test.skipIf(!hasWine)('Opened twice, the installer for Windows works once', async () => {
  const work = temporaryFolder()
  const source = join(work, 'Velmora')
  const icon = join(work, 'velmora.ico')
  const output = join(work, '1.0.0.exe')
  const names = Array.from({ length: 1_000 }, (_, index) => `part-${index}`)
  mkdirSync(source)
  for (const name of names) writeFileSync(join(source, name), name)
  writeFileSync(icon, await windowsIcon())
  makeInstaller({ source, icon, version: '1.0.0', output, compression: 'zlib' })
  expect(aboutInstaller(output)).toEqual({ version: '1.0.0', updateSource })
  const windows = await startWindows()
  try {
    const codes = await Promise.all([windows.run(output, '/S'), windows.run(output, '/S')])
    const installed = join(windows.drive, 'users', userInfo().username, 'AppData/Local/Programs/Velmora')
    expect(readdirSync(installed).sort()).toEqual([...names, 'Uninstall.exe'].sort())
    // On a busy computer, the second may begin only after the first has ended.
    expect(codes).toContain(0)
  } finally {
    await windows.stop()
  }
})
