import type { SentRequest } from '../trial/SentRequest.ts'
import { isThing, meaningOf } from './addressMeaning.ts'
import { deedsOf } from './commands.ts'
import { isGreeting } from './isHarmlessMessage.ts'
import { commandsToldIn } from './isHarmlessWork.ts'
import { ARRANGING, isId, wordsOf } from './linkAddress.ts'
import { isStep, saysItWrites } from './saysItWrites.ts'
import { sayingOf } from './toldCommands.ts'

/**
 * Whether what a page sends says itself that it only shows something, keeps how that is shown, goes on to the next step, signs
 * somebody in or out, marks as read, or fills a cart.
 */
export function saysItDoesLittle(request: SentRequest): boolean {
  if (request.kind === 'message') {
    const words = commandsToldIn(request).flat()
    const isKnown = isGreeting(request.body) || words.some(word => shows(word) || isThing(word))
    return isKnown && !saysItWrites(request)
  }
  if (isStep(request)) return true
  // Another state, such as that of a door.
  if (!/^(?:GET|POST)$/.test(request.method) || MUTATION.test(request.body)) return false
  const { addresses, parameters, end, commands, writing } = sayingOf(request)
  const told = [end, ...commands].flat()
  // In "/views/7", they are only the kind of thing that is changed.
  const isOfOne = isId(addresses[0]?.path.at(-1) ?? '')
  const isShowing = (word: string) => shows(word) && !(isOfOne && isThing(word))
  const choosesPart =
    parameters.length > 0 && parameters.every(([name]) => wordsOf(name).some(word => ARRANGING.has(word)))
  return (
    addresses.some(address => meaningOf(address, false).isSmall) ||
    (writing.length === 0 &&
      (choosesPart || told.some(isShowing) || parameters.some(([name]) => PASSWORD.test(name))))
  )
}

/** In GraphQL. */
const MUTATION = /"query"\s*:\s*"(?:\s|\\n)*mutation\b/

const PASSWORD = /^(?:\w+\[)?(?:pass(?:word|wd)?|pwd)\]?$/i

function shows(word: string): boolean {
  return deedsOf(word).some(
    ({ cls, asLink, sent, inMessage }) => !cls && (sent !== 'unknown' || asLink === 'opens' || inMessage),
  )
}
