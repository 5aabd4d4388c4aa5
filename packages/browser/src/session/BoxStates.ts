import { isEditable, labelOf } from '../consequence/fields.ts'
import { tableRowOf } from './cells.ts'
import type { KnownEntry } from './Entries.ts'
import type { Press } from './Opening.ts'
import type { PageReading } from './PageReading.ts'
import type { PageTurn } from './PageTurn.ts'
import { isChanged, isOn, isOnOrOff, type SnapshotElement, thereNow } from './SnapshotElement.ts'
import { elementsAround, elementsIn, hasDialog, isDialog } from './surroundings.ts'

/** What can be on or off on a page, with how it stood before anybody changed it. */
export class BoxStates {
  /** By reference, as each was read last. */
  #all: ReadonlyMap<string, SnapshotElement> = new Map()
  #unticked: ReadonlySet<string> = new Set()

  get all(): ReadonlyMap<string, SnapshotElement> {
    return this.#all
  }

  /** Those that the page unticked by itself for what was entered beside them, such as "No value", by their references. */
  get unticked(): ReadonlySet<string> {
    return this.#unticked
  }

  /** What doesn't show for a while, as on another tab of a form, comes back as it was. */
  see({ elements }: PageReading, last: Press | undefined, isSamePage: boolean): void {
    const known: ReadonlyMap<string, SnapshotElement> = isSamePage ? this.#all : new Map()
    // Once it has saved a form, many a page empties it.
    const isEmptied = ({ ref, flags }: SnapshotElement) =>
      last?.isConsequential === true &&
      !last.isRefused &&
      ref !== last.element?.ref &&
      known.get(ref)?.flags.includes('was-checked') === true &&
      !flags.includes('checked')
    const boxes = [...elements].filter(([, element]) => isOnOrOff(element))
    const shown = boxes.map(([ref, box]) => [ref, isEmptied(box) ? asItStands(box) : box] as const)
    this.#all = new Map([...known, ...shown])
  }

  /** The boxes in the row of a field may have lost their tick as something was entered there. */
  noteFilled({ before, now, last, isOther }: PageTurn, entries: readonly KnownEntry[]): void {
    const filled = entries.filter(({ step }) => step !== undefined && step === last?.step)
    const fields = [last?.element, ...filled.map(({ ref }) => before.elements.get(ref))]
    const rows = fields.flatMap(
      field => (field && isEditable(field) && tableRowOf(now.elements.get(field.ref))) || [],
    )
    const wasOn = ({ ref }: SnapshotElement) => before.elements.get(ref)?.flags.includes('checked') === true
    const boxes = rows.flatMap(row => elementsIn(row).filter(({ role }) => role === 'checkbox'))
    const unticked = boxes.filter(box => !isOn(box) && wasOn(box)).map(({ ref }) => ref)
    this.#unticked = new Set([...(isOther ? [] : this.#unticked), ...unticked])
  }

  /** Those that were ticked or unticked, and went with what they stood in, such as a dialog that "OK" closed. */
  goneIn({ before, now }: PageTurn): readonly KnownEntry[] {
    const gone = [...before.elements.keys()].flatMap(ref =>
      now.elements.has(ref) ? [] : (this.#all.get(ref) ?? []),
    )
    // Below an open menu, a box has no name, and so another reference.
    const isStillThere = (box: SnapshotElement) => {
      const names = [box, thereNow(box, now)].map(each => each && labelOf(each))
      return names.every(name => name !== undefined) && new Set(names.filter(Boolean)).size < 2
    }
    // Which radio button is chosen is known since it was pressed.
    const isMeant = (box: SnapshotElement) => box.role !== 'radio' && isChanged(box) && !isStillThere(box)
    return gone.filter(isMeant).map(box => ({ label: labelOf(box), value: '', ref: box.ref, box }))
  }

  /** A dialog may open again for another thing, unless what was ticked there has yet to go out with the page below. */
  forgetClosed(now: PageReading, entries: readonly KnownEntry[]): void {
    if (hasDialog(now)) return
    const waiting = new Set(entries.flatMap(({ box, ref }) => (box ? ref : [])))
    const isClosed = ([ref, box]: readonly [string, SnapshotElement]) =>
      !waiting.has(ref) && elementsAround(box).some(isDialog)
    this.#all = new Map([...this.#all].filter(each => !isClosed(each)))
  }

  press(pressed: SnapshotElement | undefined): void {
    this.#change(box => (box.ref === pressed?.ref ? asPressed(box) : box))
  }

  /** A pressed box has taken effect by itself. */
  settle(pressed: SnapshotElement | undefined): void {
    this.#change(box => (box.ref === pressed?.ref ? asSent(box) : box))
  }

  /** These went out. */
  sent(isMeant: (box: SnapshotElement) => boolean): void {
    this.#change(box => (isMeant(box) ? asItStands(box) : box))
  }

  #change(asChanged: (box: SnapshotElement) => SnapshotElement): void {
    this.#all = new Map([...this.#all].map(([ref, box]) => [ref, asChanged(box)]))
  }
}

/** From now on, only what is changed later counts. */
function asItStands(box: SnapshotElement): SnapshotElement {
  const others = box.flags.filter(flag => flag !== 'was-checked')
  return { ...box, flags: box.flags.includes('checked') ? [...others, 'was-checked'] : others }
}

/** Its own press went out, and many a page shows only later what came of that. It counts again once it is pressed anew. */
function asSent(box: SnapshotElement): SnapshotElement {
  return { ...box, flags: [...asPressed(box).flags, 'went-out'] }
}

function asPressed(box: SnapshotElement): SnapshotElement {
  return { ...box, flags: box.flags.filter(flag => flag !== 'went-out') }
}
