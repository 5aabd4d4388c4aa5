import { withoutDrawnSigns } from '../consequence/drawnWords.ts'
import { isSearchField, isTicked, labelOf } from '../consequence/fields.ts'
import { isHarmlessName } from '../consequence/isHarmlessName.ts'
import { isSentence } from '../session/isQuestion.ts'
import { BETWEEN, isSaidBy } from '../session/rowText.ts'
import {
  isAction,
  isField,
  isHelp,
  isHintShown,
  isUnseen,
  type SnapshotElement,
  withoutIcons,
} from '../session/SnapshotElement.ts'
import { elementsIn, isDialog, partsIn } from '../session/surroundings.ts'
import { isCommand, isPicture, isToolbar, isToolGroup } from './controls.ts'
import { contentOf, isChecked, isHidden } from './fieldContent.ts'
import { cellsBehind, labelOfField } from './fieldLabel.ts'
import { isCutName, nameWithoutIcons, saysOnlyRole } from './nameWithoutIcons.ts'

/** They stand within a line, if they hold no more than one. */
const INLINE: ReadonlySet<string> = new Set([
  'generic',
  'strong',
  'emphasis',
  'link',
  'button',
  'code',
  'time',
  'mark',
  'img',
  'subscript',
  'superscript',
  'insertion',
  'deletion',
])

/** Fonts and templates draw them: "expand_more", "{{ icon }}". */
const ICON = /^[a-z_]*$|\{\{/

/** Their names tell only what stands in them. */
const HEADS: ReadonlySet<string> = new Set(['region', 'group', 'list', 'table', 'grid', 'form', 'iframe'])

/** All that a row says is one line. */
const ROWS: ReadonlySet<string> = new Set(['row', 'listitem'])

/** What of an element isn't told. */
export interface LeftOut {
  isOut(element: SnapshotElement): boolean
  /** Whether a text is told otherwise, as the name of a field is with what was entered there. */
  isTold(text: string): boolean
}

/**
 * What an element shows, line by line and in its own words. Fields that are sent are told by themselves, and buttons of
 * which everybody knows what they do say nothing; any other may be a person, a right or a date.
 */
export function linesIn(element: SnapshotElement, leftOut: LeftOut): readonly string[] {
  const { role, content } = element
  if (
    leftOut.isOut(element) ||
    isHidden(element) ||
    isToolGroup(element) ||
    isUnchosen(element) ||
    isToolbar(element) ||
    isToPressIn(element) ||
    isUnseen(element) ||
    isHintShown(element) ||
    isHelp(element) ||
    content.some(isBoxOfRow)
  )
    return []
  if (isField(element)) return fixedField(element)
  if (role === 'img') return ICON.test(element.name) ? [] : textLines(element.name)
  const lines: string[] = []
  let run: string[] = []
  let isOneText = false
  const endRun = () => {
    lines.push(...joined(run, isOneText))
    run = []
    isOneText = false
  }
  for (const [index, part] of content.entries()) {
    const isText = typeof part === 'string'
    const own = isText
      ? textLines(part)
      : isWithinText(content, index)
        ? [labelOf(part)]
        : linesIn(part, leftOut)
    const said = own.filter(line => !leftOut.isTold(line))
    const isJoined = said.length > 1 || said[0]?.includes(BETWEEN)
    const isInLine = !isJoined && (isText || INLINE.has(part.role))
    // Two texts that follow each other stand in lines of their own.
    if (!isInLine || (isText && typeof content[index - 1] === 'string')) endRun()
    if (!isInLine) lines.push(...said)
    else {
      isOneText ||= isText && run.length > 0 && /\p{L}/u.test(part)
      run.push(...said)
    }
  }
  endRun()
  const called =
    role === 'heading' ? nameWithoutIcons(element) : withoutDrawnSigns(withoutIcons(element.name))
  const name = called.replace(/\s+/g, ' ')
  // A longer one only tells how to use the field in it.
  const isForField = () => isSentence(name) && elementsIn(element).some(isField)
  const isHeadOnly = lines.length === 0 && (HEADS.has(role) || (role === 'generic' && isForField()))
  // It shows what it is called.
  const isHeaded = isDialog(element) && elementsIn(element).some(each => each.role === 'heading')
  const isSaid =
    !name ||
    isHeadOnly ||
    isCutName(element) ||
    saysOnlyRole(element) ||
    isHeaded ||
    saysAll(lines, name) ||
    leftOut.isTold(name)
  // "Private None", of which the button shows "None".
  const rest = lines.filter(line => !name.includes(line))
  // Its hint tells what a number is.
  const isHint = role === 'generic' && rest.length === 1 && !/[:：]$/.test(name)
  const all = isSaid ? lines : isHint ? [`${name}: ${rest[0]}`] : [name, ...rest]
  const isPlain = all.every(line => isHarmlessName(line) || !/[\p{L}\p{N}]/u.test(line))
  if (isPlain && isPicture(element)) return []
  if (isCommand(element) || (isAction(element) && saysHeading(element, all))) return []
  return ROWS.has(role) ? joined(all, false, MAX_ROW) : all
}

/** Without the button in its middle, "You can also force close the account" would say something else. */
function isWithinText(content: SnapshotElement['content'], index: number): boolean {
  const [before, part, behind] = [content[index - 1], content[index], content[index + 1]]
  const isButton = typeof part === 'object' && part.role === 'button'
  return isButton && typeof before === 'string' && typeof behind === 'string' && /^\p{Ll}/u.test(behind)
}

/** "Toggle panel: Categories", beside the heading "Categories", which is told by itself. */
function saysHeading({ parent }: SnapshotElement, lines: readonly string[]): boolean {
  const headings = [parent, parent?.parent].flatMap(partsIn).filter(({ role }) => role === 'heading')
  return headings.some(({ name, text }) => lines.every(line => isSaidBy(line, name || text)))
}

/** Of buttons side by side that stay pressed, those that are tell by themselves what is chosen. */
function isToPressIn({ content }: SnapshotElement): boolean {
  const buttons = content.flatMap(part => {
    const [only, ...more] = typeof part === 'string' ? [] : part.role === 'button' ? [part] : part.content
    return typeof only === 'object' && only.role === 'button' && more.length === 0 ? only : []
  })
  const isPressed = ({ flags }: SnapshotElement) => flags.includes('pressed')
  return buttons.length > 1 && buttons.length === content.length && buttons.some(isPressed)
}

/** Many a name is put together from what stands in the element. */
function saysAll(lines: readonly string[], name: string): boolean {
  const said = lines.join(' ')
  return name.split(' ').every(word => said.includes(word))
}

function textLines(text: string): readonly string[] {
  return (
    withoutDrawnSigns(withoutIcons(text))
      .split('\n')
      .map(line => line.trim())
      // What only parts others says nothing.
      .filter(line => /[\p{L}\p{N}\p{Sc}]/u.test(line))
  )
}

/** A row that is selected by its box has no more in it. */
const MAX_IN_ROW = 30

/** Nobody asked for what could be ticked, and isn't: a row, or what stands beside a box. */
function isUnchosen(element: SnapshotElement): boolean {
  const { role, flags, content } = element
  const isBeside = content.length <= 2 || flags.includes('cursor=pointer')
  if (!ROWS.has(role) && !(role === 'generic' && isBeside)) return false
  const most = ROWS.has(role) ? MAX_IN_ROW : 2
  const inside = elementsIn(element)
  const fields = inside.filter(isField)
  return (
    inside.length <= most && fields.length > 0 && fields.every(each => isTicked(each) && !isChecked(each))
  )
}

/** Where a box stands before the cells of a row, all of them are its name, and told if it is ticked. */
function isBoxOfRow(part: string | SnapshotElement): boolean {
  if (typeof part === 'string') return false
  return (isTicked(part) || part.flags.includes('tick-box')) && cellsBehind(part) !== ''
}

/** One that can't be changed isn't entered, but tells something. */
function fixedField(field: SnapshotElement): readonly string[] {
  const content = field.flags.includes('disabled') && !isSearchField(field) ? contentOf(field) : ''
  return content ? [[labelOfField(field), content].filter(Boolean).join(': ')] : []
}

/** It is one line, up to here. */
const MAX_JOINED = 160
const MAX_ROW = 400

function joined(pieces: readonly string[], isOneText: boolean, max = MAX_JOINED): readonly string[] {
  if (isOneText) return [pieces.join(' ')]
  if (pieces.join(' ').length > max) return pieces
  const isSaid = (piece: string, index: number) =>
    pieces.some((other, at) => at !== index && isSaidBy(other, piece) && (other !== piece || at < index))
  const told = pieces.filter((piece, index) => !isSaid(piece, index))
  return told.length > 0 ? [told.join(BETWEEN).replaceAll(`:${BETWEEN}`, ': ')] : []
}
