import { linksOn } from '../consequence/classifyActivation.ts'
import { isEditable, isSearchField } from '../consequence/fields.ts'
import { addressOf, wordsOf } from '../consequence/linkAddress.ts'
import type { PageState } from '../session/BrowserSession.ts'
import type { PageReading } from '../session/PageReading.ts'
import { secretsOn, signInOn } from '../session/signIn.ts'
import { elementsAround, isDialog } from '../session/surroundings.ts'

/**
 * Whether a page that somebody acted on has given way to one that first wants to know who they are: by a password, or by a name or
 * a code alone at an address that is called so. A form for a new member asks for a password, too, but keeps the ways around it.
 */
export function asksToSignIn(before: PageState, now: PageReading): boolean {
  // Whoever has set a new password often signs in with that next.
  if (before.kind !== 'page' || !before.reading || secretsOn(before.reading).length > 0) return false
  const isCalledSo = !signsIn(before.url) && signsIn(now.address)
  const fields = [...now.elements.values()].filter(field => isEditable(field) && !isSearchField(field))
  if (!signInOn(now)) return isCalledSo && fields.length === 1
  const isInDialog = secretsOn(now).some(field => elementsAround(field).some(isDialog))
  return isCalledSo || isInDialog || !keepsWays(before.reading, now)
}

function signsIn(url: string): boolean {
  return SIGNS_IN.test(addressOf(url).path.flatMap(wordsOf).join(' '))
}

const SIGNS_IN = /\b(?:(?:log|sign) ?[io]n|auth\w*|sso|identity)\b/

function keepsWays(before: PageReading, now: PageReading): boolean {
  const left = waysOn(now)
  return waysOn(before).filter(url => left.includes(url)).length * 2 > waysOn(before).length
}

function waysOn({ root }: PageReading): readonly string[] {
  return linksOn(root).links.map(({ url }) => url)
}
