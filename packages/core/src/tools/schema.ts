/** The input schema of a tool, or of a record in it, that takes these members and no others. */
export function recordSchema(required: readonly string[], properties: Readonly<Record<string, object>>) {
  return { type: 'object', properties, required, additionalProperties: false }
}
