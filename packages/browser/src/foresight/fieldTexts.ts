import { isRecord, parseJson } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import { isTicked } from '../consequence/fields.ts'
import { answerText } from '../session/answerSections.ts'
import { FIELD_ROLES, type SnapshotElement } from '../session/ariaSnapshot.ts'
import type { Texts } from './fieldContent.ts'

/**
 * The script that reads what stands in a page's fields: an outline runs lines together, and repeats what a field held
 * at first. It fails with what it found: after a script that succeeds, the server waits for the page to settle.
 */
export function textsScript(page: Iterable<SnapshotElement>): string {
  const fields = [...page].filter(field => FIELD_ROLES.has(field.role) && !isTicked(field) && field.text)
  return `async page => {
    const read = async ref => [ref, await page.getByRef(ref).inputValue({ timeout: 1000 })]
    const found = await Promise.allSettled(${JSON.stringify(fields.map(({ ref }) => ref))}.map(read))
    const texts = found.flatMap(({ value }) => value ? [value] : [])
    throw new Error(JSON.stringify(Object.fromEntries(texts)))
  }`
}

/** By reference; those of fields that the page draws itself aren't among them. */
export function textsIn({ content }: McpToolResult): Texts {
  const texts = parseJson(/\{.*\}/.exec(answerText(content))?.[0] ?? '')
  const entries = isRecord(texts) ? Object.entries(texts) : []
  return new Map(entries.flatMap(([ref, text]) => (typeof text === 'string' ? [[ref, text]] : [])))
}
