import { isRecord, type SettingsTable, textIn } from '@velmora/ground'
import type { CatalogEntry } from '../catalog/catalog.ts'
import type { ModelChoice } from '../types/index.ts'

/** What the user decided about local models. */
export class AiSettings {
  readonly #table: SettingsTable

  constructor(table: SettingsTable) {
    this.#table = table
  }

  /** The model that starts with Velmora, if any does. */
  get selected(): ModelChoice | undefined {
    const value = this.#table.getSetting('ai.selected')
    if (!isRecord(value)) return undefined
    const [modelId, variantId] = [textIn(value, 'modelId'), textIn(value, 'variantId')]
    return modelId && variantId ? { modelId, variantId } : undefined
  }

  set selected(choice: ModelChoice | undefined) {
    this.#table.setSetting(
      'ai.selected',
      choice ? { modelId: choice.modelId, variantId: choice.variantId } : null,
    )
  }

  /** What the catalogue said of it when it last ran. A later catalogue may no longer have it. */
  get chosen(): CatalogEntry | undefined {
    const value = this.#table.getSetting('ai.chosen')
    return isEntry(value) ? value : undefined
  }

  set chosen(entry: CatalogEntry) {
    const text = JSON.stringify(entry)
    if (text !== JSON.stringify(this.chosen)) this.#table.setSetting('ai.chosen', JSON.parse(text))
  }

  get autoload(): boolean {
    return this.#table.getSetting('ai.autoload') !== false
  }

  set autoload(enabled: boolean) {
    this.#table.setSetting('ai.autoload', enabled)
  }

  /** Whether the user stopped the download of Velmora's own model, which otherwise comes by itself. */
  get ownModelPaused(): boolean {
    return this.#table.getSetting('ai.ownModelPaused') === true
  }

  set ownModelPaused(paused: boolean) {
    if (paused !== this.ownModelPaused) this.#table.setSetting('ai.ownModelPaused', paused)
  }

  /** Where new model files go, if not to the usual folder. */
  get modelsDir(): string | undefined {
    const folder = this.#table.getSetting('ai.modelsDir')
    return typeof folder === 'string' ? folder : undefined
  }

  set modelsDir(folder: string | undefined) {
    this.#table.setSetting('ai.modelsDir', folder ?? null)
  }

  /** Keeps a record of the acceptance; nothing asks for it again. */
  acceptLicense(modelId: string, license: string): void {
    const value = this.#table.getSetting('ai.acceptedLicenses')
    const others = Array.isArray(value)
      ? value.filter(entry => isRecord(entry) && entry.modelId !== modelId)
      : []
    const accepted = { modelId, license, at: new Date().toISOString() }
    this.#table.setSetting('ai.acceptedLicenses', [...others, accepted])
  }
}

function isEntry(value: unknown): value is CatalogEntry {
  if (!isRecord(value) || !isRecord(value.model) || !isRecord(value.variant)) return false
  const { id, name, layers, nativeContext } = value.model
  const { id: variantId, sizeBytes, sha256 } = value.variant
  const areTexts = [id, name, variantId, sha256].every(each => typeof each === 'string')
  return areTexts && [layers, nativeContext, sizeBytes].every(each => typeof each === 'number')
}
