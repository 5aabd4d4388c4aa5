import { isCredentialField } from '../consequence/fields.ts'
import { cellsPressedAlone, isCell } from '../session/cells.ts'
import { countEach } from '../session/countEach.ts'
import type { PageReading } from '../session/PageReading.ts'
import { isAction, isField, type SnapshotElement, withoutIcons } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, isDialog, partsIn } from '../session/surroundings.ts'

/** What a model wants to see of a page. */
export interface OutlineWish {
  /** Only this element. */
  readonly ref?: string
  readonly depth?: number | undefined
  /** Only what follows this element, where an earlier outline had to end. */
  readonly after?: string
}

interface Line {
  readonly level: number
  readonly text: string
  readonly ref: string
}

/** From everything to ever less of what repeats. */
const SHORTENED = ['nothing', 'rows', 'repeated'] as const
type Shortened = (typeof SHORTENED)[number]

/** The outline of a page as a model reads it, at most `max` characters long. Nothing when it lacks an element of the wish. */
export function pageOutline(
  { root, elements }: PageReading,
  { ref, depth = Number.POSITIVE_INFINITY, after }: OutlineWish,
  max: number,
): string | undefined {
  const top = ref ? elements.get(ref) : root
  if (!top) return undefined
  let lines: readonly Line[] = []
  let shortened: Shortened = 'nothing'
  const isLong = lengthOf(linesOf(top, shortened, depth)) > max
  const dialogs = isLong ? dialogsIn(top) : []
  for (shortened of SHORTENED) {
    const all = [...dialogs, top].flatMap(part => linesOf(part, shortened, depth, dialogs))
    const last = after ? all.findIndex(line => line.ref === after) : -1
    if (after && last < 0) return undefined
    lines = all.slice(last + 1)
    if (lengthOf(lines) <= max) break
  }
  const shown = upTo(lines, max)
  const next = shown.findLast(line => line.ref)
  const notes = [
    ...(shown.length === 0 && !after
      ? ['The page shows nothing yet. Wait a moment, then take a new snapshot.']
      : []),
    ...(shortened === 'nothing' ? [] : ['Long rows are shortened: pass the ref of one to see all of it.']),
    ...(shown.length < lines.length && next
      ? [`The page goes on: call browser_snapshot with after "${next.ref}" for the rest.`]
      : moreRowsNote(top)),
  ]
  return [...shown.map(({ text }) => text), ...notes.map(note => `# ${note}`)].join('\n')
}

/** What brings more rows of the lists that draw only those in sight. */
function moreRowsNote(top: SnapshotElement): readonly string[] {
  const all = [top, ...elementsIn(top)]
  const waysBy = (flag: string, wish: string) =>
    all.filter(({ flags }) => flags.includes(flag)).map(({ ref }) => `hover over ${ref} for ${wish}`)
  const ways = [...waysBy('rows-after', 'the next ones'), ...waysBy('rows-before', 'those before them')]
  return ways.length > 0
    ? [`A list shows only the rows in sight: ${ways.join(', or ')}, then take a new snapshot.`]
    : []
}

/** Whatever lies over a long page has to be answered first, though pages mostly have it at their end. */
function dialogsIn(top: SnapshotElement): readonly SnapshotElement[] {
  return elementsIn(top).filter(each => isDialog(each) && !elementsAround(each).some(isDialog))
}

function lengthOf(lines: readonly Line[]): number {
  return lines.reduce((sum, { text }) => sum + text.length + 1, 0)
}

/** Ends after an element that the next outline can begin with. */
function upTo(lines: readonly Line[], max: number): readonly Line[] {
  if (lengthOf(lines) <= max) return lines
  const [first] = lines
  if (first && first.text.length >= max) {
    return [{ ...first, text: `${first.text.slice(0, max)}… (${first.text.length - max} more characters)` }]
  }
  let end = 0
  for (let length = 0; length <= max; end++) length += (lines[end]?.text.length ?? 0) + 1
  const last = lines.slice(0, end - 1).findLastIndex(({ ref }) => ref)
  return lines.slice(0, last < 0 ? end - 1 : last + 1)
}

/** Without the parts that are told by themselves. */
function linesOf(
  top: SnapshotElement,
  shortened: Shortened,
  depth: number,
  apart: readonly SnapshotElement[] = [],
): readonly Line[] {
  const lines: Line[] = []
  const isRepeated = shortened === 'repeated' ? repetitions() : () => false
  const add = (level: number, text: string, ref = '') =>
    lines.push({ level, text: `${'  '.repeat(level)}- ${text}`, ref })
  const visit = (part: string | SnapshotElement, level: number) => {
    if (level > depth) return
    // Such as icons, and menus that wait outside the window.
    if (shortened === 'repeated' && typeof part !== 'string' && part.flags.includes('aria-hidden')) return
    if (typeof part === 'string') {
      add(level, `text: ${written(part, level)}`)
      return
    }
    const element = withoutWrapping(part)
    if (typeof element === 'string') {
      visit(element, level)
      return
    }
    if (element !== top && apart.includes(element)) return
    if (shortened !== 'nothing' && isRow(element)) {
      const line = rowLine(element, MAX_TEXT[shortened], isRepeated)
      // The parts of a page stand side by side as rows do, but in one line nobody could tell the rows that they hold apart.
      if (line.length <= MAX_ROW || !elementsIn(element).some(isRow)) {
        add(level, line, element.ref)
        return
      }
    }
    if (isTextRow(element)) {
      // Empty cells count, or the others would stand in wrong columns.
      const pressed = cellsPressedAlone(element)
      const cells = element.content.map(cell => {
        if (isString(cell)) return withoutIcons(cell)
        const text = withoutIcons(cell.name || cell.text)
        return pressed.includes(cell) && cell.ref ? `${text} [ref=${cell.ref}]`.trim() : text
      })
      add(level, `${keyOf(element)}: ${cells.join(' | ')}`, element.ref)
      return
    }
    const content = contentOf(element, element === top)
    const [only, ...more] = content
    const text = more.length === 0 && typeof only === 'string' ? ` ${written(only, level)}` : ''
    const hasMore = text !== '' || (content.length > 0 && level < depth)
    add(level, `${keyOf(element)}${addressOf(element)}${hasMore ? ':' : ''}${text}`, element.ref)
    if (!text) for (const each of content) visit(each, level + 1)
  }
  if (top.ref) visit(top, 0)
  else for (const part of top.content) visit(part, 0)
  return joined(lines, shortened === 'nothing' ? /- gridcell$/ : /^/)
}

const MAX_JOINED = { one: 80, all: 400 }

/** Puts short things of one of these kinds that stand side by side into one line, such as the signs of a keyboard. */
function joined(lines: readonly Line[], kinds: RegExp): readonly Line[] {
  const result: Line[] = []
  const kindOf = ({ text }: Line) => /^ *- \w+/.exec(text)?.[0] ?? ''
  const isShort = (line: Line, next: Line | undefined) =>
    (next?.level ?? 0) <= line.level && line.text.trim().length <= MAX_JOINED.one && !line.text.includes('\n')
  let before: Line | undefined
  for (const [index, line] of lines.entries()) {
    const last = result.at(-1)
    const goesOn = before && last && last.text.length < MAX_JOINED.all && kindOf(before) === kindOf(line)
    const isIn = kinds.test(kindOf(line)) && isShort(line, lines[index + 1])
    if (goesOn && isIn) {
      result[result.length - 1] = { ...line, text: `${last.text} | ${line.text.replace(/^ *- /, '')}` }
    } else result.push(line)
    before = isIn ? line : undefined
  }
  return result
}

/** Pages wrap much in boxes that mean nothing by themselves. */
function withoutWrapping(element: SnapshotElement): string | SnapshotElement {
  const { role, name, flags } = element
  const [only, ...more] = contentOf(element)
  const isPlain = role === 'generic' ? !name : role === 'listitem' || role === 'cell'
  const isWrapping = isPlain && !flags.some(isShownFlag) && !isAction(element)
  if (!isWrapping || only === undefined || more.length > 0) return element
  return typeof only === 'string' ? only : withoutWrapping(only)
}

const HIDDEN = '••••••'

/** What stands in password fields is nobody's business. */
function contentOf(element: SnapshotElement, isWhole = false): SnapshotElement['content'] {
  const { role, text, content } = element
  if (isField(element) && text !== '' && isCredentialField(element)) return [HIDDEN]
  // Each blank of it counts.
  if (role === 'textbox' && content.every(part => typeof part === 'string')) return content
  const options = partsIn({ content }).filter(({ role }) => role === 'option')
  if (role === 'combobox' && options.length > 0) return [optionsLine(options, isWhole)]
  // Its own name, or the label that stands beside its field.
  const names = content.flatMap(part => (typeof part === 'string' ? [] : withoutIcons(part.name)))
  const own = isAction(element) ? withoutIcons(element.name) : ''
  return content.flatMap(part => {
    if (typeof part !== 'string') {
      return isEmpty(part) || isOutOfReach(part) || (part.role === 'img' && own.includes(part.name) && own)
        ? []
        : part
    }
    const text = withoutIcons(part)
    return text && !SEPARATOR.test(text) && !names.includes(text) && !own.includes(text) ? text : []
  })
}

const OUT_OF_REACH = -9_000
/** Many a row keeps its own few buttons there until the mouse is over it. */
const MAX_IN_ROW = 8

/** Menus that wait far beside the window can't be pressed yet, and may hold hundreds of signs. Fields are written in all the same. */
function isOutOfReach(part: SnapshotElement): boolean {
  if (!part.box || part.box.x + part.box.width > OUT_OF_REACH) return false
  const all = [part, ...elementsIn(part)]
  return all.filter(isAction).length > MAX_IN_ROW && !all.some(isField)
}

/** Between the links of a row. */
const SEPARATOR = /^[|·•/()[\],.;:\s\u200e]+$/

/** Boxes that only show an icon or keep a distance. */
function isEmpty(element: SnapshotElement): boolean {
  const { role, name, text, content, flags } = element
  return (
    role === 'generic' &&
    !name &&
    !withoutIcons(text) &&
    !flags.includes('cursor=pointer') &&
    content.every(part => (typeof part === 'string' ? !withoutIcons(part) : isEmpty(part)))
  )
}

/** Nobody reads all time zones, or needs them each time. */
const MAX_OPTIONS = 60
const FIRST_OPTIONS = 10

/** "Norway (of: Greece | Norway)" */
function optionsLine(options: SnapshotElement['content'], isWhole: boolean): string {
  const all = options.filter(part => typeof part !== 'string')
  const namesOf = (some: readonly SnapshotElement[]) => some.map(({ name, text }) => name || text)
  const chosen = namesOf(all.filter(({ flags }) => flags.includes('selected'))).join(', ')
  const names = namesOf(all)
  const shown = isWhole || names.length <= MAX_OPTIONS ? names : names.slice(0, FIRST_OPTIONS)
  const left = names.length - shown.length
  const more = left > 0 ? ` | and ${left} more: pass its ref to see them` : ''
  return `${chosen} (of: ${shown.join(' | ')}${more})`.trim()
}

function keyOf(element: SnapshotElement): string {
  const { role, ref, flags } = element
  const name = isNamedByContent(element) ? '' : withoutIcons(element.name)
  const marks = [...flags.filter(isShownFlag), ref && `ref=${ref}`].filter(Boolean)
  // Buttons and links are there to be clicked; others tell it only by the pointer.
  const isDrawn = role === 'generic' || role === 'img'
  if (isDrawn && flags.includes('cursor=pointer')) marks.push('cursor=pointer')
  return [role, name && JSON.stringify(name), ...marks.map(mark => `[${mark}]`)].filter(Boolean).join(' ')
}

/** These are called what stands in them. */
function isNamedByContent({ role, content }: SnapshotElement): boolean {
  return /^(?:row|cell|gridcell|columnheader|rowheader|listitem|treeitem)$/.test(role) && content.length > 0
}

const MAX_ADDRESS = 300

function addressOf({ url, placeholder }: SnapshotElement): string {
  const shown = url ? ` [url=${clipped(url, MAX_ADDRESS)}]` : ''
  return placeholder ? `${shown} [placeholder=${JSON.stringify(placeholder)}]` : shown
}

/** Models have no use for the others, and pay for them. */
function isShownFlag(flag: string): boolean {
  return !/^(?:box=|cursor=|form=|digits$|acts$|posts$|jumps$|explains$|opens$|submitted$|pressed-alone$|tab$|editable$|framed$|code$|was-checked$|preset$|rows-)/.test(
    flag,
  )
}

/** Lines of a text stay lines. */
function written(text: string, level: number): string {
  if (!text.includes('\n')) return text
  const indent = '  '.repeat(level + 2)
  return `|\n${text.replace(/^(?=.)/gm, indent)}`
}

const MIN_ROWS = 5
const ROW_ROLES: ReadonlySet<string> = new Set([
  'row',
  'listitem',
  'article',
  'generic',
  'group',
  'region',
  'table',
  'list',
])

function isRow(element: SnapshotElement): boolean {
  if (!ROW_ROLES.has(element.role) || element.ref === '') return false
  let count = 0
  for (const each of element.parent?.content ?? []) {
    if (typeof each !== 'string' && each.role === element.role && ++count === MIN_ROWS) return true
  }
  return false
}

/** A row of a plain table needs no line for each of its cells. */
function isTextRow(element: SnapshotElement): boolean {
  const isText = (part: SnapshotElement) => isCell(part) && !isAction(part) && part.content.every(isString)
  return element.role === 'row' && element.content.length > 0 && elementsIn(element).every(isText)
}

function isString(part: string | SnapshotElement): part is string {
  return typeof part === 'string'
}

const MAX_TEXT = { rows: 300, repeated: 120 }
const MAX_ROW = 1_000

/** A row in one line, without addresses, and at last without the buttons that most rows have. */
function rowLine(row: SnapshotElement, max: number, isRepeated: ReturnType<typeof repetitions>): string {
  const parts: string[] = []
  const visit = (part: string | SnapshotElement) => {
    if (typeof part === 'string') {
      // Many pages part what stands in a row by "|".
      if (/[\p{L}\p{N}]/u.test(part)) parts.push(clipped(withoutIcons(part), max))
      return
    }
    if (isCell(part) && part.content.length === 0) {
      visit(part.name)
      return
    }
    const isNamed = part.name !== '' && !isNamedByContent(part)
    const isControl = isAction(part) || isField(part) || isNamed
    if (isControl && part !== row) {
      if (!isRepeated(part, row)) {
        const text =
          part.name || part.content.length === 0 ? '' : ` ${JSON.stringify(clipped(part.text, 120))}`
        parts.push(keyOf(part).replace(/(?= \[|$)/, text))
      }
      if (isAction(part)) return
    }
    for (const each of contentOf(part)) visit(each)
  }
  visit(row)
  const said = parts.filter((part, index) => part && !isCalledSo(parts[index - 1] ?? '', part))
  return `${keyOf({ ...row, name: clipped(row.name, 0) })}: ${said.join(' | ')}`
}

/** Whether a control says the text beside it by its name. A number there may well be another one. */
function isCalledSo(control: string, text: string): boolean {
  const [, name = ''] = /^\w+ "(.*)"/.exec(control) ?? []
  return /\p{L}{3}/u.test(text) && name.includes(text)
}

/** Tells what most rows of a list have, such as "Edit" and "Trash". */
function repetitions(): (part: SnapshotElement, row: SnapshotElement) => boolean {
  const known = new Map<SnapshotElement | null, ReadonlySet<string>>()
  const keyIn = ({ role, name }: SnapshotElement) => `${role} ${name}`
  const repeatedBeside = ({ role, parent }: SnapshotElement) => {
    const rows = partsIn(parent).filter(each => each.role === role)
    const counts = countEach(rows.map(row => elementsIn(row).map(keyIn)))
    return new Set([...counts].filter(([, count]) => count * 2 > rows.length).map(([key]) => key))
  }
  return (part, row) => {
    const repeated = known.get(row.parent) ?? repeatedBeside(row)
    known.set(row.parent, repeated)
    return repeated.has(keyIn(part))
  }
}

function clipped(text: string, max: number): string {
  const line = text.replace(/\s+/g, ' ').trim()
  return line.length <= max ? line : max === 0 ? '' : `${line.slice(0, max)}…`
}
