import { basename } from 'node:path'
import { isRecord, numberIn, textIn } from '@velmora/ground'

/** A model file on this computer, under the name that the catalogue gives it. */
export interface InstalledModel {
  readonly modelId: string
  readonly variantId: string
  readonly sha256: string
  readonly sizeBytes: number
  /** Relative to the AI folder while it lies in the usual place. */
  readonly file: string
  readonly installedAt: string
  /** When its whole content was last compared with its digest. */
  readonly verifiedAt: string
  readonly sourceUrl: string
}

export interface InstalledList {
  readonly v: 1
  readonly models: readonly InstalledModel[]
}

export function parseInstalled(content: unknown): InstalledList | undefined {
  if (!isRecord(content) || content.v !== 1 || !Array.isArray(content.models)) return undefined
  return { v: 1, models: content.models.map(parseModel) }
}

function parseModel(entry: unknown): InstalledModel {
  if (!isRecord(entry)) throw new Error('An entry is not a record.')
  const sha256 = textIn(entry, 'sha256')
  const sizeBytes = numberIn(entry, 'sizeBytes')
  const [modelId, variantId, file] = ['modelId', 'variantId', 'file'].map(name => textIn(entry, name))
  if (!modelId || !variantId || sizeBytes === undefined || !/^[0-9a-f]{64}$/.test(sha256))
    throw new Error('An entry does not name its model.')
  // Removing a model deletes its file, which must be no other one.
  if (!file || basename(file) !== `${sha256}.gguf`) throw new Error('An entry names another file.')
  return {
    modelId,
    variantId,
    sha256,
    sizeBytes,
    file,
    installedAt: textIn(entry, 'installedAt'),
    verifiedAt: textIn(entry, 'verifiedAt'),
    sourceUrl: textIn(entry, 'sourceUrl'),
  }
}

/** How sentences and keys name it. */
export function keyOf({ modelId, variantId }: Pick<InstalledModel, 'modelId' | 'variantId'>): string {
  return `${modelId}:${variantId}`
}
