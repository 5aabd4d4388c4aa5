import {
  cpSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { root, runNpm } from '../commands.mjs'
import { NODE_PACKAGES } from '../packages.mjs'

/** What the bundle leaves outside: programs of their own, and the native package that only this system needs. */
const PACKAGES = {
  linux: ['@playwright/mcp', 'trash'],
  win32: ['@playwright/mcp', 'trash', 'koffi'],
  darwin: ['@playwright/mcp', 'trash', '@napi-rs/keyring'],
}

/** What comes with them and is never loaded: a test runner, viewers of its reports, and types. */
const NEEDLESS = ['playwright', '.package-lock.json']
const NEEDLESS_IN_CORE = ['types', 'lib/vite']

const read = file => JSON.parse(readFileSync(file, 'utf8'))
export const { version, description } = read(join(root, 'package.json'))

const { origin, keys } = read(join(root, 'packages/updates/downloadHost.json'))
/** Where an installed Velmora finds its updates, and by whose keys it knows them. */
export const updateSource = [origin, ...keys.map(({ publicKey }) => publicKey)].join(' ')

/**
 * Puts the application into a folder as it is installed: the build, the packages beside it, and Node.js for the given
 * kind of computer under the given path. There are no sources, by which Velmora knows that it is installed.
 */
export function makeApplication(folder, computer, program) {
  const locked = read(join(root, 'package-lock.json')).packages
  const nodePackage = NODE_PACKAGES[computer]
  const [os, cpu] = computer.split('-')
  const versions = names =>
    Object.fromEntries(names.map(name => [name, locked[`node_modules/${name}`].version]))
  const dependencies = versions(PACKAGES[os])
  const about = { name: 'velmora', version, private: true, type: 'module', dependencies }
  const describe = (file, content) =>
    writeFileSync(join(folder, file), `${JSON.stringify(content, null, 2)}\n`)

  mkdirSync(folder, { recursive: true })
  // Only optional packages may be for another system than this one.
  const installed = { ...about, optionalDependencies: versions([nodePackage]) }
  describe('package.json', installed)
  // Nothing gets to people but what the repository's own lock file names.
  const names = [...Object.keys(dependencies), nodePackage]
  const lock = { '': installed, ...neededPackages(locked, names) }
  describe('package-lock.json', { name: 'velmora', version, lockfileVersion: 3, packages: lock })
  const forComputer = [`--os=${os}`, `--cpu=${cpu}`, '--libc=glibc']
  installWithNewNpm(folder, [...forComputer, '--no-bin-links'])
  rmSync(join(folder, 'package-lock.json'))
  describe('package.json', about)

  const packages = join(folder, 'node_modules')
  const node = join(packages, nodePackage)
  mkdirSync(dirname(program), { recursive: true })
  renameSync(join(node, 'bin', os === 'win32' ? 'node.exe' : 'node'), program)
  // Only the packages for Linux have it.
  cpSync(join(root, 'node_modules', NODE_PACKAGES['linux-x64'], 'LICENSE'), join(folder, 'licences/node.txt'))
  const core = placeOf('playwright-core', 'node_modules/@playwright/mcp/', locked)
  for (const needless of [nodePackage, ...NEEDLESS]) rmSync(join(packages, needless), { recursive: true })
  for (const needless of NEEDLESS_IN_CORE) rmSync(join(folder, core, needless), { recursive: true })
  for (const part of ['main', 'bridge', 'renderer', 'helper'])
    cpSync(join(root, 'dist', part), join(folder, 'dist', part), { recursive: true })
}

/** The lock file's entries of some packages and of all that these load, by the paths where they lie. */
function neededPackages(locked, names) {
  const needed = {}
  const add = (name, from) => {
    const path = placeOf(name, from, locked)
    if (!path || needed[path]) return
    const { dev, devOptional, ...entry } = locked[path]
    needed[path] = entry
    const { dependencies, optionalDependencies, peerDependencies } = entry
    for (const each of Object.keys({ ...dependencies, ...optionalDependencies, ...peerDependencies }))
      add(each, `${path}/`)
  }
  for (const name of names) add(name, '')
  return needed
}

/** Where a package finds another one: in its own folder, or in that of the nearest package around it. */
function placeOf(name, from, locked) {
  const path = `${from}node_modules/${name}`
  if (locked[path]) return path
  return from && placeOf(name, from.slice(0, from.lastIndexOf('node_modules/')), locked)
}

/** The computer's own npm may be too old to install for another system. */
function installWithNewNpm(folder, options) {
  const quietly = ['--ignore-scripts', '--no-audit', '--loglevel=error']
  const stdio = ['ignore', 'ignore', 'inherit']
  // `npm exec` breaks when it fetches the same for several at once.
  const tools = mkdtempSync(join(tmpdir(), 'velmora-npm-'))
  const npm = join(tools, 'node_modules/npm/bin/npm-cli.js')
  // An old npm uses what newer versions of Node.js warn of.
  const env = { ...process.env, NODE_NO_WARNINGS: '1' }
  runNpm('npm', ['install', ...quietly, '--prefix', tools, 'npm@11'], { cwd: tools, stdio, env })
  runNpm('node', [npm, 'ci', ...quietly, ...options], { cwd: folder, stdio })
  rmSync(tools, { recursive: true })
}

export function kilobytesIn(folder) {
  const sizes = readdirSync(folder, { recursive: true }).map(name => lstatSync(join(folder, name)).size)
  return Math.ceil(sizes.reduce((sum, size) => sum + size, 0) / 1024)
}

/** Makes the folder, too. */
export function write(file, content, mode = 0o644) {
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, content, { mode })
}
