import { labelOf } from '../consequence/fields.ts'
import { isId } from '../consequence/linkAddress.ts'
import type { SnapshotElement } from './ariaSnapshot.ts'
import type { PageReading } from './PageReading.ts'
import type { Press } from './PressChain.ts'
import { isRow, rowAround } from './rows.ts'
import { elementsAround, elementsIn, isDialog } from './surroundings.ts'

/** What a page was opened for, such as the contact whose notes it shows. */
export interface OpenedThing {
  /** The link or the row that led there, as it stood on the page before. */
  readonly opener: SnapshotElement
  /** The address of that page. */
  readonly from: string
  /** What the address tells it by, if anything: "12". */
  readonly parts: readonly string[]
}

/** What a page is about after a press, whatever tabs of it were opened since. */
export function openedBy(
  { element, reading: before, isConsequential }: Pick<Press, 'element' | 'reading' | 'isConsequential'>,
  known: OpenedThing | undefined,
  now: PageReading,
): OpenedThing | undefined {
  const there = partsOf(now.address)
  const added = there.filter(part => !partsOf(before.address).includes(part))
  const ids = added.filter(isId)
  const isToldIn = ({ parts }: OpenedThing) => parts.length > 0 && parts.every(part => there.includes(part))
  // "/payments" is about none yet, and "/payments/7" about one.
  if (known && isToldIn(known) && (ids.length === 0 || known.parts.some(isId))) return known
  const opener = element ?? linkTo(now.address, ids, before)
  const isOne = opener && !isConsequential && (ids.length > 0 || isRow(opener) || rowAround(opener))
  const thing = isOne ? { opener, from: before.address, parts: ids.length > 0 ? ids : added } : undefined
  if (now.document !== before.document || ids.length > 0) return thing
  // What lies over a page hides the rest.
  if (!opener || [...elementsIn(now.root)].some(isDialog)) return known
  const isGone = (ref: string) => !now.elements.has(ref)
  if (isGone(opener.ref)) return thing ?? (known && !isListed(known, now) ? known : undefined)
  // Its tabs came with the thing. What had been there before leads away from it.
  const leadsAway = known && stoodBeside(known, opener) && [...before.elements.keys()].some(isGone)
  return leadsAway ? undefined : known
}

/** Whether the page shows the list again that it was opened from. */
function isListed({ opener }: OpenedThing, { elements }: PageReading): boolean {
  const isSame = (each: SnapshotElement) => each.role === opener.role && labelOf(each) === labelOf(opener)
  return [...elements.values()].some(each => isSame(each) && rowAround(each) !== undefined)
}

function stoodBeside({ opener }: OpenedThing, { ref }: SnapshotElement): boolean {
  const page = [...elementsAround(opener)].at(-1)
  return page !== undefined && [...elementsIn(page)].some(each => each.ref === ref)
}

/** The link to an address, or to another tab of the same thing. */
function linkTo(
  address: string,
  ids: readonly string[],
  { elements, address: base }: PageReading,
): SnapshotElement | undefined {
  const leadsThere = ({ url }: SnapshotElement) => {
    if (url === null || !URL.canParse(url, base)) return false
    const { href, origin, pathname } = new URL(url, base)
    const isSame = ids.length > 0 && ids.every(id => partsOf(href).includes(id))
    return href === address || (isSame && address.startsWith(origin + pathname))
  }
  return [...elements.values()].find(leadsThere)
}

function partsOf(address: string): readonly string[] {
  return address.split(/[/?&#=;]+/).filter(Boolean)
}
