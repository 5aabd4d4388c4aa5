import type { PageState } from '../session/BrowserSession.ts'
import type { PageReading } from '../session/PageReading.ts'
import { formOf, isAction, isField, type SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn } from '../session/surroundings.ts'
import type { SentRequest } from '../trial/SentRequest.ts'
import { labelOf } from './fields.ts'
import { normalizeLabel } from './phrases.ts'
import { sayingOf } from './toldCommands.ts'

/**
 * Whether a form is only worked out and drawn anew, as those of old programs are after each choice: it says "action=Update" and no
 * more, and what "Save" beside that button does, it says only when that is pressed.
 */
export function drawsFormAnew(request: SentRequest, page: PageState): boolean {
  const { isForm, end, commands } = sayingOf(request)
  const reading = page.kind === 'page' ? page.reading : undefined
  const isOnlyUpdate = commands.length > 0 && commands.every(words => UPDATES.test(words.join()))
  if (request.kind !== 'document' || !isForm || !isOnlyUpdate || !reading) return false
  const updates = elementsIn(reading.root).filter(isUpdate)
  return !end.some(word => UPDATES.test(word)) && updates.length > 0 && updates.every(isBesideSave)
}

/** Whether pressing or changing something can have the form around it drawn anew, with all that was entered there. */
export function mayDrawAnew(element: SnapshotElement, { root }: PageReading): boolean {
  const isMeant = (each: SnapshotElement) => isUpdate(each) && isBesideSave(each)
  return isField(element) ? elementsIn(root).some(isMeant) : isMeant(element) || isInSavedForm(element, root)
}

/** Whether a button sends a form that has another to save it: "+" adds a line there. */
function isInSavedForm(button: SnapshotElement, root: SnapshotElement): boolean {
  const form = formOf(button)
  const fields = form ? elementsIn(root).filter(each => isField(each) && formOf(each) === form) : []
  const whole = elementsAround(button).find(each => {
    const inside = new Set(elementsIn(each))
    return fields.every(field => inside.has(field))
  })
  return fields.length > 0 && whole !== undefined && elementsIn(whole).some(isSave)
}

function isUpdate(element: SnapshotElement): boolean {
  return isAction(element) && UPDATES.test(nameOf(element))
}

function isBesideSave({ parent }: SnapshotElement): boolean {
  return parent !== null && elementsIn(parent).some(isSave)
}

function isSave(element: SnapshotElement): boolean {
  return isAction(element) && SAVES.test(nameOf(element))
}

const UPDATES = /^(?:update|refresh|recalculate)$/
const SAVES = /^(?:save|post)$/

function nameOf(button: SnapshotElement): string {
  return normalizeLabel(labelOf(button))
}
