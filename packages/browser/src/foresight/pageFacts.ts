import { isRecord, parseJson, textIn, textsIn } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import { isTicked } from '../consequence/fields.ts'
import { answerText } from '../session/answerSections.ts'
import { FIELD_ROLES, type SnapshotElement } from '../session/ariaSnapshot.ts'

/** What a page tells beside its outline, which runs lines together and repeats what a field held at first. */
export interface PageFacts {
  /** What stands in fields, by reference. Those of fields that the page draws itself aren't among them. */
  readonly texts: ReadonlyMap<string, string>
  /** What shows when the mouse rests on what a step presses. */
  readonly hint: string
  /** The rows that only their colour shows to be selected. */
  readonly selected: readonly string[]
}

/** Finds rows by the names that pages give to their looks. In menus, the same names mark the page that is open. */
const SELECTED_ROWS = String.raw`rows => {
  const marked = names => rows.filter(row =>
    names.test(row.className) && row.childElementCount !== 1 && row.getClientRects().length > 0 &&
    !row.closest('nav, header, footer, [role=navigation]'))
  const selected = marked(/(^|[\s_-])(selected|marked|checked)($|[\s_-])/i)
  const shown = selected.length > 0 ? selected : marked(/(^|[\s_-])(current|focused)($|[\s_-])/i)
  return shown.map(row => row.innerText.replace(/\s+/g, ' ').trim().slice(0, 200))
}`

/**
 * The script that looks them up. It fails with what it found: after a script that succeeds, the server waits for the
 * page to settle.
 */
export function factsScript(page: Iterable<SnapshotElement>, pressed: SnapshotElement | undefined): string {
  const fields = [...page].filter(field => FIELD_ROLES.has(field.role) && !isTicked(field) && field.text)
  return `async page => {
    const read = async ref => [ref, await page.getByRef(ref).inputValue({ timeout: 1000 })]
    const found = await Promise.allSettled(${JSON.stringify(fields.map(({ ref }) => ref))}.map(read))
    const texts = Object.fromEntries(found.flatMap(({ value }) => value ? [value] : []))
    const pressed = ${JSON.stringify(pressed?.ref ?? '')}
    const hint = pressed && await page.getByRef(pressed).getAttribute('title', { timeout: 1000 }).catch(() => '')
    const selected = await page.locator('li, tr, [role=row]').evaluateAll(${SELECTED_ROWS}).catch(() => [])
    throw new Error(JSON.stringify({ texts, hint, selected }))
  }`
}

export function factsIn({ content }: McpToolResult): PageFacts {
  const said = parseJson(/\{.*\}/.exec(answerText(content))?.[0] ?? '')
  const facts = isRecord(said) ? said : {}
  const texts = isRecord(facts.texts) ? Object.entries(facts.texts) : []
  return {
    texts: new Map(texts.flatMap(([ref, text]) => (typeof text === 'string' ? [[ref, text]] : []))),
    hint: textIn(facts, 'hint'),
    selected: textsIn(facts, 'selected'),
  }
}
