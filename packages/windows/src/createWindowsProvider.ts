import { join } from 'node:path'
import { isWindows } from '@velmora/ground'
import { DesktopProvider } from './DesktopProvider.ts'

export const HELPER_NAME = 'VelmoraDesktopHelper.exe'

export function createWindowsProvider(options: {
  /** The tools folder of the user's data. */
  readonly toolsDir: string
  readonly buildIfMissing?: boolean
}): DesktopProvider {
  const { toolsDir, buildIfMissing } = options
  return new DesktopProvider({
    helperPath: join(toolsDir, HELPER_NAME),
    scratchDir: join(toolsDir, 'scratch'),
    ...(buildIfMissing !== undefined && { buildIfMissing }),
  })
}

export function windowsDesktopSupported(): boolean {
  return isWindows()
}
