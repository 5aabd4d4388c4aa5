import { messageOf } from '@velmora/ground'
import { findBuiltIn } from '../catalog/catalog.ts'
import { RuntimeManager } from '../runtime/RuntimeManager.ts'
import { ModelStore } from '../store/ModelStore.ts'
import type { HardwareInfo } from '../types/index.ts'
import type { AiContext } from './AiContext.ts'
import type { BuiltInModel } from './BuiltInModel.ts'
import type { ChosenModel } from './ChosenModel.ts'
import type { Downloads } from './Downloads.ts'
import { HardwareWatch } from './HardwareWatch.ts'
import type { ProcessFiles } from './ProcessFiles.ts'

interface Parts {
  readonly context: AiContext
  readonly processes: ProcessFiles
  readonly downloads: Downloads
  readonly chosen: ChosenModel
  readonly builtIn: BuiltInModel
  readonly detect: (folder: string) => Promise<HardwareInfo>
}

/** From a closed folder to the chosen model running. */
export async function startUp(parts: Parts): Promise<void> {
  const { context, processes, downloads, chosen, builtIn, detect } = parts
  const { catalog, settings, log, changed } = context
  if (!(await open(context))) return
  await processes.endLeftovers(log)
  await downloads.measurePartials()
  const folder = () => context.store?.folder ?? context.dir
  const failedBackends = () => context.runtimes?.failedBackends() ?? []
  context.hardware = new HardwareWatch({ catalog, log, detect, folder, failedBackends, changed })
  await context.hardware.read()
  if (context.closed) return
  const own = findBuiltIn(catalog)
  if (!settings.selected && own && context.store?.get(own.model.id, own.variant.id))
    settings.selected = { modelId: own.model.id, variantId: own.variant.id }
  void builtIn.ensureBuiltIn()
  await chosen.begin()
}

/** What can't be opened stays so until the next start of Velmora. */
async function open(context: AiContext): Promise<boolean> {
  const { dir: root, log, settings, catalog } = context
  try {
    const store = await ModelStore.open({ root, folder: settings.modelsDir })
    for (const repair of store.repairs) log.info(`models: ${repair}`)
    if (store.folderProblem) log.warn(`models: ${store.folderProblem}`)
    context.runtimes = await RuntimeManager.open({ root, release: catalog.runtime })
    context.store = store
    return true
  } catch (error) {
    context.problem = `The models folder could not be opened (${messageOf(error)}).`
    log.error('models: could not open the store', error)
    return false
  } finally {
    context.changed()
  }
}
