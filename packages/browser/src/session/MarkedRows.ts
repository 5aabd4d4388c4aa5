import { labelOf } from '../consequence/fields.ts'
import type { MarkedRow } from './MarkedRow.ts'
import type { Press } from './Opening.ts'
import type { PageReading } from './PageReading.ts'
import type { PageTurn } from './PageTurn.ts'
import { repeatedRow } from './rows.ts'
import { rowText } from './rowText.ts'
import { isAction, type SnapshotElement } from './SnapshotElement.ts'
import { hasDialog } from './surroundings.ts'

/** The rows whose boxes were pressed, and that may be selected. */
export class MarkedRows {
  #all: readonly MarkedRow[] = []
  /** Something was done to them. */
  #isChoiceOver = false

  get all(): readonly MarkedRow[] {
    return this.#all
  }

  /** Pressing the same box again takes the mark away. */
  press(pressed: SnapshotElement | undefined): void {
    const isBox = pressed && isAction(pressed) && !labelOf(pressed)
    const wasEmpty = pressed !== undefined && looksEmpty(pressed)
    const told = isBox ? rowOf(pressed, wasEmpty) : ''
    if (!pressed || !told) return
    const others = this.#all.filter(({ box }) => box !== pressed.ref)
    const marked = { told, box: pressed.ref, wasEmpty }
    this.#all = others.length < this.#all.length ? others : [...others, marked]
  }

  see({ now, last, isLeftBehind }: PageTurn): void {
    this.#endChoice(now, last)
    if (isLeftBehind) this.#all = []
    // What lies over the page may hide the rest.
    if (hasDialog(now)) return
    this.#all = this.#all.flatMap(row => {
      const box = now.elements.get(row.box)
      // Something may have been changed in it since.
      return box ? { ...row, told: rowOf(box, row.wasEmpty) || row.told } : []
    })
  }

  /** What does something by itself, such as a drawn mark for "paid", selects no row. */
  unmark(pressed: readonly SnapshotElement[]): void {
    this.#all = this.#all.filter(({ box }) => !pressed.some(({ ref }) => ref === box))
  }

  /** Something went out for the last press. The page as it is since is only given once somebody has seen it. */
  sent(last: Press | undefined, now: PageReading | undefined): void {
    this.#isChoiceOver = !this.#all.some(({ box }) => box === last?.element?.ref)
    if (now) this.#endChoice(now, last)
  }

  /** What is done to the selected rows ends the choice, unless they still look so, or the page asks first and is told "Cancel". */
  #endChoice(now: PageReading, last: Press | undefined): void {
    if (last?.leaves) this.#isChoiceOver = false
    if (!this.#isChoiceOver || hasDialog(now)) return
    this.#isChoiceOver = false
    this.#all = this.#all.filter(({ box, wasEmpty }) => {
      const there = now.elements.get(box)
      return wasEmpty && there !== undefined && !looksEmpty(there)
    })
  }
}

/** What the row of a box says. Other rows may show their boxes only while the mouse is on them. */
function rowOf(box: SnapshotElement, wasEmpty: boolean): string {
  const row = repeatedRow(box) ?? (wasEmpty ? box.parent : undefined)
  return row ? rowText(row, box) : ''
}

function looksEmpty({ flags }: SnapshotElement): boolean {
  return flags.includes('tick-box')
}
