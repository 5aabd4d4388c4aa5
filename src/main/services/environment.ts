import { readFileSync } from 'node:fs'
import { arch, release, version } from 'node:os'
import type { DisplayRecord, EnvironmentRecord } from '@velmora/core/types'
import type { Host, Platform } from '@velmora/platform'

/** What the agent is told about this computer; without displays when they can't be read. */
export async function environment(
  platform: Pick<Platform, 'screens'> & { readonly host: Pick<Host, 'locale'> },
): Promise<EnvironmentRecord> {
  const { system, app } = platform.host.locale()
  return {
    os: systemLabel(),
    locale: system || app || 'en-US',
    displays: await displays(platform).catch(() => []),
  }
}

/** In physical pixels, the coordinates of the desktop tools. */
export async function displays(platform: Pick<Platform, 'screens'>): Promise<readonly DisplayRecord[]> {
  const screens = await platform.screens()
  return screens.map(({ id, primary, physical, scale }) => ({
    id,
    primary,
    bounds: physical,
    scaleFactor: scale,
  }))
}

/** The operating system's version, release and processor architecture. */
export function systemLabel(): string {
  return `${process.platform === 'linux' ? distribution() : version()} (${release()}, ${arch()})`
}

/** What Linux itself calls its version says only how the kernel was built. */
function distribution(): string {
  try {
    const [, name] = /^PRETTY_NAME=["']?([^"'\n]+)/m.exec(readFileSync('/etc/os-release', 'utf8')) ?? []
    return name ?? 'Linux'
  } catch {
    return 'Linux'
  }
}
