import { InvalidInput, str } from '@velmora/ground/validate'
import { isPeerId } from '@velmora/protocol'

/** The identifiers that the page sends, besides the engine's own (`entityId`). */

export function agentId(value: unknown): string {
  return id(value, 'Agent id', 64, /^[a-z0-9][a-z0-9-]{0,63}$/, 'Agent id is not valid.')
}

const CATALOG_ID = '[a-z0-9][a-z0-9._-]{0,63}'

/** A model or a variant of it. */
export function catalogId(value: unknown, name: string): string {
  return id(value, name, 64, new RegExp(`^${CATALOG_ID}$`), `${name} is not in the catalog.`)
}

/** A download: of the runtime, or of one variant of a model. */
export function aiTaskKey(value: unknown): string {
  const pattern = new RegExp(`^(runtime|model:${CATALOG_ID}:${CATALOG_ID})$`)
  return id(value, 'The download', 140, pattern, 'That is not a download.')
}

export function deviceId(value: unknown): string {
  const device = str(value, 'The device', { max: 128 })
  // The rule by which devices are let in: none may be here that can't be sent away.
  if (!isPeerId(device)) throw new InvalidInput('That is not a device id.')
  return device
}

export function councilIdOf(value: unknown): string {
  return id(value, 'The council', 40, /^cn_[0-9a-f]{16}$/, 'That is not a council id.')
}

function id(value: unknown, name: string, max: number, pattern: RegExp, patternHint: string): string {
  return str(value, name, { max, pattern, patternHint })
}
