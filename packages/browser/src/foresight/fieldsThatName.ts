import type { ApprovalDetail } from '@velmora/core/types'
import { addressOf, isAboutOne } from '../consequence/linkAddress.ts'
import { isSaidBy } from '../session/rowText.ts'
import type { Scene } from './Scene.ts'
import { endsOf, namedIn } from './thingInPath.ts'

/** Which of the fields that stand there say what a form was opened for, or what the one of many is called that it changes. */
export function fieldsThatName(
  { reading, part, sent, title }: Scene,
  pageName: string,
  mayName: boolean,
): (field: ApprovalDetail) => boolean {
  const isInTitle = ({ value }: ApprovalDetail) => isSaidBy(pageName, value)
  const isUntitled = part.kind === 'dialog' && title === ''
  const isOfOne = mayName && (isUntitled || isAboutOne(addressOf(reading.address)))
  const first = isOfOne && !sent.standing.some(isInTitle) ? sent.standing.find(isName) : undefined
  const named = [...namedIn(reading.address), ...endsOf(reading.address)]
  // Each row of a form may name the database that all of its page is about.
  const isOnce = ({ value }: ApprovalDetail) =>
    sent.standing.filter(each => each.value === value).length === 1
  return field => field === first || (named.includes(field.value) && !isInTitle(field) && isOnce(field))
}

function isName({ value }: ApprovalDetail): boolean {
  return /^\p{L}/u.test(value) && !value.includes('\n')
}
