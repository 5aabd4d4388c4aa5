import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { root, say } from '../setup.mjs'
import { makeLinuxPackages } from './linux.mjs'
import { makeMacArchive } from './mac.mjs'
import { makeWindowsInstaller } from './windows.mjs'

const makers = { windows: makeWindowsInstaller, mac: makeMacArchive, linux: makeLinuxPackages }
const named = process.argv.slice(2)
const unknown = named.find(name => !(name in makers))
if (unknown) {
  console.error(`Packages are made for ${Object.keys(makers).join(', ')}, and not for "${unknown}".`)
  process.exit(1)
}

const out = join(root, 'dist/packages')
mkdirSync(out, { recursive: true })
for (const name of named.length > 0 ? named : Object.keys(makers)) {
  say(`Packing Velmora for ${name}.`)
  /** Where it is put together. */
  const work = join(root, '.setup', `package-${name}`)
  rmSync(work, { recursive: true, force: true })
  for (const file of await makers[name](work, out)) say(file)
  rmSync(work, { recursive: true, force: true })
}
