import { decoded } from '../session/addresses.ts'
import type { SentRequest } from '../trial/SentRequest.ts'
import { deedsOf } from './commands.ts'
import { isNearby } from './isNearby.ts'
import { isCalledForCommand, onlyNames } from './judgeFetched.ts'
import { addressOf, bringsToken, isFile, type LinkAddress, PROGRAM, SETTING, wordsOf } from './linkAddress.ts'
import { MEASURED, setsValue } from './setsValue.ts'
import { type ConsequenceVerdict, HARMLESS, UNSURE } from './verdict.ts'

/**
 * What opening an address does on a small device, whatever leads there: "/reboot" and "/dim/30". Such devices stand in the user's
 * own network; elsewhere, pages are called so. "/pump" does something where its page also has links that are known to.
 */
export function judgeDevice(url: string, links: readonly string[]): ConsequenceVerdict {
  const here = URL.parse(url)
  if (!here || !isNearby(url)) return HARMLESS
  const own = links.filter(link => URL.parse(link, url)?.host === here.host)
  const leadsDeep = own.some(link => addressOf(link).path.length > MAX_PARTS)
  const isBeside = (link: string) => isDeed(link, leadsDeep)
  const address = addressOf(url)
  // A program whose links have to prove that they are its own does nothing for one that doesn't.
  const isProgram = links.some(link => bringsToken(addressOf(link)))
  const isAlone = onlyNames(address, 1) && !hasPages(address) && !isProgram
  const isTold = isDeed(url, leadsDeep) || (isAlone && own.some(isBeside))
  return isTold ? UNSURE : HARMLESS
}

/** A page of such a device that doesn't wait for an answer asks for nothing to show, and so for something to be done: "/forward". */
export function showsNothing({ url, isUnheeded = false }: SentRequest): boolean {
  return isUnheeded && isNearby(url)
}

/** Longer ones lead to a page, mostly by its title. */
const MAX_PARTS = 3

function isDeed(url: string, isOfProgram: boolean): boolean {
  const address = addressOf(url)
  if (hasPages(address)) return false
  // Where links lead deeper than on any device, "?p=2" turns a page, and "?level=2" may still dim a lamp.
  const mayTurn = isOfProgram && !isMeasured(address)
  const isSet = !mayTurn && setsValue(address, false)
  return SETTING.test(decoded(url)) || isSet || isCalledForCommand(address, false)
}

function isMeasured({ path, parameters }: LinkAddress): boolean {
  return [...path, ...parameters.map(([name]) => name)].flatMap(wordsOf).some(word => MEASURED.has(word))
}

/** Whether an address is one of a program with pages, or leads to a form, as "/register" does. */
function hasPages({ path }: LinkAddress): boolean {
  const leadsToForm = (word: string) => deedsOf(word).some(({ asLink }) => asLink === 'does if told')
  return (
    path.length > MAX_PARTS ||
    path.some(part => isFile(part) || PROGRAM.test(part)) ||
    wordsOf(path.at(-1) ?? '').some(leadsToForm)
  )
}
