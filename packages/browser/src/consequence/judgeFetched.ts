import { PROGRAM, TOKEN_NAME } from './addressWords.ts'
import { classifyLink } from './classifyLink.ts'
import { isHarmlessCommand } from './isHarmlessCommand.ts'
import {
  addressOf,
  bringsToken,
  isAboutOne,
  isAboutThing,
  isCommand,
  isId,
  isThing,
  type LinkAddress,
  meaningOf,
  unknownActionIn,
  wordsOf,
} from './linkAddress.ts'
import { phrasesOf } from './phrases.ts'
import { type ConsequenceVerdict, HARMLESS, mostSevere, UNSURE } from './verdict.ts'

/**
 * What asking for an address does when the page's code does it, and not a link. Of what that asked for before anybody pressed
 * anything, it only reads. So it does where nothing but the numbers are others. A proof that the page is the site's own tells
 * something only where those requests need none.
 */
export function judgeFetched(url: string, asked: readonly string[]): ConsequenceVerdict {
  if (asked.includes(url)) return HARMLESS
  const proofs = new Set(asked.flatMap(parameterNames).filter(name => TOKEN_NAME.test(name)))
  const told = withoutParameters(url, proofs)
  const address = addressOf(told)
  const verdict = classifyLink({ url: told, labels: [] })
  const { grave, isSmall, opens } = meaningOf(address, false)
  if (grave || isSmall) return verdict
  if (asked.some(other => kindOf(withoutParameters(other, proofs)) === kindOf(told))) return HARMLESS
  const actions = unknownActionIn(address, new Set()).split(',').filter(Boolean)
  const isKnown = actions.every(action => isHarmlessCommand(action.split(' '), isAboutThing(address)))
  const isDone = bringsToken(address) || (!opens && isCalledForCommand(address))
  return isKnown && !isDone ? HARMLESS : mostSevere([UNSURE, verdict])
}

/** "/save.php?price=5" and "/vote/7". A link that is called so may lead to a form, but code has no use for that. */
function isCalledForCommand(address: LinkAddress): boolean {
  const { path, parameters } = address
  const end = path.findLast(part => !isId(part)) ?? ''
  const [command = ''] = wordsOf(end.replace(PROGRAM, ''))
  if (!isCommand(command) || isThing(command)) return false
  return (parameters.length > 0 && end === path.at(-1)) || (isAboutOne(address) && !THINGS.has(command))
}

/** Before a number, they name what it numbers: "/post/7". */
const THINGS: ReadonlySet<string> = new Set(
  phrasesOf(`
    order, post, report, rate, link, book, share, place, feature, request, archive, build, sign, deposit, purchase
  `),
)

function kindOf(url: string): string {
  return url.replace(/\d+/g, '0')
}

function parameterNames(url: string): readonly string[] {
  return URL.canParse(url) ? [...new URL(url).searchParams.keys()] : []
}

function withoutParameters(url: string, names: ReadonlySet<string>): string {
  if (names.size === 0 || !URL.canParse(url)) return url
  const address = new URL(url)
  for (const name of names) address.searchParams.delete(name)
  return address.href
}
