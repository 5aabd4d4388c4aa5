import { isCredentialField } from '../consequence/fields.ts'
import type { PageReading } from '../session/PageReading.ts'
import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, isDialog } from '../session/surroundings.ts'
import { nameAmongAlike } from './alikeFields.ts'
import { type Details, detail } from './detail.ts'
import { contentOf } from './fieldContent.ts'
import { titleOf } from './pageTitle.ts'
import { isStanding } from './standingFields.ts'

/** What a password is for that is only entered, and sends nothing yet. Nothing else is told of it. */
export function describePassword(field: SnapshotElement, reading: PageReading): Details {
  const dialog = elementsAround(field).find(isDialog)
  const own = nameAmongAlike(field, reading)
  const name = own ? undefined : (dialog ? elementsIn(dialog) : []).find(isName)
  return [
    ...detail('Which one', own || (name ? contentOf(name) : '')),
    ...detail('Page', titleOf(field, reading.title)),
  ]
}

/** The first text in the dialog of an account or a device is mostly what that is called. */
function isName(field: SnapshotElement): boolean {
  return isStanding(field) && !isCredentialField(field) && /^\p{L}/u.test(contentOf(field))
}
