import { existsSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { resolveServerScript } from '@velmora/browser'
import type { Logger } from '@velmora/ground'
import type { Host } from '@velmora/platform'
import { BUILD_DIR } from './paths.ts'

/** Writes down where the programs are that tools run: whoever misses a tool begins to look there. */
export function logOutsidePrograms(host: Pick<Host, 'installed' | 'resources'>, log: Logger): void {
  log.info(`browser automation server: ${resolveBrowserServerDir() ?? 'not installed'}`)
  // Only the desktop tools need it, and those need Windows.
  if (process.platform === 'win32') log.info(`uv: ${resolveUvPath(host) ?? 'not found'}`)
}

/** The folder of the browser-automation server's package, when it is installed. */
function resolveBrowserServerDir(): string | undefined {
  try {
    return dirname(resolveServerScript())
  } catch {
    return undefined
  }
}

/** The uv program: where VELMORA_UV_PATH says, else beside the application. */
export function resolveUvPath(host: Pick<Host, 'installed' | 'resources'>): string | undefined {
  const file = process.platform === 'win32' ? 'uv.exe' : 'uv'
  const chosen = process.env.VELMORA_UV_PATH?.trim()
  const shipped = host.installed ? host.resources : join(dirname(BUILD_DIR), 'vendor')
  return [...(chosen ? [resolve(chosen)] : []), join(shipped, 'uv', file), join(shipped, file)].find(path =>
    existsSync(path),
  )
}
