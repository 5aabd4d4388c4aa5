import { labelOf, takesText } from '../consequence/fields.ts'
import type { Entries, KnownEntry } from './Entries.ts'
import { nearIn } from './goneEntries.ts'
import { narrowsList } from './narrowsList.ts'
import type { PageReading } from './PageReading.ts'
import type { PageTurn } from './PageTurn.ts'
import { isField, type SnapshotElement, shownText } from './SnapshotElement.ts'
import { elementsIn } from './surroundings.ts'

/** Finds the fields of what was entered again on a page that has drawn them anew, or completed what they hold. */
export function followFields(entered: Entries, { before, now, last }: PageTurn): void {
  entered.follow(entry => fieldNow(entry, now))
  entered.complete(entry => completedAs(entry, now, before))
  const typed = last?.element && takesText(last.element) ? last.element : undefined
  if (last && typed && narrowsList(typed, last.reading, now)) entered.noteView(({ ref }) => ref === typed.ref)
}

/** Leaves behind what was entered on a page that shows another thing now, but for what its form still holds. */
export function leavePage(entered: Entries, turn: PageTurn): void {
  const { now, last, isOther, isLeftBehind, isSameForm, isGivenBack, goesOn } = turn
  const held = new Set<string>()
  const hold = (entry: KnownEntry) => {
    const field = fieldAgain(entry, now)
    if (field) held.add(field)
    return field
  }
  const wasSent = ({ ref, value, step }: KnownEntry) =>
    last?.entries.some(each => each.ref === ref && each.value === value && each.step === step) === true
  if (isSameForm) entered.follow(hold)
  if (isGivenBack) entered.bringBack(entry => (wasSent(entry) ? hold(entry) : undefined))
  // Many a page gives itself an address once it has saved what still stands there.
  const isGone = ({ ref }: KnownEntry) => (isOther ? !held.has(ref) : !now.elements.has(ref))
  if (isLeftBehind && !goesOn) entered.leave(isGone)
}

/** The field of an entry, where its page has drawn it anew: with another hint, it has another reference. */
function fieldNow(entry: KnownEntry, now: PageReading): string | undefined {
  if (entry.isChoice || entry.box || entry.value === '' || now.elements.has(entry.ref)) return undefined
  const near = nearIn(now, entry)
  const holding = near ? elementsIn(near).filter(each => takesText(each) && each.text === entry.value) : []
  return holding.length === 1 ? holding[0]?.ref : undefined
}

/** The field that still holds an entry where its whole page was drawn anew: "Customer: Mia Wolf", once her address shows below. */
function fieldAgain({ ref, value, isChoice, box }: KnownEntry, now: PageReading): string | undefined {
  if (isChoice || box || value === '') return undefined
  const holding = elementsIn(now.root).filter(each => isField(each) && holds(each, value))
  const same = holding.find(each => each.ref === ref) ?? (holding.length === 1 ? holding[0] : undefined)
  return same?.ref
}

function holds(field: SnapshotElement, value: string): boolean {
  const isChosen = (each: SnapshotElement) =>
    each.role === 'option' && each.flags.includes('selected') && labelOf(each) === value
  return field.text === value || elementsIn(field).some(isChosen)
}

/** What shows in place of a field that has just gone, where only a part of it was typed: "Holiday Savings" for "Holiday". */
function completedAs(entry: KnownEntry, now: PageReading, before: PageReading): string | undefined {
  const { ref, value, isChoice, box } = entry
  if (isChoice || box || !/\p{L}/u.test(value)) return undefined
  if (now.elements.has(ref) || !before.elements.has(ref)) return undefined
  const near = nearIn(now, entry)
  const isNew = (each: SnapshotElement) => !before.elements.has(each.ref) && each.content.every(isText)
  const texts = [...(near ? elementsIn(near) : [])].filter(isNew).map(each => each.name || shownText(each))
  const [whole = '', ...more] = texts.filter(text => text.toLowerCase().includes(value.toLowerCase()))
  return more.length === 0 && whole !== value && whole.length <= MAX_CELL ? whole : undefined
}

/** More is no name. */
const MAX_CELL = 80

function isText(part: string | SnapshotElement): boolean {
  return typeof part === 'string'
}
