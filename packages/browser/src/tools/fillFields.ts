import { advised, type ToolResult } from '@velmora/core/tools'
import { isRecord } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import { type FormField, fieldVerdict } from '../consequence/classifyEntry.ts'
import { answerText } from '../session/answerSections.ts'
import { FIELD_ROLES, type SnapshotElement } from '../session/ariaSnapshot.ts'
import type { PageElement, ServerPage } from '../session/inPage.ts'
import { RUN_SCRIPT } from '../session/script.ts'
import { elementsAround, elementsIn } from '../session/surroundings.ts'
import { choiceScript } from './actScripts.ts'
import { clipText, type Hands, serverTarget } from './browserTool.ts'
import { asFieldTakes } from './fieldValue.ts'
import { HOLDS_MORE, rewriteScript } from './rewriteScript.ts'
import { tickScript } from './tickScript.ts'

/** Each may take as long as the browser waits for a field. */
const MAX_FAILURES = 3

/** Fills a form field by field, so that one that can't be filled keeps no other from it. */
export async function fillFields(
  fields: readonly FormField[],
  hands: Hands,
  timeout: number,
): Promise<ToolResult> {
  const results: ToolResult[] = []
  const problems: string[] = []
  const entered: FormField[] = []
  for (const field of fields) {
    const element = hands.view.element(field.ref)
    const taken = field.type === 'textbox' ? asFieldTakes(element?.flags ?? [], field.value) : null
    if (taken && !taken.ok) {
      problems.push(`${nameOf(element, field.ref)}: ${wrongForm(taken.example)}`)
      continue
    }
    const value = taken?.value ?? field.value
    const result = await fill({ ...field, value }, hands, timeout)
    if (result.judgeAgain) return result
    results.push(result)
    if (result.ok) {
      if (taken) entered.push({ ...field, value })
      continue
    }
    problems.push(`${nameOf(element, field.ref)}: ${result.error}`)
    const isLost = isRecord(result.data) && result.data.pageState === 'unknown'
    if (isLost || problems.length === MAX_FAILURES) break
  }
  const filled = results.filter(({ ok }) => ok).length
  const said = results.flatMap(({ content }) => content).filter(part => part.type !== 'text' || part.text)
  const isUnsure = results.some(({ sideEffect }) => sideEffect === 'unknown')
  return {
    ok: problems.length === 0,
    content: [...said, ...(await notesOn(entered, hands))],
    data: results.at(-1)?.data ?? null,
    ...(problems.length > 0 && {
      // Each problem may say what to do about it.
      ...advised(`${filled} of ${fields.length} fields are filled.`, problems.join(' ')),
    }),
    sideEffect: isUnsure ? 'unknown' : filled > 0 ? 'applied' : 'none',
    untrusted: true,
  }
}

/** What a model has to know of fields that now hold something else than it entered. */
export async function notesOn(
  fields: readonly Pick<FormField, 'ref' | 'value'>[],
  { view: before, call, look }: Hands,
): Promise<ToolResult['content']> {
  if (fields.length === 0) return []
  // A list of suggestions would close.
  const left = fields.flatMap(({ ref }) => before.element(ref) ?? []).filter(({ role }) => role === 'textbox')
  if (left.length > 0) await call(RUN_SCRIPT, { code: leaveScript(left.map(({ ref }) => ref)) })
  const view = await look()
  const dropped = fields.filter(
    ({ ref, value }) => value.trim() && isDropped(before.element(ref), view.element(ref)),
  )
  for (const { ref, value } of dropped) {
    await call('browser_type', { target: serverTarget(ref, view), text: value })
  }
  const notes = fields.flatMap(field => {
    const now = view.element(field.ref)
    if (!now) return []
    return dropped.includes(field)
      ? [`${nameOf(now, field.ref)} forgets its entry when it is left. ${CHOOSE_FROM_LIST}`]
      : noteOn(now, field.value)
  })
  return notes.length > 0 ? [{ type: 'text', text: notes.join('\n') }] : []
}

const CHOOSE_FROM_LIST =
  'The entry stands there again: take a new snapshot, and choose what the page offers for it.'

/** Whether a field is empty again, and nothing else on its page has changed: it takes only what is chosen from a list. */
function isDropped(before: SnapshotElement | undefined, now: SnapshotElement | undefined): boolean {
  if (before?.text !== '' || now?.text !== '' || now.flags.includes('secret')) return false
  return textAround(before) === textAround(now)
}

function textAround(field: SnapshotElement): string {
  const page = [...elementsAround(field)].at(-1)
  const others = page ? [...elementsIn(page)].filter(({ role }) => !FIELD_ROLES.has(role)) : []
  return others.flatMap(({ content }) => content.filter(part => typeof part === 'string')).join('\n')
}

/** Many a page checks an entry only once its field is left, as by the click that sends the form. */
function leaveScript(refs: readonly string[]): string {
  return `page => (${leave})(page, ${JSON.stringify(refs)})`
}

async function leave(page: ServerPage, refs: readonly string[]): Promise<never> {
  const change = (field: PageElement) => void field.dispatchEvent(new Event('change', { bubbles: true }))
  const limit = { timeout: 1000 }
  await Promise.allSettled(refs.map(ref => page.getByRef(ref).evaluate(change, undefined, limit)))
  throw new Error('Left')
}

export function wrongForm(example: string): string {
  return `It takes only values such as "${example}", so nothing was entered.`
}

function noteOn(field: SnapshotElement, entered: string): readonly string[] {
  const held = field.text
  const isSame = field.flags.includes('secret')
    ? [...held].length === [...entered].length
    : withOneBlank(held) === withOneBlank(entered)
  if (isSame) return []
  const name = nameOf(field, field.ref)
  if (!held) return [`${name} is empty now: the page put the entry elsewhere, or didn't take it.`]
  return [
    field.flags.includes('secret')
      ? `${name} took only a part.`
      : `${name} now holds "${clipText(held, 200)}".`,
  ]
}

function withOneBlank(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}

function nameOf(field: SnapshotElement | undefined, ref: string): string {
  return `"${field?.name || ref}"`
}

async function fill(field: FormField, hands: Hands, timeout: number): Promise<ToolResult> {
  const { view, call, act } = hands
  const { ref, type, value } = field
  const element = view.element(ref)
  const target = serverTarget(ref, view)
  const resultOf = (answer: McpToolResult) => hands.resultOf(answer, { fields: [field] })
  if (type === 'textbox') return resultOf(await write(ref, value, hands))
  if (type === 'slider') {
    const slider = { target, name: element?.name || ref, type, value }
    return resultOf(await call('browser_fill_form', { fields: [slider] }))
  }
  const isChoice = type === 'combobox'
  const script = isChoice
    ? choiceScript({ target, values: [value], timeout })
    : tickScript(element?.ref ?? ref, value === 'true')
  if (fieldVerdict(element, view.page(), field).isOpen) return await act(script)
  // Other fields may depend on what is chosen.
  return resultOf(await (isChoice ? call(RUN_SCRIPT, { code: script }) : runQuickly(script, hands)))
}

/** Puts a text in the place of what a field holds. */
export async function write(ref: string, text: string, hands: Hands): Promise<McpToolResult> {
  const { view, call } = hands
  const field = view.element(ref)
  const target = serverTarget(ref, view)
  // It would lose its links and letters if it were written anew.
  if (field?.flags.includes('editable')) {
    const changed = await runQuickly(rewriteScript(target, field.text, text), hands)
    if (field.text !== '' || !answerText(changed.content).includes(HOLDS_MORE)) return changed
  }
  // Programs that keep texts as files part them by their last line breaks, which a model easily leaves out.
  const isEnded = !text || lastBreaks(text) !== ''
  return await call('browser_type', { target, text: isEnded ? text : text + lastBreaks(field?.text ?? '') })
}

function lastBreaks(text: string): string {
  return /(?<!\s)[^\S\n]*(\n\s*)$/.exec(text)?.[1] ?? ''
}

/** The answer to what needs no more than it did. */
export const DONE: McpToolResult = { content: [], isError: false }

const WORKED = 'All is as it should be.'

/** Runs a script and has it fail when all is well: after one that succeeds, the server waits for the page to settle. */
async function runQuickly(script: string, { call }: Hands): Promise<McpToolResult> {
  const code = `async page => {
    await (${script})(page)
    throw new Error(${JSON.stringify(WORKED)})
  }`
  const answer = await call(RUN_SCRIPT, { code })
  return answerText(answer.content).includes(WORKED) ? DONE : answer
}
