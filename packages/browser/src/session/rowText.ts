import { deedsOf } from '../consequence/commands.ts'
import { isTicked } from '../consequence/fields.ts'
import { isHarmlessName, opensForm } from '../consequence/isHarmlessName.ts'
import { normalizeLabel } from '../consequence/phrases.ts'
import { DECIDES, GRAVE } from '../consequence/words/index.ts'
import { isCell } from './cells.ts'
import { countEach } from './countEach.ts'
import { oncePerElement } from './oncePerElement.ts'
import {
  isAction,
  isControl,
  isField,
  isHelp,
  isHintShown,
  isUnseen,
  type SnapshotElement,
  shownText,
  withoutIcons,
} from './SnapshotElement.ts'
import { elementsAround, elementsIn, partsIn } from './surroundings.ts'

/** Parts what stands side by side. */
export const BETWEEN = ' · '

/**
 * What tells a row from the others, without the button that is pressed there and those that they all have. Of a row with the
 * same cells for each month, only that month counts which `inside` stands in.
 */
export function rowText(row: SnapshotElement, pressed?: SnapshotElement, inside = pressed): string {
  const isInMenu = pressed !== undefined && OPENS_MORE.test(shownBy(pressed))
  // Beside "Rename…", "Move to…" opens something else, and names nothing.
  const isEntry = (link: SnapshotElement) => isInMenu && OPENS_MORE.test(shownBy(link))
  const isCommand = (link: SnapshotElement) => {
    if (isEntry(link)) return true
    const { some, every } = inOtherRows(row, keyOf(link))
    const [name, own] = [shownBy(link), withoutSaid(shownBy(link), texts)]
    // Several rows may name the same person, and only some have a command that the others have no use for.
    // "46" is a customer, and the number of a page only below a list.
    const isWord = /\p{L}/u.test(name)
    if (some) return every || (isWord && (link.flags.includes('acts') || isKnown(name)))
    if (hasCommands && commands(link)) return true
    // "Edit privileges"
    const [first = ''] = normalizeLabel(own).split(' ', 1)
    const isTool = isDrawn(link) && (isKnown(first) || opensForm(first))
    return isTool || ((own !== name || isDrawn(link)) && isKnown(own))
  }
  const links = elementsIn(row).filter(each => each.role === 'link' && each !== pressed)
  // One may be the name of something, but not "Edit", "Export" and "Drop" side by side.
  const hasCommands = row.role === 'row' && links.filter(commands).length > 1
  // Several mails may have the same subject.
  const isTitle = (link: SnapshotElement) =>
    !link.flags.includes('acts') &&
    !isEntry(link) &&
    !isHarmlessName(shownBy(link)) &&
    !isPictureInAll(link, row)
  const title = links.length === 1 ? links.find(isTitle) : undefined
  // Many a row is a button as a whole.
  const around = new Set(pressed && elementsAround(pressed))
  // What could be ticked there is told by itself: "Manager", "Reporter".
  const boxes = elementsIn(row)
    .filter(isTicked)
    .map(({ name }) => name)
  const isChoice = (text: string) => boxes.length > 1 && boxes.includes(text)
  const fields = new Set(elementsIn(row).flatMap(each => (isField(each) ? each.name : [])))
  // Many a card has a name that can be pressed without being a link, and many a field a label.
  const isName = (part: SnapshotElement) =>
    !fields.has(shownText(part)) && !isKnown(shownBy(part)) && !isCommand(part)
  const texts: string[] = []
  const unseen: string[] = []
  const add = (given: string) => {
    const text = withoutIcons(given)
      .replace(/\s+/g, ' ')
      .replace(/ [·•|]$/, '')
    const last = texts.at(-1) ?? ''
    const isUnit = UNIT.test(text) && /^[-+]?\d[\d.,]*$/.test(last)
    // "Size:" says nothing without what stands behind it.
    if (isUnit || (/\p{L}[:：]$/u.test(last) && /[\p{L}\p{N}]/u.test(text)))
      texts[texts.length - 1] = `${last} ${text}`
    else if (/[\p{L}\p{N}]/u.test(text) && !isChoice(text) && !texts.some(each => isSaidBy(each, text)))
      texts.push(text)
  }
  const own = inside && elementsAround(inside).find(({ parent }) => parent === row)
  const visit = (part: string | SnapshotElement) => {
    if (part === pressed || (own && isLikeBeside(part, own)) || isRowCommand(part) || isColumn(part)) return
    if (typeof part === 'string') add(part)
    else if (isHintShown(part) || isHelp(part)) return
    else if (isUnseen(part)) unseen.push(...textsIn(part))
    else if (!isAction(part) || around.has(part)) {
      if (part.content.length > 0) part.content.forEach(visit)
      else if (!SILENT.has(part.role) && !(isHint(part) && isInAll(part.name, row))) add(part.name)
    } else if (part.role === 'link' && (part === title || !isCommand(part))) add(ownTextOf(part, row))
    else if (part.role === 'generic' && isName(part)) part.content.forEach(visit)
  }
  row.content.forEach(visit)
  // What stood behind it can be pressed, and isn't told.
  if (texts.length > 1 && /\p{L}[:：]$/u.test(texts.at(-1) ?? '')) texts.pop()
  // The name in a column without room tells more than a part of it, a code, "heating", and than what others are called, too.
  const [first = ''] = texts
  const isVague = first !== '' && unseen.length > 0 && (CODE.test(first) || countBeside(row, first) > 1)
  const tells = (text: string) => (isVague && countBeside(row, text) === 1) || isSaidBy(text, first)
  texts.splice(1, 0, ...unseen.filter(text => text !== first && tells(text)))
  // A list of terms has the name in an element before.
  return texts.join(BETWEEN) || textBefore(row) || nameOfOpener(row, pressed)
}

/** "With selected…" */
export const OPENS_MORE = /(?:…|\.{3})$/

/** Many a list opens each of its things by its name, the only button that no other row has. */
function nameOfOpener(row: SnapshotElement, pressed?: SnapshotElement): string {
  if (!pressed || !inOtherRows(row, keyOf(pressed)).some) return ''
  const isOwn = (part: SnapshotElement) => {
    const isOther = part.role === 'button' && part !== pressed && !isKnown(shownBy(part))
    return isOther && !inOtherRows(row, keyOf(part)).some
  }
  const [only, ...more] = elementsIn(row).filter(isOwn)
  return only && more.length === 0 ? shownBy(only) : ''
}

/** Many a table that a page draws itself has a cell in each row that adds something to it: "Create rule". */
function isRowCommand(part: string | SnapshotElement): boolean {
  if (typeof part === 'string' || !isCell(part) || !part.parent) return false
  const text = part.name || part.text
  return opensForm(normalizeLabel(text)) && countBeside(part.parent, text) > 1
}

/** Whether it is one of two columns side by side, of which one holds sums and the other what they are. In one line, nobody knows which is which. */
function isColumn(part: string | SnapshotElement): boolean {
  if (typeof part === 'string' || part.content.length < MIN_SUMS) return false
  const own = textsIn(part)
  const others = besides(part).map(textsIn)
  return others.some(
    other =>
      other.length === own.length &&
      [own, other].some(texts => texts.every(text => SUM.test(text))) &&
      [own, other].some(texts => !texts.some(text => SUM.test(text))),
  )
}

const MIN_SUMS = 3

/** Whether a part of a row has the same cells as another beside it, such as those of the next month. */
function isLikeBeside(part: string | SnapshotElement, own: SnapshotElement): boolean {
  if (typeof part === 'string' || part === own || !part.box || !own.box || !isBeside(part, own)) return false
  const holdsSeveral = (each: SnapshotElement) =>
    elementsIn(each).filter(inside => isControl(inside) || isCell(inside)).length > 1
  return part.box.width === own.box.width && !saysWords(part) && [part, own].every(holdsSeveral)
}

/** "oven", as programs call things among themselves. */
const CODE = /^[\p{Ll}\d][\w.-]*$/u

/** They stand behind a number, often in an element of their own. */
const UNIT = /^(?:[%‰]|°[CF]?|\p{Sc})$/u

/** In how many rows of its list a text stands. */
function countBeside({ parent }: SnapshotElement, text: string): number {
  return (parent && countsIn(parent).get(text)) ?? 0
}

const countsIn = oncePerElement(list => countEach(partsIn(list).map(textsIn)))

function isKnown(label: string): boolean {
  const name = normalizeLabel(label)
  return isHarmlessName(name) || GRAVE(name) || DECIDES(name)
}

/** Whether a link is called by a single word for what it does, beside a sign for that. */
function commands(link: SnapshotElement): boolean {
  const name = normalizeLabel(shownBy(link))
  const hasSign = elementsIn(link).some(({ role }) => role === 'img')
  return (
    hasSign && !name.includes(' ') && (isKnown(name) || deedsOf(name).some(({ cls }) => cls !== undefined))
  )
}

/** "Edit", of "Edit Ben Okafor" in the row of Ben Okafor. */
function withoutSaid(name: string, texts: readonly string[]): string {
  return name
    .split(' ')
    .filter(word => !texts.some(text => isSaidBy(text, word)))
    .join(' ')
}

/** What a row or a box is known by, unless it is only the link of a menu there: "Actions". */
export function textOfThing(row: SnapshotElement, pressed?: SnapshotElement): string {
  const text = rowText(row, pressed)
  return row.role !== 'row' && !text.includes(BETWEEN) && isHarmlessName(text) ? '' : text
}

/** Beside each command of a list, a picture may lead to what explains it. */
function isPictureInAll(link: SnapshotElement, row: SnapshotElement): boolean {
  return isDrawn(link) && inOtherRows(row, keyOf(link)).every
}

/** Whether a link is nothing but a picture and what that is called, as those are that do something with the only row of a table. */
function isDrawn(link: SnapshotElement): boolean {
  const pictures = elementsIn(link).flatMap(({ role, name }) => (role === 'img' ? name : []))
  return pictures.length > 0 && textsIn(link).every(text => pictures.includes(text.trim()))
}

/** What a link says of its row, without what the links of all rows say: "Permalink: 12 May". */
function ownTextOf(link: SnapshotElement, row: SnapshotElement): string {
  const pieces = textsIn(link)
  const own = pieces.filter(text => !isInAll(text, row))
  return pieces.length > 1 && own.length < pieces.length ? own.join(' ') : shownBy(link)
}

/** Whether a text stands in a link or a hint of each row. */
function isInAll(text: string, { parent }: SnapshotElement): boolean {
  if (!parent) return false
  const { texts, ofRow } = actionsIn(parent)
  return ofRow.size > 1 && texts.get(text) === ofRow.size
}

/** "Click to select" shows only under the mouse. */
function isHint({ role, content }: SnapshotElement): boolean {
  return role === 'generic' && content.length === 0
}

function textsIn({ content }: SnapshotElement): readonly string[] {
  return content
    .flatMap(part => (typeof part === 'string' ? part : [part.name, ...textsIn(part)]))
    .filter(Boolean)
}

interface RowActions {
  readonly ofRow: ReadonlyMap<SnapshotElement, ReadonlySet<string>>
  /** In how many rows each of them is. */
  readonly counts: ReadonlyMap<string, number>
  /** In the links and hints of how many rows each of their texts stands. */
  readonly texts: ReadonlyMap<string, number>
}

function inOtherRows(row: SnapshotElement, key: string): { readonly some: boolean; readonly every: boolean } {
  if (!row.parent) return { some: false, every: false }
  const { ofRow, counts } = actionsIn(row.parent)
  const own = ofRow.get(row)
  const count = (counts.get(key) ?? 0) - (own?.has(key) ? 1 : 0)
  return { some: count > 0, every: count === ofRow.size - (own ? 1 : 0) }
}

const actionsIn = oncePerElement((list): RowActions => {
  const rows = partsIn(list)
  const keys = rows.map(row => [row, new Set(elementsIn(row).filter(isAction).map(keyOf))] as const)
  const ofRow = new Map(keys.filter(([, { size }]) => size > 0))
  const textsOf = (part: SnapshotElement) =>
    part.role === 'link' ? textsIn(part) : isHint(part) ? [part.name] : []
  const texts = [...ofRow.keys()].map(row => elementsIn(row).flatMap(textsOf))
  return { ofRow, counts: countEach([...ofRow.values()]), texts: countEach(texts) }
})

/** Whether a text says again what another says. A number may count something else there. */
export function isSaidBy(other: string, text: string): boolean {
  const start = other.indexOf(text)
  const isOpen = (sign = '') => /[\p{L}\p{N}]/u.test(sign)
  const isWhole = start >= 0 && !isOpen(other[start - 1]) && !isOpen(other[start + text.length])
  return isWhole && /\p{L}/u.test(text)
}

/** Their names tell what they are for, and not which row it is. */
const SILENT: ReadonlySet<string> = new Set(['checkbox', 'radio', 'textbox', 'combobox', 'img'])

function textBefore(row: SnapshotElement): string {
  const beside = row.parent?.content ?? []
  const before = beside[beside.indexOf(row) - 1]
  if (before === undefined) return ''
  // The next entry of a menu may be nothing but a link.
  if (typeof before !== 'string' && (before.role === row.role || isAction(before))) return ''
  return withoutIcons(typeof before === 'string' ? before : before.name || before.text)
}

export function besides(element: SnapshotElement): readonly SnapshotElement[] {
  const beside = element.parent?.content ?? []
  return beside.filter(part => typeof part !== 'string').filter(part => part !== element)
}

/** By its name "Delete Ann" may be a button that shows "Delete" like all others. */
export function shownBy({ name, text }: SnapshotElement): string {
  return withoutIcons(text) || withoutIcons(name)
}

/** Some show no cents. */
export const SUM = /^[^\p{L}]*\d[^\p{L}]*$/u

export function keyOf(element: SnapshotElement): string {
  const { role, name } = element
  // What stands in a field is another in each row.
  return `${role} ${isField(element) ? withoutIcons(name) : shownBy(element)}`
}

export function saysWords(element: SnapshotElement): boolean {
  return [element, ...elementsIn(element)].some(({ name, content }) =>
    [name, ...content].some(said => typeof said === 'string' && /\p{L}/u.test(said)),
  )
}

/** In one row, the same cells may stand side by side for each month. */
export function isBeside({ box: one }: SnapshotElement, { box: other }: SnapshotElement): boolean {
  return one !== null && other !== null && one.y === other.y
}
