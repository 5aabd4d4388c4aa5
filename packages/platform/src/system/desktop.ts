import { spawn } from 'node:child_process'
import { dirname } from 'node:path'
import { pathToFileURL } from 'node:url'
import { isWindows } from '@velmora/ground'
import type { Platform } from '../platform.ts'
import { showInExplorer } from '../win32/showInExplorer.ts'
import type { Bus, BusObject } from './bus.ts'

const FILE_MANAGER: BusObject = {
  name: 'org.freedesktop.FileManager1',
  path: '/org/freedesktop/FileManager1',
  interface: 'org.freedesktop.FileManager1',
}

/** An opener that still runs after this time has opened the address in a browser that it started itself. */
const OPENER_TIMEOUT_MS = 3000

/** Hands addresses and files to the user's own browser and file manager. */
export function createDesktop(bus: Bus, env: NodeJS.ProcessEnv): Platform['desktop'] {
  return {
    async openAddress(url) {
      const address = new URL(url)
      if (address.protocol !== 'https:' && address.protocol !== 'http:')
        throw new Error('Only web addresses can be opened in the browser.')
      await open(address.href, env)
    },
    async showInFolder(path) {
      if (isWindows()) return showInExplorer(path)
      const connection = process.platform === 'linux' ? await bus.connect() : null
      const shown = connection?.call(FILE_MANAGER, 'ShowItems', 'ass', [[pathToFileURL(path).href], ''])
      // Without a file manager that can mark the file, its folder has to do.
      if (shown) await shown.catch(() => open(dirname(path), env))
      else await open(dirname(path), env)
    },
  }
}

/** Runs the system's own opener, without a shell, so that no text can become a command. */
function open(target: string, env: NodeJS.ProcessEnv): Promise<void> {
  const [program, ...args] = OPENERS[process.platform] ?? XDG_OPEN
  return new Promise((resolve, reject) => {
    const opener = spawn(program, [...args, target], { env, detached: true, stdio: 'ignore' })
    const timer = setTimeout(resolve, OPENER_TIMEOUT_MS)
    const fail = (why: string): void => reject(new Error(`${target} could not be opened: ${why}.`))
    opener.on('error', error => fail(error.message))
    opener.on('exit', code => (code === 0 ? resolve() : fail(`${program} ended with ${code}`)))
    opener.on('close', () => clearTimeout(timer))
    opener.unref()
  })
}

type Command = readonly [program: string, ...args: string[]]

const XDG_OPEN: Command = ['xdg-open']
const OPENERS: Partial<Record<NodeJS.Platform, Command>> = {
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
}
