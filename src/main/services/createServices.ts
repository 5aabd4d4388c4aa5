import { realpathSync } from 'node:fs'
import { type Agent, TaskEngine, ToolRegistry } from '@velmora/core'
import { defaultRedactor, type Logger, messageOf } from '@velmora/ground'
import type { Host, Platform } from '@velmora/platform'
import { anthropicKey, environmentKey, keyTrouble } from '../account/anthropicKey.ts'
import { SecretStore } from '../account/secrets.ts'
import { logOutsidePrograms } from '../start/outsidePrograms.ts'
import type { AppPaths } from '../start/paths.ts'
import { buildProviders, builtInTools } from './builtInProviders.ts'
import { createCoreParts } from './coreParts.ts'
import { environment, renamedFolders } from './environment.ts'
import { LifeCycle } from './LifeCycle.ts'
import { ModelChoice } from './ModelChoice.ts'
import { openStore } from './openStore.ts'
import { PartRunner } from './PartRunner.ts'
import type { Core, Services } from './Services.ts'
import { testModelFromEnv } from './testModel.ts'

/** What the core needs of the operating system. */
export interface CorePlatform extends Pick<Platform, 'vault' | 'screens'> {
  readonly host: Pick<Host, 'installed' | 'locale' | 'resources' | 'userFolders'>
}

/** Builds the core, and starts nothing. */
export async function createServices(
  platform: CorePlatform,
  paths: AppPaths,
  log: Logger,
): Promise<Services> {
  const { host, vault } = platform
  const keyFromEnvironment = environmentKey()
  const alwaysHidden = keyFromEnvironment ? [keyFromEnvironment] : []
  for (const secret of alwaysHidden) defaultRedactor.register(secret)

  const [secrets, store] = await Promise.all([
    SecretStore.open({ file: paths.secrets, vault, redactor: defaultRedactor, alwaysHidden }),
    openStore(paths.db, log),
  ])
  logOutsidePrograms(host, log)
  const ownData = {
    folder: realpathSync.native(paths.userData),
    browserOutput: realpathSync.native(paths.browserOutput),
  }
  const registry = new ToolRegistry()
  for (const provider of buildProviders(log, builtInTools({ log, paths, store, secrets }, ownData))) {
    try {
      registry.addProvider(provider)
    } catch (error) {
      log.warn(`provider ${provider.id} not registered: ${messageOf(error)}`)
    }
  }
  const models = new ModelChoice({
    anthropicKey: () => anthropicKey(secrets),
    keyTrouble: () => keyTrouble(secrets),
    testModel: testModelFromEnv(host.installed, log),
  })
  const modelFor = (agent: Agent) => models.modelFor(agent)
  const engine = new TaskEngine({
    store,
    registry,
    modelFor,
    environment: () => environment(platform),
    ownData,
  })
  const folders = () => renamedFolders(host.userFolders())
  const { installed } = host
  const core: Core = { installed, paths, log, store, secrets, registry, engine, modelFor, folders }
  const parts = createCoreParts(core)
  const runner = new PartRunner(log)
  const life = new LifeCycle({ log, store, registry, engine, parts, runner })

  return {
    ...core,
    parts,
    runner,
    setModelAccess: access => models.setAccess(access),
    providersSettled: life.providersSettled,
    statuses: () => [...registry.statuses(), ...runner.failures()],
    engineReady: () => life.engineReady(),
    start: () => life.start(),
    shutdown: around => life.shutdown(around),
  }
}
