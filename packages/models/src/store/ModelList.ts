import type { JsonFile } from '@velmora/ground'
import { type InstalledList, type InstalledModel, keyOf } from './InstalledModel.ts'

/** The installed models, in the order in which they came. A change is on the disk once its promise is done. */
export class ModelList {
  readonly #file: JsonFile<InstalledList>
  #models: readonly InstalledModel[]

  constructor(file: JsonFile<InstalledList>, models: readonly InstalledModel[]) {
    this.#file = file
    this.#models = models
  }

  get all(): readonly InstalledModel[] {
    return this.#models
  }

  get(modelId: string, variantId?: string): InstalledModel | undefined {
    return this.#models.find(
      model => model.modelId === modelId && (variantId === undefined || model.variantId === variantId),
    )
  }

  /** Several entries may mean the same file. */
  withDigest(sha256: string): InstalledModel | undefined {
    return this.#models.find(model => model.sha256 === sha256)
  }

  /** One entry for each file. */
  files(): readonly InstalledModel[] {
    return [...new Map(this.#models.toReversed().map(model => [model.sha256, model])).values()].toReversed()
  }

  /** In place of an earlier entry of the same model and variant. */
  add(model: InstalledModel): Promise<void> {
    return this.save([...this.#models.filter(other => keyOf(other) !== keyOf(model)), model])
  }

  remove(model: InstalledModel): Promise<void> {
    return this.save(this.#models.filter(other => other !== model))
  }

  /** Every entry that means the file. */
  update(sha256: string, fields: Partial<InstalledModel>): Promise<void> {
    return this.save(this.#models.map(model => (model.sha256 === sha256 ? { ...model, ...fields } : model)))
  }

  save(models = this.#models): Promise<void> {
    this.#models = models
    return this.#file.write({ v: 1, models })
  }
}
