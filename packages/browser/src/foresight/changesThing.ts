import { consequenceOfLabel } from '../consequence/classifyActivation.ts'
import { labelOf } from '../consequence/fields.ts'
import { opensToChange } from '../consequence/makesNew.ts'
import { isOfSameDialog } from '../session/isOfSameDialog.ts'
import { isSentence } from '../session/isQuestion.ts'
import { isSaidBy } from '../session/rowText.ts'
import { isChanged } from '../session/SnapshotElement.ts'
import { contentOf } from './fieldContent.ts'
import { foldAround } from './foldAround.ts'
import { isEntering, type Scene } from './Scene.ts'
import { isStanding } from './standingFields.ts'
import { isThing } from './thingOf.ts'

/**
 * Whether a step only changes or deletes a thing that was there before, of which nobody needs to know the rest: what the question
 * calls it also stood in one of the fields. What is new or sent to somebody is known by all that is filled in.
 */
export function changesThing(scene: Scene, pageName: string): boolean {
  const { asked, part, sent, boxes, choices, led, isDeleting } = scene
  const { pressed, entries = [] } = asked
  const isOnOtherTab = entries.some(entry => isOfSameDialog(entry, pressed, asked.opening))
  const hasNew = isEntering(asked) || sent.hasNew || choices.hasNew || boxes.some(isChanged) || isOnOtherTab
  const isSent =
    sendsMessage(scene) || consequenceOfLabel(labelOf(pressed)).some(({ cls }) => cls !== 'delete')
  if (isSent || !(hasNew || isDeleting)) return false
  if (asked.opening?.press.element && opensToChange(asked.opening.press.element)) return true
  const texts = part.elements.filter(isStanding).map(contentOf)
  const stood = [
    ...texts.filter(text => !entries.some(({ value }) => value === text)),
    ...entries.flatMap(({ before = [] }) => before),
  ]
  const folds = new Set(part.elements.filter(isStanding).map(foldAround))
  const names = [pageName, ...folds, ...led.filter(isThing).map(({ value }) => value)]
  return names.some(name => stood.some(text => isSaidBy(name, text)))
}

/** Whoever writes a sentence answers somebody. */
export function sendsMessage({ asked }: Scene): boolean {
  return !isEntering(asked) && (asked.entries ?? []).some(({ value }) => isSentence(value))
}
