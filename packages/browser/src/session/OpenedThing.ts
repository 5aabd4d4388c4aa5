import { isEditable, labelOf } from '../consequence/fields.ts'
import { isHarmlessName } from '../consequence/isHarmlessName.ts'
import { savesEntries } from '../consequence/isSaving.ts'
import { addressOf, isId } from '../consequence/linkAddress.ts'
import type { PageReading } from './PageReading.ts'
import type { PageTurn } from './PageTurn.ts'
import { isRow, rowAround } from './rows.ts'
import { isAction, isOn, isOnOrOff, isTab, type SnapshotElement, shownText } from './SnapshotElement.ts'
import { elementsIn, isDialog, isInMenu, pageAround, partsIn } from './surroundings.ts'

/** What a page was opened for, such as the contact whose notes it shows. */
export interface OpenedThing {
  /** The link or the row that led there, as it stood on the page before. */
  readonly opener: SnapshotElement
  /** What the address tells it by, if anything: "12". */
  readonly parts: readonly string[]
  /** A button led there for all the rows that were ticked beside it. */
  readonly isForTicked?: true
}

/** What a page is about after a press, whatever tabs of it were opened since. */
export function openedBy(
  { now, last, isSameForm, isGivenBack, ...turn }: PageTurn,
  known: OpenedThing | undefined,
): OpenedThing | undefined {
  if (isSameForm || isGivenBack) return known
  const { element, reading: before = turn.before, isConsequential, isRefused } = last ?? {}
  const there = partsOf(now.address)
  const added = there.filter(part => !partsOf(before.address).includes(part))
  const ids = added.filter(isId)
  // A page that is opened anew may have links to itself.
  const isSame = now.address === before.address
  const opener = element ?? (isSame ? undefined : linkTo(now.address, ids, before))
  const row = opener && (isRow(opener) ? opener : rowAround(opener))
  // With its tick, a box may get another name, and so another reference.
  const isForTicked =
    !row &&
    now.document !== before.document &&
    opener?.role === 'button' &&
    hasTickedRow(before) &&
    !listsRowsToTick(now) &&
    (!isConsequential || hasSaveButton(now))
  const isPlain = !isConsequential && (ids.length > 0 || row !== undefined)
  const isOne = opener && !isOnOrOff(opener) && (isPlain || isForTicked)
  const thing: OpenedThing | undefined = isOne
    ? {
        opener,
        parts: ids.length > 0 ? ids : added,
        ...(isForTicked && { isForTicked }),
      }
    : undefined
  // "/payments" is about none yet, "/payments/7" about one, and "/clubs/5/members/7" about one in a list of that club.
  // Many a page shows one from its table, and keeps the address of that: "/customers?from=25".
  const isShown =
    opener && thing && !now.elements.has(opener.ref) && !isCovered(before, now) && !isListThere(row, now)
  const isOfRow = thing && row?.role === 'row'
  const isOther = ids.length > 0 ? !known?.parts.some(isId) || isOfRow : isSame && isShown && isOfRow
  if (
    known &&
    !isOther &&
    !isForTicked &&
    known.parts.length > 0 &&
    known.parts.every(part => there.includes(part))
  )
    return known
  if (now.document !== before.document || ids.length > 0) return thing
  if (isShown) return thing
  // For a "Save" that was refused, its page may have put away a sign of changes.
  const isStill = element && (isEditable(element) || (isRefused && now.elements.has(element.ref)))
  if (!known || isStill || isUnchanged(before, now)) return known
  // Only the tabs that came with the thing are known to lead to more of it, and "Next" may show another.
  return element && isTab(element) && !stoodBeside(known, element) ? known : undefined
}

/** Whether the list of a row is still there, perhaps drawn anew and without that row, so that nothing was opened. */
function isListThere(row: SnapshotElement | undefined, { elements }: PageReading): boolean {
  const beside = row?.parent?.content.filter(each => typeof each !== 'string' && each.role === row.role) ?? []
  const texts = new Set(
    [...elements.values()].filter(({ role }) => role === row?.role).map(each => shownText(each)),
  )
  return beside.some(
    each => typeof each !== 'string' && (elements.has(each.ref) || texts.has(shownText(each))),
  )
}

function hasTickedRow({ elements }: PageReading): boolean {
  return [...elements.values()].some(each => isOnOrOff(each) && isOn(each) && rowAround(each) !== undefined)
}

/** Whether a page has a list, of which each row begins with a box. In a form, that is called by what stands before it. */
function listsRowsToTick({ root }: PageReading): boolean {
  const beginsWithBox = (row: SnapshotElement) => {
    const [first] = partsIn(row)
    return first !== undefined && [first, ...elementsIn(first)].some(isOnOrOff)
  }
  return elementsIn(root).filter(each => isRow(each) && beginsWithBox(each)).length > 1
}

function hasSaveButton({ elements }: PageReading): boolean {
  return [...elements.values()].some(each => isAction(each) && savesEntries(labelOf(each)))
}

/** Whether all is there that was there, but for what lay over the page. */
function isUnchanged(before: PageReading, now: PageReading): boolean {
  const isSame = (each: SnapshotElement) => {
    const { name, text } = now.elements.get(each.ref) ?? { name: '', text: '' }
    return isDialog(each) || isInMenu(each) || (name === each.name && text === each.text)
  }
  return isCovered(before, now) || [...before.elements.values()].every(isSame)
}

/** A dialog or a menu may hide all that it lies over. */
function isCovered(before: PageReading, now: PageReading): boolean {
  const isNewMenu = ({ role, ref }: SnapshotElement) => role === 'menu' && !before.elements.has(ref)
  return elementsIn(now.root).some(each => isDialog(each) || isNewMenu(each))
}

function stoodBeside({ opener }: OpenedThing, { ref }: SnapshotElement): boolean {
  return elementsIn(pageAround(opener)).some(each => each.ref === ref)
}

/** The link to an address, or to another tab of the same thing. */
function linkTo(
  address: string,
  ids: readonly string[],
  { elements, address: base }: PageReading,
): SnapshotElement | undefined {
  const there = addressOf(address)
  const asked = new Map(there.parameters)
  const leadsThere = ({ url }: SnapshotElement) => {
    if (url === null || !URL.canParse(url, base)) return false
    const { href, origin, pathname } = new URL(url, base)
    const { path, parameters } = addressOf(href)
    // "?edit=orders&id=2" is no other page of "?edit=products&id=2", as "?view=edit&id=2" is of "?view=detail&id=2".
    const isOfOther = parameters.some(
      ([name, value = '']) => !isHarmlessName(value) && ![undefined, value].includes(asked.get(name)),
    )
    const names = (id: string) =>
      (path.includes(id) && there.path.includes(id)) ||
      parameters.some(([name, value]) => value === id && asked.get(name) === id)
    const isSame = ids.length > 0 && !isOfOther && ids.every(names)
    return href === address || (isSame && address.startsWith(origin + pathname))
  }
  return [...elements.values()].find(leadsThere)
}

function partsOf(address: string): readonly string[] {
  return address.split(/[/?&#=;]+/).filter(Boolean)
}
