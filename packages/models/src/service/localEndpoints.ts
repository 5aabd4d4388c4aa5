import type { LocalEndpoint } from '@velmora/core/types'
import { findModel } from '../catalog/catalog.ts'
import type { Catalog, ModelChoice } from '../types/index.ts'
import type { Companions } from './Companions.ts'
import type { MainModel } from './MainModel.ts'

/** A model that runs on this computer, with the way to reach it. */
export interface LocalModelEndpoint extends ModelChoice {
  readonly name: string
  /** The main model, not one beside it. */
  readonly primary: boolean
  readonly endpoint: LocalEndpoint
}

/** All models that answer now, the main one first. */
export function localEndpoints(
  catalog: Catalog,
  { loaded, server }: MainModel,
  companions: Companions,
): readonly LocalModelEndpoint[] {
  const main = loaded && server ? [{ ...loaded, server, primary: true }] : []
  const others = companions.list().map(companion => ({ ...companion, primary: false }))
  return [...main, ...others].flatMap(({ modelId, variantId, primary, server }) => {
    const endpoint = server.endpoint()
    const name = findModel(modelId, catalog)?.name ?? modelId
    return endpoint ? [{ modelId, variantId, name, primary, endpoint }] : []
  })
}
