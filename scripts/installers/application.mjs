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
import { root, run } from '../commands.mjs'
import { NODE_PACKAGES } from '../packages.mjs'

/** What the bundle leaves outside: programs of their own, and the native package that only this system needs. */
const PACKAGES = {
  linux: ['@playwright/mcp', 'trash'],
  win32: ['@playwright/mcp', 'trash', 'koffi'],
  darwin: ['@playwright/mcp', 'trash', '@napi-rs/keyring'],
}

/** What comes with them and is never loaded: a test runner, viewers of its reports, and types. */
const NEEDLESS = ['playwright', 'playwright-core/types', 'playwright-core/lib/vite', '.package-lock.json']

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
  const describe = more =>
    writeFileSync(join(folder, 'package.json'), `${JSON.stringify({ ...about, ...more }, null, 2)}\n`)
  const overrides = lockedVersions(locked, [...Object.keys(dependencies), nodePackage])

  mkdirSync(folder, { recursive: true })
  // Only optional packages may be for another system than this one.
  describe({ optionalDependencies: versions([nodePackage]), overrides })
  const forComputer = [`--os=${os}`, `--cpu=${cpu}`, '--libc=glibc']
  installWithNewNpm(folder, [...forComputer, '--no-bin-links'])
  checkPackages(folder, locked)
  describe({})

  const packages = join(folder, 'node_modules')
  const node = join(packages, nodePackage)
  mkdirSync(dirname(program), { recursive: true })
  renameSync(join(node, 'bin', os === 'win32' ? 'node.exe' : 'node'), program)
  // Only the packages for Linux have it.
  cpSync(join(root, 'node_modules', NODE_PACKAGES['linux-x64'], 'LICENSE'), join(folder, 'licences/node.txt'))
  for (const needless of [nodePackage, ...NEEDLESS]) rmSync(join(packages, needless), { recursive: true })
  for (const part of ['main', 'bridge', 'renderer', 'helper'])
    cpSync(join(root, 'dist', part), join(folder, 'dist', part), { recursive: true })
}

/** Keeps npm from taking a newer version of what the application's packages need. Those in several versions are left to it. */
function lockedVersions(locked, direct) {
  const nameOf = path => path.split('node_modules/').at(-1)
  const names = Object.keys(locked).map(nameOf)
  const isAlone = name => names.indexOf(name) === names.lastIndexOf(name)
  return Object.fromEntries(
    Object.entries(locked).flatMap(([path, { version, integrity }]) => {
      const name = nameOf(path)
      return integrity && isAlone(name) && !direct.includes(name) ? [[name, version]] : []
    }),
  )
}

/** The computer's own npm may be too old to install for another system. */
function installWithNewNpm(folder, options) {
  const quietly = ['install', '--ignore-scripts', '--no-package-lock', '--no-audit', '--loglevel=error']
  const stdio = ['ignore', 'ignore', 'inherit']
  // `npm exec` breaks when it fetches the same for several at once.
  const tools = mkdtempSync(join(tmpdir(), 'velmora-npm-'))
  const npm = join(tools, 'node_modules/npm/bin/npm-cli.js')
  // An old npm uses what newer versions of Node.js warn of.
  const env = { ...process.env, NODE_NO_WARNINGS: '1' }
  run('npm', [...quietly, '--prefix', tools, 'npm@11'], { cwd: tools, stdio, env })
  run('node', [npm, ...quietly, ...options], { cwd: folder, stdio })
  rmSync(tools, { recursive: true })
}

/** Nothing gets to people but what the repository's own lock file names. */
function checkPackages(folder, locked) {
  const known = new Set(Object.values(locked).map(({ integrity }) => integrity))
  const installed = read(join(folder, 'node_modules/.package-lock.json')).packages
  for (const [path, { integrity }] of Object.entries(installed))
    if (!integrity || !known.has(integrity)) throw new Error(`${path} is not what package-lock.json names.`)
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
