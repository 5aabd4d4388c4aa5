import { advised, type ToolResult } from '@velmora/core/tools'
import { isRecord } from '@velmora/ground'
import type { FormField } from '../consequence/classifyEntry.ts'
import { isDate } from '../consequence/dates.ts'
import { isFieldInList } from '../foresight/fieldContent.ts'
import type { PageView } from '../session/PageReading.ts'
import { isField, type SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsIn, pageAround } from '../session/surroundings.ts'
import { choiceScript } from './actScripts.ts'
import { type ActingHands, clipText, serverTarget } from './browserTool.ts'
import { asFieldTakes } from './fieldValue.ts'
import { tickScript } from './tickScript.ts'
import { LEAVE, writingScript } from './writingScript.ts'

/** Each may take as long as the browser waits for a field. */
const MAX_FAILURES = 3

/** Fills a form field by field, so that one that can't be filled keeps no other from it. */
export async function fillFields(
  fields: readonly FormField[],
  hands: ActingHands,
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
    const result = await hands.act(fillingScript({ ...field, value }, hands, timeout))
    if (result.judgeAgain || result.unread) return result
    results.push(result)
    if (result.ok) {
      if (taken) entered.push({ ...field, value })
      continue
    }
    problems.push(`${nameOf(element, field.ref)}: ${result.error}`)
    const isLost = isRecord(result.data) && result.data.pageState === 'unknown'
    if (isLost || problems.length === MAX_FAILURES) break
  }
  const left = leavingScript(entered, hands.view)
  const leaving = left ? await hands.act(left) : undefined
  if (leaving?.judgeAgain || leaving?.unread) return leaving
  const filled = results.filter(({ ok }) => ok).length
  const said = results.flatMap(({ content }) => content).filter(part => part.type !== 'text' || part.text)
  const isUnsure = results.some(({ sideEffect }) => sideEffect === 'unknown')
  return {
    ok: problems.length === 0,
    content: [...said, ...(await notesOn(entered, hands, timeout))],
    data: (leaving ?? results.at(-1))?.data ?? null,
    ...(problems.length > 0 && {
      // Each problem may say what to do about it.
      ...advised(`${filled} of ${fields.length} fields are filled.`, problems.join(' ')),
    }),
    sideEffect: isUnsure ? 'unknown' : filled > 0 ? 'applied' : 'none',
    untrusted: true,
  }
}

type Entered = Pick<FormField, 'ref' | 'value'>

/** Leaves the fields that something was entered into, but for those whose list of suggestions would close. */
export function leavingScript(fields: readonly Entered[], view: PageView): string | undefined {
  const isWhole = ({ ref, value }: Entered) => isPlainText(view.element(ref)) || isWholeDate(value)
  return fields.some(isWhole) ? LEAVE : undefined
}

/** Nothing is suggested for it, and a calendar takes it only once its field is left. */
function isWholeDate(value: string): boolean {
  return /\d([./-])\d{1,2}\1\d|\d:\d\d/.test(value) && isDate(value)
}

/** Many a list of suggestions belongs to a box around the field. */
function isPlainText(field: SnapshotElement | undefined): boolean {
  if (field?.role === 'spinbutton') return true
  return field?.role === 'textbox' && !isFieldInList(field)
}

/** What a model has to know of fields that now hold something else than it entered. */
export async function notesOn(
  entered: readonly Entered[],
  { view: before, act, look }: ActingHands,
  timeout: number,
): Promise<ToolResult['content']> {
  // What an editor of code took was compared as it was written.
  const fields = entered.filter(({ ref }) => !before.element(ref)?.flags.includes('code'))
  if (fields.length === 0) return []
  const view = await look()
  const dropped = fields.filter(
    field =>
      field.value.trim() &&
      !movedTo(field, view) &&
      isDropped(before.element(field.ref), view.element(field.ref)),
  )
  for (const { ref, value } of dropped) await act(writingScript(ref, value, view, { timeout }))
  const notes = fields.flatMap(field => {
    const now = view.element(field.ref)
    if (!now) return []
    const other = movedTo(field, view)
    if (other) return [`The page put the entry for ${nameOf(now, field.ref)} into ${other.ref}: go on there.`]
    if (!now.text && isShownNow(field, before, view))
      return [`${nameOf(now, field.ref)} has taken the entry, which stands beside it now.`]
    return dropped.includes(field)
      ? [`${nameOf(now, field.ref)} forgets its entry when it is left. ${CHOOSE_FROM_LIST}`]
      : noteOn(now, field.value)
  })
  return notes.length > 0 ? [{ type: 'text', text: notes.join('\n') }] : []
}

/** Some pages write in another field than the one that is called so, such as one of a list of recipients. */
function movedTo({ ref, value }: Entered, view: PageView): SnapshotElement | undefined {
  const focused = view.focused()
  const isHere = focused?.ref === ref || view.element(ref)?.text === value
  return !isHere && focused?.text === value ? focused : undefined
}

const CHOOSE_FROM_LIST =
  'The entry stands there again: take a new snapshot, and choose what the page offers for it.'

/** Whether a field is empty again, and nothing else on its page has changed: it takes only what is chosen from a list. */
function isDropped(before: SnapshotElement | undefined, now: SnapshotElement | undefined): boolean {
  if (before?.text !== '' || now?.text !== '' || now.flags.includes('secret')) return false
  return textAround(before) === textAround(now)
}

/** Many a list of recipients or tags turns each entry into a text with a button to take it away. */
function isShownNow({ ref, value }: Entered, before: PageView, view: PageView): boolean {
  const [earlier, now] = [before.element(ref), view.element(ref)]
  const countIn = (field: SnapshotElement) => textAround(field).split(value.trim()).length
  return value.trim() !== '' && !!earlier && !!now && countIn(now) > countIn(earlier)
}

function textAround(field: SnapshotElement): string {
  const others = elementsIn(pageAround(field)).filter(each => !isField(each))
  return others.flatMap(({ content }) => content.filter(part => typeof part === 'string')).join('\n')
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

function fillingScript(
  { ref, type, value }: FormField,
  { view, isAgain }: ActingHands,
  timeout: number,
): string {
  if (type === 'textbox' || type === 'slider') return writingScript(ref, value, view, { timeout, isAgain })
  return type === 'combobox'
    ? choiceScript({ target: serverTarget(ref, view), values: [value], timeout })
    : tickScript(view.element(ref)?.ref ?? ref, value === 'true')
}
