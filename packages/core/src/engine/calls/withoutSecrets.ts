import type { Redactor } from '@velmora/ground'
import type { Json } from '@velmora/ground/json'
import type { ToolResult } from '../../tools/contract.ts'
import { abridge } from '../../tools/resultText.ts'

/**
 * What a tool gave, as it may be stored and shown. Secrets go before anything is cut or put into its frame: half a
 * secret isn't recognised, and what follows "Password:" looks like one.
 */
export function withoutSecrets(redactor: Redactor, result: ToolResult, maxChars: number): ToolResult {
  const { content, data, error, advice, verification, interrupt } = result
  const clean = (text: string) => redactor.redact(text)
  return {
    ...result,
    content: content.map(part =>
      part.type === 'text' ? { ...part, text: textFor(redactor, part.text, maxChars) } : part,
    ),
    ...(data !== undefined && { data: storableData(redactor, data) }),
    ...(error !== undefined && { error: clean(error) }),
    ...(advice !== undefined && { advice: clean(advice) }),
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

function textFor(redactor: Redactor, text: string, maxChars: number): string {
  // An outside server can answer with any length, and most of it is left out for the model.
  if (text.length <= 4 * maxChars) return redactor.redact(text, 'model')
  return abridge(text.length, maxChars, {
    head: length => redactor.beginningOf(text, length, '', 'model'),
    tail: length => redactor.endOf(text, length, 'model'),
  })
}

/** Outside servers repeat their whole answer as data, of which nobody but the model, by its text, makes any use. */
const MAX_DATA_CHARS = 200_000

function storableData(redactor: Redactor, data: Json): Json {
  try {
    if (roomLeft(data, MAX_DATA_CHARS) < 0) return null
    return withoutSecretNames(redactor, redactor.redactValue(data))
  } catch {
    // Nested too deeply to be gone through. The call has been made all the same, and its text counts.
    return null
  }
}

/** What is left of a number of characters after the value, or less than nothing. It looks no further than that. */
function roomLeft(value: Json, room: number): number {
  if (room < 0) return room
  if (typeof value === 'string') return room - value.length
  if (typeof value !== 'object' || value === null) return room - 4
  let left = room
  // A list can be too long even for the list of its places.
  const members: Iterable<Json | undefined> = Array.isArray(value) ? value : Object.entries(value).flat()
  for (const member of members) {
    left = roomLeft(member ?? null, left - 2)
    if (left < 0) break
  }
  return left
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
