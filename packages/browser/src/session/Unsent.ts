import { isEditable, plainNameOf } from '../consequence/fields.ts'
import { needsValue } from '../consequence/needsValue.ts'
import { GRAVE } from '../consequence/words/index.ts'
import { isDrawnAction } from './lastPlace.ts'
import { MAX_PRESSES, type Press } from './Opening.ts'
import type { PageReading } from './PageReading.ts'
import { isAction, isOn, isOnOrOff, type SnapshotElement } from './SnapshotElement.ts'
import { elementsIn, partsIn } from './surroundings.ts'

/** What was done on a page that nothing was sent for since. */
export class Unsent {
  #presses: readonly Press[] = []
  #files: readonly string[] = []

  /** The page as it was before each press. */
  get readings(): readonly PageReading[] {
    return this.#presses.map(({ reading }) => reading)
  }

  /** The files that the page was given. */
  get files(): readonly string[] {
    return this.#files
  }

  press(press: Press): void {
    this.#presses = [...this.#presses, press].slice(-MAX_PRESSES)
  }

  upload(files: readonly string[]): void {
    this.#files = [...new Set([...this.#files, ...files])]
  }

  /** These presses were settled otherwise. */
  drop(isMeant: (press: Press) => boolean): void {
    this.#presses = this.#presses.filter(press => !isMeant(press))
  }

  /** Presses like "Delete": the page may only send something for them once it is saved. */
  putOff(now: PageReading | undefined): readonly Press[] {
    // The last word was said in what it opened.
    const isSettled = (press: Press) =>
      this.#presses.some(
        other => other.opening?.press.element === press.element && (other.leaves || isGrave(other)),
      )
    return this.#presses.filter(
      (press, index) =>
        isGrave(press) && !isSettled(press) && !clearsBoxes(press.reading, this.#after(index, now)),
    )
  }

  /** What was pressed and shows no change: many a page draws its boxes so that nobody can tell whether they are ticked. */
  unseen(now: PageReading | undefined): readonly SnapshotElement[] {
    const silent = this.#presses.flatMap(({ element, reading }, index) => {
      const after = this.#after(index, now)
      // Many a menu opens only under the mouse.
      const isMenu = partsIn(element?.parent).some(({ role }) => role === 'list')
      return element && isDrawnAction(element) && !isMenu && after && showsSame(reading, after) ? element : []
    })
    // The second press takes back the first.
    const isOdd = ({ ref }: SnapshotElement) => silent.filter(each => each.ref === ref).length % 2 === 1
    return [...new Map(silent.filter(isOdd).map(each => [each.ref, each])).values()]
  }

  #after(index: number, now: PageReading | undefined): PageReading | undefined {
    return this.#presses[index + 1]?.reading ?? now
  }
}

function isGrave({ element }: Press): boolean {
  // In "Password", something was only written, and a row may be called by all that stands in it, such as its "Delete".
  return (
    element !== undefined &&
    !isEditable(element) &&
    GRAVE(plainNameOf(element)) &&
    // What is entered for it is told by itself.
    !needsValue(plainNameOf(element)) &&
    !elementsIn(element).some(isAction)
  )
}

/** "Clear all" may only have taken the ticks away above a list. */
function clearsBoxes(before: PageReading, now: PageReading | undefined): boolean {
  const ticked = [...before.elements.values()].filter(each => isOnOrOff(each) && isOn(each))
  const isCleared = ({ ref }: SnapshotElement) => {
    const box = now?.elements.get(ref)
    return box !== undefined && !isOn(box)
  }
  return ticked.length > 1 && ticked.every(isCleared)
}

/** Whether nothing came or went between two looks at a page. */
function showsSame({ elements }: PageReading, now: PageReading): boolean {
  return elements.size === now.elements.size && [...elements.keys()].every(ref => now.elements.has(ref))
}
