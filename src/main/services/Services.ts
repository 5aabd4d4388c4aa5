import type {
  Agent,
  ModelProvider,
  ProviderStatus,
  SqliteStore,
  TaskEngine,
  ToolRegistry,
} from '@velmora/core'
import type { FolderRecord } from '@velmora/core/types'
import type { Logger } from '@velmora/ground'
import type { SecretStore } from '../account/secrets.ts'
import type { AppPaths } from '../start/paths.ts'
import type { ModelAccess } from './ModelChoice.ts'
import type { PartRunner } from './PartRunner.ts'
import type { ServicePart } from './ServicePart.ts'

/** What every service of the core may stand on. */
export interface Core {
  /** Whether this is an installed build, which honours none of the developers' switches. */
  readonly installed: boolean
  readonly paths: AppPaths
  readonly log: Logger
  readonly store: SqliteStore
  readonly secrets: SecretStore
  readonly registry: ToolRegistry
  readonly engine: TaskEngine
  readonly modelFor: (agent: Agent) => ModelProvider
  /** The user's folders that aren't where models look for them. */
  readonly folders: () => readonly FolderRecord[]
}

/** The core of the application: everything that works without a window. */
export interface Services extends Core {
  /** The services that work on the engine. */
  readonly parts: readonly ServicePart[]
  /** Starts and stops them, and those of the application around the core. */
  readonly runner: PartRunner
  readonly setModelAccess: (access: ModelAccess) => void
  /** Resolves when every built-in tool provider has started or failed. */
  readonly providersSettled: Promise<void>
  /** Of all tools, and of the services that could not start. */
  readonly statuses: () => readonly ProviderStatus[]
  readonly engineReady: () => boolean
  /** Starts everything once; later calls share the first one's outcome. */
  readonly start: () => Promise<void>
  /** Pauses the tasks, then stops the services around the core, then the core. */
  readonly shutdown: (around?: readonly ServicePart[]) => Promise<void>
}
