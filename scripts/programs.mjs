/** Programs of the system that Velmora, its packaging and its tests need. */
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { say } from './commands.mjs'

/** By Debian package. A package is there when one of its programs is. */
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
const PACKAGING = {
  nsis: ['makensis'],
  zip: ['zip'],
  unzip: ['unzip'],
  'xz-utils': ['xz'],
  binutils: ['strip'],
}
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
  wine: ['wine'],
  'mono-mcs': ['mcs'],
  'libmono-system-drawing4.0-cil': ['/usr/lib/mono/4.5/System.Drawing.dll'],
}

/** Installs what is missing, or says how. Whether Velmora can do without, it finds out itself. */
export function preparePrograms({ forTests, forPackages }) {
  const onlyPacks = forPackages && !forTests
  if (!onlyPacks && !process.env.VELMORA_BROWSER && !isThere(BROWSER.chromium)) prepareBrowser()
  install({ ...(forPackages ? PACKAGING : {}), ...(forTests ? TEST_DESKTOP : {}) })
}

export function isInstalled(program) {
  if (program.startsWith('/')) return existsSync(program)
  return (process.env.PATH ?? '').split(delimiter).some(folder => existsSync(join(folder, program)))
}

function prepareBrowser() {
  if (isUbuntu()) {
    say(
      'Velmora shows its window with a browser. Install Google Chrome or Microsoft Edge from its maker’s page: Ubuntu’s own Chromium can’t reach Velmora’s folder.',
    )
  } else install(BROWSER)
}

function isUbuntu() {
  const about = '/etc/os-release'
  return existsSync(about) && /^ID="?ubuntu"?$/m.test(readFileSync(about, 'utf8'))
}

function isThere(programs) {
  return programs.some(isInstalled)
}

function install(wanted) {
  const missing = Object.keys(wanted).filter(name => !isThere(wanted[name]))
  if (missing.length === 0) return
  const list = missing.join(', ')
  if (!isInstalled('apt-get')) {
    say(`This computer lacks ${list}. Install what your system calls so, then run this command again.`)
    return
  }
  const command = `apt-get install -y --no-install-recommends ${missing.join(' ')}`
  const isAdministrator = process.getuid?.() === 0
  const canAsk = isInstalled('sudo') && process.stdin.isTTY && process.stderr.isTTY
  if (!isAdministrator && !canAsk) {
    say(`Velmora needs ${list}. Only an administrator can install that: sudo ${command}`)
    return
  }
  say(`Installing ${list} on this computer.${isAdministrator ? '' : ' sudo may ask for your password.'}`)
  const script = `export DEBIAN_FRONTEND=noninteractive; apt-get update -qq; ${command} -qq`
  const [program, ...args] = [...(isAdministrator ? [] : ['sudo']), 'sh', '-c', script]
  const { status } = spawnSync(program, args, { stdio: ['inherit', 'ignore', 'inherit'] })
  if (status !== 0) say(`That failed. To try it yourself: sudo ${command}`)
}
