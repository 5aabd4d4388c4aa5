import { isRecord, type JsonRecord } from './json.ts'

// Read members of a record whose shape something else has promised, such as a tool's schema or a protocol.
// A member that is absent, or of another kind, reads as empty.

type Members = Readonly<Record<string, unknown>>

export function textIn(record: Members, name: string): string {
  const value = record[name]
  return typeof value === 'string' ? value : ''
}

export function numberIn(record: Members, name: string): number | undefined {
  const value = record[name]
  return typeof value === 'number' ? value : undefined
}

export function textsIn(record: Members, name: string): string[] {
  return listIn(record, name).filter(item => typeof item === 'string')
}

export function recordIn(record: JsonRecord, name: string): JsonRecord
export function recordIn(record: Members, name: string): Members
export function recordIn(record: Members, name: string): Members {
  const value = record[name]
  return isRecord(value) ? value : {}
}

export function recordsIn(record: JsonRecord, name: string): JsonRecord[]
export function recordsIn(record: Members, name: string): Members[]
export function recordsIn(record: Members, name: string): Members[] {
  return listIn(record, name).filter(isRecord)
}

function listIn(record: Members, name: string): readonly unknown[] {
  const value = record[name]
  return Array.isArray(value) ? value : []
}
