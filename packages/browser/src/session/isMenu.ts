import { isQuestion, isSentence } from './isQuestion.ts'
import { oncePerElement } from './oncePerElement.ts'
import { isAction, isField, type SnapshotElement } from './SnapshotElement.ts'
import { elementsIn, isDialog } from './surroundings.ts'

const MIN_CHOICES = 3

/** Whether a dialog is a menu: it holds nothing but buttons, and says nothing. */
export const isMenu = oncePerElement((dialog): boolean => {
  if (!isDialog(dialog) || isQuestion(dialog.name)) return false
  const actions = elementsIn(dialog).filter(isAction)
  const isSilent = (part: string | SnapshotElement, index: number, beside: Beside): boolean =>
    isCaption(part, index, beside) ||
    (typeof part === 'string'
      ? !/\p{L}/u.test(part)
      : isAction(part) || (part.role !== 'heading' && !isField(part) && part.content.every(isSilent)))
  return actions.length >= MIN_CHOICES && dialog.content.every(isSilent)
})

type Beside = SnapshotElement['content']

/** Whether a text between the choices of a menu only says what the next of them are for: "Edit field". */
function isCaption(part: string | SnapshotElement, index: number, beside: Beside): boolean {
  const [text = '', ...more] = typeof part === 'string' ? [part] : part.role === 'generic' ? part.content : []
  const choicesIn = (parts: Beside) => parts.filter(each => typeof each !== 'string' && isAction(each))
  const isShort = typeof text === 'string' && text !== '' && more.length === 0 && !isSentence(text)
  const [before, behind] = [beside.slice(0, index), beside.slice(index + 1)].map(choicesIn)
  return isShort && (before?.length ?? 0) >= MIN_CHOICES && (behind?.length ?? 0) > 0
}
