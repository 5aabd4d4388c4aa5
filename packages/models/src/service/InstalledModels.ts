import { InvalidInput } from '@velmora/ground/validate'
import type { AiStatus, ModelChoice } from '../types/index.ts'
import type { AiContext } from './AiContext.ts'
import type { BuiltInModel } from './BuiltInModel.ts'
import type { MainModel } from './MainModel.ts'

interface Collaborators {
  readonly context: AiContext
  readonly main: MainModel
  readonly builtIn: BuiltInModel
}

/** Checks model files and takes them away again. */
export class InstalledModels {
  /** The key of the one whose file is being read. */
  verifying: string | undefined
  lastVerify: AiStatus['lastVerify'] = null
  readonly #with: Collaborators

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  async remove(modelId: string, variantId: string): Promise<void> {
    const { context, main, builtIn } = this.#with
    const { store } = context.need()
    context.refuseWhileMoving()
    const { name, builtIn: isOwn } = context.entry(modelId, variantId).model
    if (isOwn && !this.#isDamaged(modelId, variantId))
      throw new InvalidInput(`${name} is Velmora’s own model; it stays on this computer.`)
    const { settings, log, hardware } = context
    const { loaded } = main
    if (loaded?.modelId === modelId && loaded.variantId === variantId)
      throw new InvalidInput(`${name} is loaded. Stop it before removing it.`)
    await store.remove(modelId, variantId)
    // It told of a file that is gone; the next one may be sound.
    if (this.#isDamaged(modelId, variantId)) this.lastVerify = null
    const { selected } = settings
    // Velmora's own model comes back at once and is to start as before.
    if (!isOwn && selected?.modelId === modelId && selected.variantId === variantId) {
      settings.selected = undefined
      settings.autoload = false
    }
    log.info(`models: removed ${modelId}:${variantId}`)
    await hardware?.refresh()
    if (isOwn) void builtIn.ensureBuiltIn()
  }

  /** Reads the whole file to find out, but not again at each attempt to start it. */
  async isDamaged({ modelId, variantId }: ModelChoice): Promise<boolean> {
    const { lastVerify, verifying } = this
    const isKnown = lastVerify?.modelId === modelId && lastVerify.variantId === variantId
    if (!isKnown && !verifying) await this.verify(modelId, variantId)
    return this.#isDamaged(modelId, variantId)
  }

  async verify(modelId: string, variantId: string): Promise<void> {
    const { context } = this.#with
    const { store } = context.need()
    const { sha256 } = context.entry(modelId, variantId).variant
    if (this.verifying) throw new InvalidInput('Another model is being checked. Wait for it to finish.')
    this.verifying = `${modelId}:${variantId}`
    context.changed()
    try {
      const { ok, reason = 'unknown' } = await store.verify(modelId, variantId)
      const message = ok
        ? `Matches its published SHA-256 (${sha256.slice(0, 12)}…).`
        : `Does not match: ${reason}. Remove it and download it again.`
      this.lastVerify = { modelId, variantId, ok, message }
      context.log.info(`models: verify ${modelId}:${variantId}: ${ok ? 'ok' : reason}`)
    } finally {
      this.verifying = undefined
      context.changed()
    }
  }

  /** As far as the last check tells. */
  #isDamaged(modelId: string, variantId: string): boolean {
    const { lastVerify } = this
    return lastVerify?.modelId === modelId && lastVerify.variantId === variantId && !lastVerify.ok
  }
}
