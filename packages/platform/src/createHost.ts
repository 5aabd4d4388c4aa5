import { homedir } from 'node:os'
import { join } from 'node:path'
import { isWindows, systemLocale } from '@velmora/ground'
import type { Application } from './application.ts'
import type { Browser } from './browser/Browser.ts'
import { EventListeners } from './EventListeners.ts'
import { isCancelled } from './isCancelled.ts'
import type { Cancellable, Host } from './platform.ts'
import { claimInstance } from './singleInstance.ts'
import { userFolders } from './system/userFolders.ts'
import { setIdentity } from './win32/identity.ts'
import { shareForeground } from './win32/user32.ts'

interface Collaborators {
  readonly application: Application
  readonly browser: Browser
  readonly env: NodeJS.ProcessEnv
}

const LAYER_VERSION = '0.1.0'
const QUIT_SIGNALS = ['SIGTERM', 'SIGINT', 'SIGHUP'] as const

/** The process as the desktop sees it: where its data lies, that it is the only one, and how it is asked to end. */
export function createHost({ application, browser, env }: Collaborators): Host {
  const listeners = new EventListeners<{ second: Cancellable; quit: Cancellable }>()
  let dataDir = defaultDataDir(env)

  for (const signal of QUIT_SIGNALS) process.on(signal, requestQuit)
  function requestQuit(): void {
    if (!isCancelled(request => listeners.emit('quit', request))) process.exit(0)
  }

  return {
    installed: application.installed,
    version: application.version,
    layerVersion: LAYER_VERSION,
    engineVersion: () => browser.version(),
    program: process.execPath,
    resources: application.folder,
    defaultDataDir: () => defaultDataDir(env),
    useDataDir(dir) {
      dataDir = dir
    },
    dataDir: () => dataDir,
    setWindowsIdentity(id) {
      if (isWindows()) setIdentity(id)
    },
    async claimSingle() {
      // The user has just started this process. If another one runs already, its window may come to the front.
      if (isWindows()) shareForeground()
      const onSecondStart = () => !isCancelled(start => listeners.emit('second', start))
      if (!(await claimInstance(dataDir, onSecondStart))) return false
      try {
        // It takes longer to start than everything else, so it begins first.
        browser.start()
      } catch {
        // `ready` says why.
      }
      return true
    },
    onSecondStart: listener => listeners.on('second', listener),
    async ready() {
      browser.start()
    },
    onQuitRequest: listener => listeners.on('quit', listener),
    exit: code => process.exit(code),
    locale() {
      const app = Intl.DateTimeFormat().resolvedOptions().locale
      const system = systemLocale(env)
      return { app, ...(system && { system }) }
    },
    userFolders: () => userFolders(env),
    // The browser's windows have no menu of ours.
    setAppMenu() {},
  }
}

function defaultDataDir(env: NodeJS.ProcessEnv): string {
  const home = homedir()
  if (process.platform === 'darwin') return join(home, 'Library', 'Application Support', 'Velmora')
  if (process.platform === 'win32') return join(env.APPDATA || join(home, 'AppData', 'Roaming'), 'Velmora')
  return join(env.XDG_DATA_HOME || join(home, '.local', 'share'), 'velmora')
}
