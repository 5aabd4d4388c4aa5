import { isAction, type SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, isDialog } from '../session/surroundings.ts'
import { labelOf } from './fields.ts'
import { normalizeLabel } from './phrases.ts'
import { BUTTON_VOCABULARY, DECIDES, FOLDER, LINK_VOCABULARY, VOCABULARY } from './words/index.ts'

/**
 * Whether an element is one of the folders of a mailbox, which open when they are pressed, whatever the user called them.
 * They stand beside "Drafts" and "Sent", as no button is called. Where those show twice, one list may be for moving mails.
 */
export function isInFolderList(element: SnapshotElement): boolean {
  const around = elementsAround(element)
  const page = around.at(-1)
  if (!page || isCommand(nameOf(element)) || around.some(isDialog)) return false
  const known = elementsIn(page).filter(each => isAction(each) && FOLDER(nameOf(each)))
  const lists = known.map(folder => new Set(elementsAround(folder)))
  const list = around.find(each => lists.filter(holding => holding.has(each)).length > 1)
  return (
    list !== undefined &&
    new Set(known.map(nameOf)).size === known.length &&
    !elementsIn(list).some(each => isAction(each) && isGrave(nameOf(each)))
  )
}

/** "Archive" is a folder, too, and "Empty trash" is none. */
function isCommand(name: string): boolean {
  const announces = [...BUTTON_VOCABULARY.map(([, is]) => is), DECIDES].some(is => is(name))
  return VOCABULARY.some(([, is]) => is(name)) || (announces && name.includes(' '))
}

/** Beside "Delete", it is a row of buttons. */
function isGrave(name: string): boolean {
  return LINK_VOCABULARY.some(([, is]) => is(name))
}

/** Without the number of its unread mails. */
function nameOf(folder: SnapshotElement): string {
  return normalizeLabel(labelOf(folder)).replace(/[\s(]{0,9}\d{1,9}\)?$/, '')
}
