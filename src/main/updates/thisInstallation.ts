import { readFileSync } from 'node:fs'
import { dirname } from 'node:path'
import type { Host } from '@velmora/platform'
import { RELEASE_KEYS, releasePlatformOf, type UpdatesOptions } from '@velmora/updates'

type Installation = Pick<UpdatesOptions, 'version' | 'packaged' | 'platform' | 'appBundle' | 'keys'>

/**
 * What would be updated. A development build can stand in for an installed one: the file that VELMORA_UPDATES_TEST
 * names says for which, and whose releases it trusts.
 */
export function thisInstallation({ installed, version, program }: Host): Installation {
  const file = installed ? undefined : process.env.VELMORA_UPDATES_TEST?.trim()
  if (file) {
    const played: Omit<Installation, 'packaged'> = JSON.parse(readFileSync(file, 'utf8'))
    return { ...played, packaged: true }
  }
  return {
    version,
    packaged: installed,
    platform: releasePlatformOf(process.platform, process.arch),
    appBundle: process.platform === 'darwin' ? bundleOf(program) : undefined,
    keys: RELEASE_KEYS,
  }
}

/** The program stands in "Velmora.app/Contents/MacOS". */
function bundleOf(program: string): string | undefined {
  const folder = dirname(dirname(dirname(program)))
  return folder.endsWith('.app') ? folder : undefined
}
