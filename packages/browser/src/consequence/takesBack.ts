import type { PageState } from '../session/BrowserSession.ts'
import { isWayOut } from '../session/callsOff.ts'
import { questionAround, speakingPart } from '../session/partsAround.ts'
import { isAction, type SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsIn } from '../session/surroundings.ts'
import type { SentRequest } from '../trial/SentRequest.ts'
import { isAskedBy } from './classifyButton.ts'
import { labelOf } from './fields.ts'
import { isHarmlessName } from './isHarmlessName.ts'
import { normalizeLabel } from './phrases.ts'
import { sayingOf } from './toldCommands.ts'
import { ASSURES, GOES_ON, NEXT } from './words/index.ts'

/**
 * Whether "Back" leaves what a page only asks about: "Do you really want to remove the list?" The form says which of its buttons
 * was pressed, as its site couldn't tell "Confirm" from that otherwise.
 */
export function takesBack(request: SentRequest, page: PageState, pressed = ''): boolean {
  const { isForm, brought } = sayingOf(request)
  const reading = page.kind === 'page' ? page.reading : undefined
  if (request.kind !== 'document' || !isForm || !reading || !pressed) return false
  const actions = elementsIn(reading.root).filter(isAction)
  const [button, ...others] = actions.filter(each => labelOf(each) === pressed)
  if (!button || others.length > 0 || !(isWayOut(button) || isGoingBack(pressed))) return false
  const question = normalizeLabel(questionAround(button))
  const says = (label: string) => brought.some(([, value]) => value === label)
  const isBeside = (each: SnapshotElement) => each !== button && each.role === 'button'
  const beside = speakingPart(button)?.actions.filter(isBeside).map(labelOf) ?? []
  const isTold = says(pressed) && beside.length > 0 && !beside.some(says)
  return question !== '' && isTold && !isAskedBy(question, normalizeLabel(pressed))
}

function isGoingBack(label: string): boolean {
  const name = normalizeLabel(label)
  return isHarmlessName(label) && !GOES_ON(name) && !NEXT(name) && !ASSURES(name)
}
