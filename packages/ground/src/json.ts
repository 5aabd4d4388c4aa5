/** Any value that JSON text can hold. Stored records, tool inputs and tool data are made of these. */
export type Json = null | boolean | number | string | readonly Json[] | JsonRecord

/** Takes a record whose type was declared with `type`; TypeScript refuses one of an `interface`. */
export interface JsonRecord {
  readonly [key: string]: Json | undefined
}

export function isRecord(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
