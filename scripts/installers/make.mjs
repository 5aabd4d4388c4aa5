import { mkdirSync, rmSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { root, run, say } from '../commands.mjs'
import { makeLinuxPackages } from './linux.mjs'
import { makeMacArchive } from './mac.mjs'
import { makeWindowsInstaller } from './windows.mjs'

const makers = { windows: makeWindowsInstaller, mac: makeMacArchive, linux: makeLinuxPackages }
const { values, positionals: named } = parseArgs({
  options: { sign: { type: 'string' } },
  allowPositionals: true,
})
const unknown = named.find(name => !(name in makers))
if (unknown) {
  console.error(`Packages are made for ${Object.keys(makers).join(', ')}, and not for "${unknown}".`)
  process.exit(1)
}

/** The publisher's own program; the packages for Linux need none. */
const signer = values.sign && resolve(values.sign)
const signing = { signer, sign: (...args) => signer && run(signer, args) }

const out = join(root, 'dist/packages')
mkdirSync(out, { recursive: true })
for (const name of named.length > 0 ? named : Object.keys(makers)) {
  say(`Packing Velmora for ${name}.`)
  /** Where it is put together. */
  const work = join(root, '.setup', `package-${name}`)
  rmSync(work, { recursive: true, force: true })
  for (const file of await makers[name](work, out, signing)) say(file)
  rmSync(work, { recursive: true, force: true })
}
