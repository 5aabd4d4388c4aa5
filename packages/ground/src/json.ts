/** Any value that JSON text can hold. Stored records, tool inputs and tool data are made of these. */
export type Json = null | boolean | number | string | readonly Json[] | JsonRecord

/** Takes a record whose type was declared with `type`; TypeScript refuses one of an `interface`. */
export interface JsonRecord {
  readonly [key: string]: Json | undefined
}

export function isRecord(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** The record that a text holds as JSON; nothing for any other text. */
export function parseRecord(text: string): JsonRecord | undefined {
  const value = parseJson(text)
  return isRecord(value) ? value : undefined
}

/** Nothing when the text is no JSON. */
export function parseJson(text: string): Json | undefined {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
