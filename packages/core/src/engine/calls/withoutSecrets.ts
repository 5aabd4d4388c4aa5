import type { Redactor } from '@velmora/ground'
import type { Json } from '@velmora/ground/json'
import type { ToolResult } from '../../tools/contract.ts'

/**
 * What a tool gave, as it may be stored and shown. Secrets go before anything is cut or put into its frame: half a
 * secret isn't recognised, and what follows "Password:" looks like one.
 */
export function withoutSecrets(redactor: Redactor, result: ToolResult): ToolResult {
  const { content, data, error, verification, interrupt } = result
  const clean = (text: string) => redactor.redact(text)
  return {
    ...result,
    content: content.map(part =>
      part.type === 'text' ? { ...part, text: redactor.redact(part.text, 'model') } : part,
    ),
    ...(data !== undefined && { data: storableData(redactor, data) }),
    ...(error !== undefined && { error: clean(error) }),
    ...(verification && {
      verification: {
        ...verification,
        method: clean(verification.method),
        detail: clean(verification.detail),
      },
    }),
    ...(interrupt && {
      interrupt: { reason: clean(interrupt.reason), detail: clean(interrupt.detail) },
    }),
  }
}

/** Outside servers repeat their whole answer as data, of which nobody but the model, by its text, makes any use. */
const MAX_DATA_CHARS = 200_000

function storableData(redactor: Redactor, data: Json): Json {
  try {
    if (JSON.stringify(data).length > MAX_DATA_CHARS) return null
    return withoutSecretNames(redactor, redactor.redactValue(data))
  } catch {
    // Nested too deeply to be gone through. The call has been made all the same, and its text counts.
    return null
  }
}

/** Members whose names become the same are numbered, so that none is lost. */
function withoutSecretNames(redactor: Redactor, value: Json): Json {
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) return value.map(item => withoutSecretNames(redactor, item))
  const members = new Map<string, Json>()
  for (const [name, member] of Object.entries(value)) {
    const clean = redactor.redact(name)
    const free = members.has(clean) ? `${clean} ${members.size + 1}` : clean
    if (member !== undefined) members.set(free, withoutSecretNames(redactor, member))
  }
  return Object.fromEntries(members)
}
