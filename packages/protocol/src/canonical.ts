import { utf8 } from './bytes.ts'

/**
 * The one form of a JSON value that signatures are computed from, as the JSON Canonicalization Scheme writes it. Every
 * peer computes the same bytes, so nothing is converted silently: what JSON can't hold is refused. (The engine's
 * digests have a canonical text of their own, which drops such values.)
 */
export function canonicalBytes(value: unknown): Uint8Array<ArrayBuffer> {
  return utf8(textOf(value))
}

function textOf(value: unknown): string {
  switch (typeof value) {
    case 'undefined':
      return 'null'
    case 'boolean':
    case 'string':
      return JSON.stringify(value)
    case 'number':
      if (!Number.isFinite(value)) throw new Error('canonicalJson: non-finite number')
      return JSON.stringify(value)
    case 'object':
      if (value === null) return 'null'
      if (value instanceof Uint8Array || value instanceof ArrayBuffer)
        throw new Error('canonicalJson: encode bytes as base64url strings first')
      return Array.isArray(value) ? `[${Array.from(value, textOf).join(',')}]` : recordText(value)
    default:
      throw new Error(`canonicalJson: unsupported type ${typeof value}`)
  }
}

/** Written member by member: `JSON.stringify` would put keys that look like whole numbers first. */
function recordText(record: object): string {
  const members = Object.entries(record)
    .filter(([, member]) => member !== undefined)
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([key, member]) => `${JSON.stringify(key)}:${textOf(member)}`)
  return `{${members.join(',')}}`
}
