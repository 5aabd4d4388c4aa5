import type { SnapshotElement } from '../session/ariaSnapshot.ts'
import type { PageReading } from '../session/PageReading.ts'
import { nameAmongAlike } from './alikeFields.ts'
import { detail } from './detail.ts'
import { dialogTitle } from './pageTitle.ts'
import type { Details } from './Scene.ts'

/** What a password is for that is only entered, and sends nothing yet. Nothing else is told of it. */
export function describePassword(field: SnapshotElement, reading: PageReading): Details {
  return [...detail('Which one', nameAmongAlike(field, reading)), ...detail('Page', dialogTitle(field))]
}
