import { hash } from 'node:crypto'

/**
 * One fixed JSON text for any value, so that equal values always give equal text. Members are sorted by UTF-16
 * code units; absent ones are left out. The text is written here member by member because `JSON.stringify` puts
 * whole-number keys first and calls an object's own `toJSON`.
 */
export function canonicalJson(value: unknown): string {
  switch (typeof value) {
    case 'boolean':
    case 'number':
    case 'string':
      return JSON.stringify(value)
    case 'bigint':
      return `"${value}"`
    case 'object':
      if (value === null) return 'null'
      return Array.isArray(value) ? list(value) : record(value)
    default:
      return 'null'
  }
}

export function sha256Hex(text: string): string {
  return hash('sha256', text, 'hex')
}

export function digestOf(value: unknown): string {
  return sha256Hex(canonicalJson(value))
}

function list(items: readonly unknown[]): string {
  return `[${Array.from(items, canonicalJson).join(',')}]`
}

function record(value: object): string {
  const members: string[] = []
  for (const [key, member] of Object.entries(value).sort(byKey)) {
    if (member === undefined || typeof member === 'function' || typeof member === 'symbol') continue
    members.push(`${JSON.stringify(key)}:${canonicalJson(member)}`)
  }
  return `{${members.join(',')}}`
}

function byKey([a]: [string, unknown], [b]: [string, unknown]): number {
  return a < b ? -1 : a > b ? 1 : 0
}
