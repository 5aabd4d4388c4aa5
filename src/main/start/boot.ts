import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { SqliteStore } from '@velmora/core'
import type { Logger } from '@velmora/ground'
import type { Platform } from '@velmora/platform'
import { DesktopApp } from '../app/DesktopApp.ts'
import { parseDevUiOrigin, type ServedFolders, serveApp, setDevUiOrigin } from '../desktop/protocol.ts'
import { hardenApp } from '../desktop/security.ts'
import { createServices } from '../services/createServices.ts'
import type { Services } from '../services/Services.ts'
import { DESKTOP_SETTING } from '../settings/settings.ts'
import { runSmoke } from '../smoke/runSmoke.ts'
import { createLogger } from './log.ts'
import { type AppPaths, resolveAppPaths } from './paths.ts'
import { reportStartupFailure } from './startupFailure.ts'

/** What is settled before anything starts. */
export interface Start {
  readonly platform: Platform
  readonly userData: string
  /** Started without a window, as at login. */
  readonly hidden: boolean
  /** Where the result of a self-check goes; null in an ordinary start. */
  readonly smokeFile: string | null
  /** In milliseconds since the epoch. */
  readonly startedAt: number
}

/** Brings the application up. A failure is told to the user and ends the process. */
export async function boot({ platform, userData, hidden, smokeFile, startedAt }: Start): Promise<void> {
  const { host } = platform
  let log: Logger | undefined
  let services: Services | undefined
  let desktop: DesktopApp | undefined
  let windowWanted = !hidden

  host.onSecondStart(start => {
    // Right after login the user may open Velmora while it still starts without a window.
    windowWanted = true
    if (desktop?.isQuitting()) start.cancel()
    else desktop?.showWindow()
  })
  host.onQuitRequest(request => {
    if (!desktop) return
    // A request that nobody cancels ends the process at once, also in the middle of an orderly quit.
    request.cancel()
    void desktop.quit(0)
  })
  try {
    const paths = resolveAppPaths(userData)
    log = createLogger(paths.logs)
    platform.reportTo(log.warn)
    const mode = smokeFile === null ? '' : ' in smoke mode'
    log.info(
      `starting Velmora ${host.version} (shell ${host.layerVersion}, node ${process.versions.node})${mode}`,
    )
    logStrayErrors(log)
    await host.ready()
    checkInterfaceFiles(paths)
    const served = () => ({
      pages: desktop?.interfaceDir() ?? paths.rendererDir,
      screenshots: paths.browserOutput,
    })
    prepareInterface(platform, served, log)
    services = await createServices(platform, paths, log)
    skipOnboarding(services.store, smokeFile !== null, host.installed)
    desktop = new DesktopApp(platform, services, { hidden: !windowWanted, smoke: smokeFile !== null })
    desktop.start()
    if (smokeFile !== null)
      await desktop.quit(await runSmoke({ file: smokeFile, desktop, services, host, startedAt }))
  } catch (error) {
    log?.error('Velmora failed to start', error)
    const logFile = join(userData, 'logs', 'main.log')
    await reportStartupFailure(error, { platform, smokeFile, logFile })
    if (desktop) await desktop.quit(1)
    await services?.shutdown()
    host.exit(1)
  }
}

function logStrayErrors(log: Logger): void {
  process.on('uncaughtException', error => log.error('uncaught exception', error))
  process.on('unhandledRejection', reason => log.error('unhandled rejection', reason))
}

function checkInterfaceFiles({ rendererIndex, indicatorHtml }: AppPaths): void {
  if ([rendererIndex, indicatorHtml].every(file => existsSync(file))) return
  throw new Error('The Velmora interface files are missing. Build the app first: npm run build')
}

/** From here on every page is served by the application and obeys its rules. */
function prepareInterface(platform: Platform, served: () => ServedFolders, log: Logger): void {
  const { host, theme } = platform
  const wanted = process.env.VELMORA_THEME
  if (wanted === 'light' || wanted === 'dark') theme.force(wanted)
  const devOrigin = parseDevUiOrigin(process.env.VELMORA_UI_DEV_URL, host.installed)
  setDevUiOrigin(devOrigin)
  if (devOrigin) log.warn(`development: the window loads the interface from ${devOrigin}`)
  hardenApp(platform, log)
  serveApp(platform, served, log)
  host.setAppMenu(process.platform === 'darwin' ? 'standard' : 'none')
}

/** Self-checks and development builds can go straight to the main view. */
function skipOnboarding(store: SqliteStore, smoke: boolean, installed: boolean): void {
  const { VELMORA_SMOKE_ONBOARDING, VELMORA_ONBOARDING } = process.env
  if ((smoke && VELMORA_SMOKE_ONBOARDING !== '1') || (!installed && VELMORA_ONBOARDING === 'done'))
    store.setSetting(DESKTOP_SETTING.onboardingCompleted, true)
}
