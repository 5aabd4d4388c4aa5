import type { ActionClass } from '@velmora/core/tools'
import type { ApprovalDetail } from '@velmora/core/types'
import { isTicked } from '../consequence/fields.ts'
import { isQuestion, isSentence } from '../session/isQuestion.ts'
import { isRow } from '../session/rows.ts'
import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsIn } from '../session/surroundings.ts'
import type { Details } from './detail.ts'
import type { OwnPart } from './ownPart.ts'

/** Stands where a question names nothing, until it is known what the step does. */
export const UNNAMED: ApprovalDetail = { label: 'Careful', value: '' }

const DEEDS: Partial<Readonly<Record<ActionClass, string>>> = {
  delete: 'deletes',
  publish: 'publishes',
  purchase: 'buys',
}

/** Says so where the page doesn't show what a step is about. Nobody misses it where nothing is deleted or the like. */
export function withUnnamed(details: Details, cls: ActionClass): Details {
  const deed = DEEDS[cls]
  return details.flatMap(each => {
    if (each !== UNNAMED) return [each]
    return deed ? [{ ...UNNAMED, value: `The page doesn't show here what this ${deed}` }] : []
  })
}

/** A title and the number of what there is. */
const MAX_HEAD = 3
const MIN_ROWS = 3

/** Whether a part of the page says nothing by which one thing could be told from others: "Delete this entry?" */
export function saysNothing({ kind, lines }: OwnPart, root: SnapshotElement): boolean {
  if (kind === 'dialog') return lines.every(isVague)
  return kind === 'section' && lines.length <= MAX_HEAD && (lines.length === 0 || isList(root))
}

/** Names stand in quotes, or begin with a capital letter. */
export function isVague(line: string): boolean {
  return (isSentence(line) || isQuestion(line)) && !/["“”„«»‘「\d]|(?<=[\p{L},] )['\p{Lu}]/u.test(line)
}

/** With rows that can be deleted one by one, a title is that of the list. */
function isList(root: SnapshotElement): boolean {
  const isOne = (each: SnapshotElement) =>
    isRow(each) && elementsIn(each).some(part => isTicked(part) || part.role === 'button')
  return elementsIn(root).filter(isOne).length >= MIN_ROWS
}
