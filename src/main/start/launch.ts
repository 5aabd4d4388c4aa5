import type { Platform } from '@velmora/platform'
import { registerAppScheme } from '../desktop/protocol.ts'
import { smokeTarget } from '../smoke/smokeTarget.ts'
import { configureUserData } from './paths.ts'
import { reportStartupFailure } from './startupFailure.ts'

/** Settles what has to be known before anything starts, then starts the application unless it already runs. */
export async function launch(platform: Platform): Promise<void> {
  const startedAt = Date.now()
  const args = process.argv.slice(2)
  const smokeFile = smokeTarget(args, process.env)
  const { host } = platform
  let userData: string
  try {
    userData = configureUserData(host, smokeFile !== null)
    host.setWindowsIdentity('com.velmora.desktop')
    registerAppScheme(platform)
    // The lock belongs to the data folder: a self-check runs beside an open Velmora.
    if (!(await host.claimSingle())) host.exit(0)
  } catch (error) {
    await reportStartupFailure(error, { platform, smokeFile })
    return host.exit(1)
  }

  // Most of the program is read only now, while the browser already starts.
  const { boot } = await import('./boot.ts')
  await boot({ platform, userData, hidden: args.includes('--hidden'), smokeFile, startedAt })
}
