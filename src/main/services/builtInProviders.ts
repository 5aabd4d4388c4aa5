import { createBrowserProvider } from '@velmora/browser'
import {
  EarlierFiles,
  FilesProvider,
  GrantedPlaces,
  MemoryToolsProvider,
  type OwnData,
  TaskToolsProvider,
  TerminalProvider,
  WebToolsProvider,
} from '@velmora/core'
import {
  redactedMessage,
  SupervisedProvider,
  type ToolProvider,
  unavailableProvider,
} from '@velmora/core/tools'
import { AgreedPrograms } from '@velmora/git'
import { defaultRedactor, hasBin, type Logger, moveToBin } from '@velmora/ground'
import { createWindowsProvider, windowsDesktopSupported } from '@velmora/windows'
import { browserOptions } from './browserOptions.ts'
import type { Core } from './Services.ts'

interface BuiltIn {
  /** The provider's own id and title, under which it is shown when it can't be built. */
  readonly id: string
  readonly title: string
  readonly build: () => ToolProvider
}

/** In this order their tools are offered; of two tools with one name, the earlier one counts. */
export function builtInTools(
  { log, paths, store, secrets }: Pick<Core, 'log' | 'paths' | 'store' | 'secrets'>,
  ownData: OwnData,
): readonly BuiltIn[] {
  const pathRules = { ownData, places: new GrantedPlaces(store) }
  const agreed = new AgreedPrograms(store)
  const earlier = new EarlierFiles(paths.earlierFiles)
  const keeping = { earlier, bin: { has: hasBin, take: moveToBin } }
  log.info(`desktop control is ${windowsDesktopSupported() ? 'supported' : 'not supported'} on this system`)
  return [
    {
      id: 'task',
      title: 'Task control',
      build: () => new TaskToolsProvider({ store, redactor: defaultRedactor }),
    },
    {
      id: 'memory',
      title: 'Agent memory',
      build: () => new MemoryToolsProvider({ store, redactor: defaultRedactor }),
    },
    { id: 'files', title: 'Files', build: () => new FilesProvider(pathRules, agreed.writes, keeping) },
    { id: 'web', title: 'Web research', build: () => new WebToolsProvider() },
    {
      id: 'terminal',
      title: 'Terminal',
      build: () => new TerminalProvider({ paths: pathRules, agreed, earlier }),
    },
    {
      id: 'browser',
      title: 'Web browser',
      build: () => createBrowserProvider(browserOptions(paths, secrets, store)),
    },
    {
      id: 'desktop',
      title: 'Windows desktop',
      build: () => createWindowsProvider({ toolsDir: paths.toolsDir }),
    },
  ]
}

/** Keeps each from taking the application along: one that can't be built is shown with the reason. */
export function buildProviders(log: Logger, builtIn: readonly BuiltIn[]): readonly ToolProvider[] {
  return builtIn.map(({ id, title, build }) => {
    try {
      return new SupervisedProvider(build(), log)
    } catch (error) {
      const detail = `Could not be set up: ${redactedMessage(error)}`
      log.warn(`provider ${id}: ${detail}`)
      return unavailableProvider(id, title, detail)
    }
  })
}
