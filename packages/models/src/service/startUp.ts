import { messageOf } from '@velmora/ground'
import { findBuiltIn } from '../catalog/catalog.ts'
import { RuntimeManager } from '../runtime/RuntimeManager.ts'
import { ModelStore } from '../store/ModelStore.ts'
import type { HardwareInfo } from '../types/index.ts'
import type { AiContext } from './AiContext.ts'
import type { BuiltInModel } from './BuiltInModel.ts'
import type { Downloads } from './Downloads.ts'
import { HardwareWatch } from './HardwareWatch.ts'
import type { MainModel } from './MainModel.ts'
import type { KillStale, ProcessFiles } from './ProcessFiles.ts'

interface Parts {
  readonly context: AiContext
  readonly processes: ProcessFiles
  readonly downloads: Downloads
  readonly main: MainModel
  readonly builtIn: BuiltInModel
  readonly killStale: KillStale
  readonly detect: (folder: string) => Promise<HardwareInfo>
}

/** From a closed folder to the chosen model running. */
export async function startUp(parts: Parts): Promise<void> {
  const { context, processes, downloads, main, builtIn, killStale, detect } = parts
  const { catalog, settings, log, changed } = context
  if (!(await open(context))) return
  await processes.endLeftovers(killStale, log)
  await downloads.measurePartials()
  const folder = () => context.store?.folder ?? context.dir
  context.hardware = new HardwareWatch({ catalog, log, detect, folder, changed })
  await context.hardware.read()
  if (context.closed) return
  const own = findBuiltIn(catalog)
  if (!settings.selected && own && context.store?.get(own.model.id, own.variant.id))
    settings.selected = { modelId: own.model.id, variantId: own.variant.id }
  void builtIn.ensureBuiltIn()
  await autoload(context, main)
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

/** Starts the chosen model, if one is to run. Never fails. */
export async function autoload(
  { settings, store, runtimes, log }: AiContext,
  main: MainModel,
): Promise<void> {
  const { selected } = settings
  if (!settings.autoload || !selected || !runtimes?.list().length) return
  const { modelId, variantId } = selected
  if (!store?.get(modelId, variantId)) return
  log.info(`models: loading ${modelId}:${variantId} (it runs when Velmora opens)`)
  try {
    await main.load(modelId, variantId, { remember: false })
  } catch (error) {
    log.warn(`models: could not reload ${modelId}: ${messageOf(error)}`)
  }
}
