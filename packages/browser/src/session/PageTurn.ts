import { mayDrawAnew } from '../consequence/drawsFormAnew.ts'
import { labelOf } from '../consequence/fields.ts'
import { leadsOn } from '../consequence/leadsOn.ts'
import type { Press } from './Opening.ts'
import type { PageReading } from './PageReading.ts'
import type { SnapshotElement } from './SnapshotElement.ts'
import { elementsIn, hasDialog, isDialog } from './surroundings.ts'

/** What has become of a page since it was read before. */
export interface PageTurn {
  readonly before: PageReading
  readonly now: PageReading
  /** The press that came between. */
  readonly last: Press | undefined
  /** Another document took its place. */
  readonly isOther: boolean
  /** It shows another thing, though that may be in the same document. */
  readonly isLeftBehind: boolean
  /** The new document is the form that was there before, as the last press had it worked out. */
  readonly isSameForm: boolean
  /** The site only answers what was sent to it with the same form, since something there is wrong. Else, it leads on. */
  readonly isGivenBack: boolean
  /** "Next" was pressed, which takes along what was entered. */
  readonly goesOn: boolean
  /** The dialogs that lie over the page, where none did before. */
  readonly opened: readonly SnapshotElement[]
}

export function turnTo(now: PageReading, before: PageReading, last: Press | undefined): PageTurn {
  const isOther = now.document !== before.document
  // A dialog may have an address of its own.
  const isMeant = (last && opensAddress(last)) || ![before, now].some(hasDialog)
  const isForm = last?.read?.sent?.some(({ kind, body }) => kind === 'document' && body !== '') === true
  return {
    before,
    now,
    last,
    isOther,
    isLeftBehind: isOther || (now.address !== before.address && isMeant),
    isSameForm: isDrawnAnew(now, before, last),
    isGivenBack: now.isAnswer && isForm && now.title === before.title && isOther,
    goesOn: last?.element !== undefined && leadsOn(labelOf(last.element)),
    opened: hasDialog(before) ? [] : elementsIn(now.root).filter(isDialog),
  }
}

/** Whether a new document is the form that was there before, as the last press had it worked out. */
export function isDrawnAnew(
  now: Pick<PageReading, 'document' | 'title'>,
  before: PageReading,
  last: Press | undefined,
): boolean {
  return (
    now.title === before.title &&
    now.document !== before.document &&
    last?.element !== undefined &&
    !last.isConsequential &&
    mayDrawAnew(last.element, last.reading)
  )
}

/** Whether the page was left by its address, and not by a step there. */
function opensAddress({ element, step, leaves }: Press): boolean {
  return leaves && !element && !step
}
