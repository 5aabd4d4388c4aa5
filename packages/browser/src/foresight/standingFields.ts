import { isEditable, isSearchField } from '../consequence/fields.ts'
import { addressOf, isAboutOne } from '../consequence/linkAddress.ts'
import type { PageReading } from '../session/PageReading.ts'
import { isSaidBy } from '../session/rowText.ts'
import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsIn } from '../session/surroundings.ts'
import { isTool } from './controls.ts'
import { type Details, detail } from './detail.ts'
import { isAmong } from './earlierEntries.ts'
import { contentOf, isHidden } from './fieldContent.ts'
import { nameOfOpened } from './nameOfOpened.ts'
import type { Scene } from './Scene.ts'
import { sentFields } from './sentFields.ts'
import { isTotal } from './sums.ts'

/**
 * What the one thing is called that a page is about, and its total, where neither its title nor what led there says it:
 * "Name: Old Tom".
 */
export function nameInFields(asked: Scene['asked'], reading: PageReading, title: string): Details {
  const { openedThing } = asked
  const isKnown =
    /[\d"“„«]/.test(title) || (openedThing !== undefined && nameOfOpened(openedThing, title) !== '')
  if (isKnown || !isAboutOne(addressOf(reading.address))) return []
  const fields = standingIn(reading.root, asked, reading)
  const isTold = fields.some(({ value }) => isSaidBy(title, value))
  const names = fields.filter(({ value }) => /^\p{L}/u.test(value))
  const totals = fields.filter(({ label, value }) => isTotal(`${label}: ${value}`))
  if (isTold || names.length === 0) return []
  // "Party: Mia Wolf" may stand in a sale or in a contract.
  return [...names.slice(0, 1), ...totals.slice(-1), ...detail('Page', title ? '' : reading.title)]
}

/** What stands in the fields of a part of the page, but for what was entered there. */
export function standingIn(part: SnapshotElement, asked: Scene['asked'], reading: PageReading): Details {
  const { entered, standing } = sentFields(elementsIn(part).filter(isStanding), asked, reading, false)
  const isNew = (value: string) => asked.entries?.some(entry => isAmong([value], entry.value)) === true
  return [...standing, ...entered.filter(({ value }) => !isNew(value))].filter(
    ({ value }) => !value.includes('\n'),
  )
}

/** What is chosen there fits many things. */
export function isStanding(field: SnapshotElement): boolean {
  return (
    isEditable(field) &&
    field.role !== 'combobox' &&
    !isHidden(field) &&
    !isTool(field) &&
    !isSearchField(field) &&
    contentOf(field) !== ''
  )
}
