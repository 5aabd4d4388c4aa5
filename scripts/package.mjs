/**
 * `npm run package`: makes what people install, into dist/packages. Without a name, for every system:
 *
 *   npm run package -- [windows] [mac] [linux]
 */
import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { ownNode, prepare, root, run, say } from './setup.mjs'

prepare({ forPackages: true })
if (process.execPath !== ownNode()) {
  run(ownNode(), process.argv.slice(1))
  process.exit()
}
const makers = {
  windows: async () => (await import('./installers/windows.mjs')).makeWindowsInstaller,
  mac: async () => (await import('./installers/mac.mjs')).makeMacArchive,
  linux: async () => (await import('./installers/linux.mjs')).makeLinuxPackages,
}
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
  const make = await makers[name]()
  /** Where it is put together. */
  const work = join(root, '.setup', `package-${name}`)
  rmSync(work, { recursive: true, force: true })
  for (const file of await make(work, out)) say(file)
  rmSync(work, { recursive: true, force: true })
}
