/**
 * Everything a fresh checkout needs before it can run: packages, system programs and the build. Each step looks
 * first whether there is anything to do, and says in one line what it does.
 */
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))

/** Programs by Debian package. A package is there when one of its programs is. */
const BROWSER = {
  // The names that `findBrowser` of packages/platform knows.
  chromium: [
    'chromium',
    'google-chrome',
    'google-chrome-stable',
    'microsoft-edge',
    'microsoft-edge-stable',
    'chromium-browser',
  ],
}
const COMPILER = { python3: ['python3'], make: ['make'], 'g++': ['g++', 'clang++'] }
const TEST_DESKTOP = {
  xvfb: ['Xvfb'],
  openbox: ['openbox'],
  xdotool: ['xdotool'],
  'x11-utils': ['xprop'],
  dbus: ['dbus-daemon'],
  'notification-daemon': ['/usr/lib/notification-daemon/notification-daemon'],
  'gnome-keyring': ['gnome-keyring-daemon'],
  xclip: ['xclip'],
  'libglib2.0-bin': ['gio'],
  procps: ['pgrep'],
}

export function prepare({ forTests = false } = {}) {
  if (!packagesCurrent()) {
    if (process.platform === 'linux') installSystemPackages(COMPILER)
    installPackages()
  }
  if (process.platform === 'linux') {
    const browser = process.env.VELMORA_BROWSER ? {} : BROWSER
    installSystemPackages({ ...browser, ...(forTests ? TEST_DESKTOP : {}) })
  }
  if (!buildCurrent()) {
    say('Building Velmora.')
    run(process.execPath, [join(root, 'scripts/build.mjs')])
  }
}

export function run(program, args, options = {}) {
  const { status, error } = spawnSync(program, args, { cwd: root, stdio: 'inherit', ...options })
  if (error) throw error
  if (status !== 0) process.exit(status ?? 1)
}

export function say(text) {
  console.log(`\u25b8 ${text}`)
}

function packagesCurrent() {
  return existsSync(join(root, 'node_modules')) && stamped('packages') === lockDigest()
}

function installPackages() {
  say('Installing packages.')
  run('npm', ['ci'], { shell: process.platform === 'win32' })
  stamp('packages', lockDigest())
}

function lockDigest() {
  return createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex')
}

function installSystemPackages(wanted) {
  const missing = Object.keys(wanted).filter(name => !wanted[name].some(isInstalled))
  if (missing.length === 0) return
  const list = missing.join(', ')
  if (process.getuid?.() !== 0 || !isInstalled('apt-get')) {
    say(`Only an administrator can install ${list}. If this command fails, install them and run it again.`)
    return
  }
  say(`Installing system programs: ${list}.`)
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  run('apt-get', ['update', '-qq'], { env })
  run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...missing], {
    env,
    stdio: ['ignore', 'ignore', 'inherit'],
  })
}

function isInstalled(program) {
  if (program.startsWith('/')) return existsSync(program)
  return (process.env.PATH ?? '').split(delimiter).some(folder => existsSync(join(folder, program)))
}

function buildCurrent() {
  return existsSync(join(root, 'dist/main/main.js')) && stamped('build') === newestSource()
}

/** The newest change of anything that goes into the build. */
export function newestSource() {
  const isUnbuilt = /^node_modules$|\.(test|bench)\.tsx?$/
  let newest = 0
  const look = path => {
    const status = statSync(path)
    newest = Math.max(newest, status.mtimeMs)
    if (!status.isDirectory()) return
    for (const name of readdirSync(path)) if (!isUnbuilt.test(name)) look(join(path, name))
  }
  for (const path of [
    'packages',
    'src',
    'ui',
    'scripts/build.mjs',
    'scripts/buildMain.mjs',
    'package-lock.json',
  ])
    look(join(root, path))
  return String(newest)
}

function stamped(name) {
  const file = join(root, '.setup', name)
  return existsSync(file) ? readFileSync(file, 'utf8') : ''
}

export function stamp(name, value) {
  mkdirSync(join(root, '.setup'), { recursive: true })
  writeFileSync(join(root, '.setup', name), value)
}
