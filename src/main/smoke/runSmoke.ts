import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { ProviderStatus } from '@velmora/core'
import { messageOf, until, within } from '@velmora/ground'
import type { AppWindow, Host } from '@velmora/platform'
import type { ShortcutStatus } from '../../shared/bridge/index.ts'
import type { DesktopApp } from '../app/DesktopApp.ts'
import { appMark, render } from '../desktop/iconArt.ts'
import { isAppUrl } from '../desktop/protocol.ts'
import type { Services } from '../services/Services.ts'
import { type AgentsRecord, agentsProblem, checkAgents } from './agentsCheck.ts'
import { type ConnectionsRecord, checkConnections, connectionsProblem } from './connectionsCheck.ts'
import { checkDiscovery, type DiscoveryRecord, discoveryProblem } from './discoveryCheck.ts'
import { type FirstLoad, PROBE } from './firstLoad.ts'
import { checkIndicator, type IndicatorRecord, indicatorProblem } from './indicatorCheck.ts'
import { checkModels, type ModelsRecord, modelsProblem } from './modelsCheck.ts'
import { checkSchedules, type ScheduleRecord, scheduleProblem } from './scheduleCheck.ts'
import { takeScreenshot } from './screenshot.ts'
import { type SecurityRecord, securityProbe, securityProblem } from './security.ts'
import { probeTask, type TaskProbe } from './taskProbe.ts'
import { writeResult } from './writeResult.ts'

const LOAD_TIMEOUT_MS = 30_000
const PROVIDERS_TIMEOUT_MS = 90_000
const ENGINE_TIMEOUT_MS = 20_000

interface SmokeInput {
  /** Where the result goes. */
  readonly file: string
  readonly desktop: DesktopApp
  readonly services: Services
  readonly host: Pick<Host, 'layerVersion' | 'engineVersion'>
  /** When the process began, in milliseconds since the epoch. */
  readonly startedAt: number
}

/** The result file. What was never reached is absent. */
interface SmokeResult {
  ok: boolean
  rendererLoaded: boolean
  providers: readonly ProviderStatus[]
  readonly userData: string
  versions: { readonly shell: string; readonly scriptEngine: string; readonly webEngine: string }
  durationMs: number
  appReady?: boolean
  tasks?: number
  engineReady?: boolean
  automationEnabled?: boolean
  shortcut?: ShortcutStatus
  navItems?: number
  security?: SecurityRecord
  task?: TaskProbe
  screenshot?: string
  indicator?: IndicatorRecord
  models?: ModelsRecord
  discovery?: DiscoveryRecord
  connections?: ConnectionsRecord
  agents?: AgentsRecord
  schedule?: ScheduleRecord
  error?: string
}

/** Checks the running application as a whole and writes what it found. Gives the process's exit code. */
export async function runSmoke(input: SmokeInput): Promise<0 | 1> {
  const { file, services, host, startedAt } = input
  const { log, paths } = services
  const result: SmokeResult = {
    ok: false,
    rendererLoaded: false,
    providers: [],
    userData: paths.userData,
    versions: versionsOf(host),
    durationMs: 0,
  }
  const problems: string[] = []
  try {
    await check(input, result, problems)
  } catch (error) {
    problems.push(messageOf(error))
  }
  // The page's engine tells its version only once it runs.
  result.versions = versionsOf(host)
  const { rendererLoaded, appReady, engineReady } = result
  result.ok = rendererLoaded && appReady === true && engineReady === true && problems.length === 0
  if (problems.length > 0) result.error = problems.join(' ')
  result.durationMs = Date.now() - startedAt
  try {
    writeResult(file, result)
  } catch (error) {
    log.error('could not write the smoke result', error)
    return 1
  }
  log.info(`smoke ${result.ok ? 'passed' : 'failed'} in ${result.durationMs} ms`)
  return result.ok ? 0 : 1
}

function versionsOf({ layerVersion, engineVersion }: SmokeInput['host']): SmokeResult['versions'] {
  return { shell: layerVersion, scriptEngine: process.versions.node, webEngine: engineVersion() }
}

/** Fills in the result step by step, so that a step which fails leaves what came before it. */
async function check(input: SmokeInput, result: SmokeResult, problems: string[]): Promise<void> {
  const { desktop, services } = input
  const window = desktop.mainWindow()
  if (!window) throw new Error('The main window was not created.')
  const runInPage = (script: string) => window.page.run(script)
  const record = (problem: string | null) => {
    if (problem) problems.push(problem)
  }
  await waitForLoad(window, LOAD_TIMEOUT_MS)
  result.rendererLoaded = true

  if ((await within(services.providersSettled, PROVIDERS_TIMEOUT_MS)) === 'timeout')
    problems.push('Some tool providers were still starting after 90 seconds.')
  await until(services.engineReady, ENGINE_TIMEOUT_MS)

  Object.assign(result, (await runInPage(PROBE)) as FirstLoad)
  if (!result.appReady) problems.push('The interface did not finish its first load.')
  if (result.engineReady !== true) problems.push('The engine did not start.')

  const image = join(services.paths.userData, 'smoke-probe.png')
  writeFileSync(image, render(16, appMark(16)))
  result.security = (await runInPage(securityProbe(pathToFileURL(image).href))) as SecurityRecord
  record(securityProblem(result.security))

  const { env } = process
  if (env.VELMORA_SMOKE_TASK === '1') result.task = await probeTask(services.secrets, runInPage)
  if (env.VELMORA_SMOKE_SCREENSHOT?.trim()) {
    const taskId = result.task && 'id' in result.task ? result.task.id : undefined
    result.screenshot = await takeScreenshot({
      window,
      navigate: target => desktop.navigate(target),
      taskId,
      env,
    })
  }
  if (env.VELMORA_SMOKE_INDICATOR === '1') {
    result.indicator = await checkIndicator(desktop, services, window)
    record(indicatorProblem(result.indicator))
  }
  if (env.VELMORA_SMOKE_MODELS === '1') {
    result.models = await checkModels(desktop, window)
    record(modelsProblem(result.models))
  }
  if (env.VELMORA_SMOKE_DISCOVERY === '1') {
    result.discovery = await checkDiscovery(desktop, services, window)
    record(discoveryProblem(result.discovery))
  }
  if (env.VELMORA_SMOKE_CONNECTIONS === '1') {
    result.connections = await checkConnections(desktop, services, window)
    record(connectionsProblem(result.connections))
  }
  if (env.VELMORA_SMOKE_AGENTS === '1') {
    result.agents = await checkAgents(desktop, services, window)
    record(agentsProblem(result.agents))
  }
  if (env.VELMORA_SMOKE_SCHEDULE === '1') {
    result.schedule = await checkSchedules(desktop, services, window)
    record(scheduleProblem(result.schedule))
  }
}

/** Resolves when the window shows the interface. */
async function waitForLoad({ page }: AppWindow, timeoutMs: number): Promise<void> {
  if (!page.loading() && isAppUrl(page.address())) return
  const loaded = new Promise<void>((resolve, reject) => {
    page.on('loaded', resolve)
    page.on('load-failed', ({ text, code }) =>
      reject(new Error(`The window failed to load: ${text} (${code}).`)),
    )
  })
  if ((await within(loaded, timeoutMs)) === 'timeout')
    throw new Error('The window did not finish loading in time.')
}
