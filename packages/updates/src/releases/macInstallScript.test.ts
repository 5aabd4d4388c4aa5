import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, test } from 'vitest'
import { macTools } from '../testing/macTools.ts'
import { MAC_INSTALL_SCRIPT } from './macInstallScript.ts'

/** Runs the script beside an old application, with a process that has ended. */
function install(archive: (folder: string) => Uint8Array) {
  const folder = temporaryFolder()
  const bundle = join(folder, 'My apps', 'Velmora.app')
  mkdirSync(bundle, { recursive: true })
  writeFileSync(join(bundle, 'version'), 'old')
  const update = join(folder, 'update.zip')
  writeFileSync(update, archive(folder))
  const { bin, opened } = macTools(folder)
  const env = { ...process.env, PATH: `${bin}${delimiter}${process.env.PATH}` }
  execFileSync('/bin/sh', ['-c', MAC_INSTALL_SCRIPT, 'install.sh', '4194304', update, bundle], {
    env,
    stdio: 'ignore',
  })
  return {
    version: readFileSync(join(bundle, 'version'), 'utf8'),
    opened: readFileSync(opened, 'utf8').trim() === bundle,
    leftovers: [`${bundle}.old`, join(folder, 'unpacked')].filter(path => existsSync(path)),
  }
}

test.skipIf(process.platform === 'win32')('the new application takes the place of the old one', () => {
  const archive = (folder: string) => {
    mkdirSync(join(folder, 'new/Velmora.app'), { recursive: true })
    writeFileSync(join(folder, 'new/Velmora.app/version'), 'new')
    return execFileSync('tar', ['-c', '-C', folder, 'new'])
  }
  expect(install(archive)).toEqual({ version: 'new', opened: true, leftovers: [] })
})

test.skipIf(process.platform === 'win32')('the old one stays, and opens, when the archive is broken', () => {
  expect(install(() => Buffer.from('nothing'))).toEqual({ version: 'old', opened: true, leftovers: [] })
})
