import { isAdded, type Parameter, PROGRAM, wordsOf } from '../consequence/linkAddress.ts'
import { isPlace, sayingOf } from '../consequence/toldCommands.ts'
import { REASONS } from '../consequence/verdict.ts'
import type { KnownPress } from './KnownPresses.ts'
import type { JudgedRequest, SentRequest } from './SentRequest.ts'

/**
 * Whether a press only has done what the user agreed to with the one before, and what its page showed first: "Replace" brings the
 * same to the same address as "Go" did, and "replace=true". Without more, it would do it a second time.
 */
export function carriesOut(
  { request, verdict }: Pick<JudgedRequest, 'request' | 'verdict'>,
  { told }: Pick<KnownPress, 'told'>,
  before: Pick<KnownPress, 'told' | 'sentAgreed'> | undefined,
): boolean {
  const name = wordsOf(told?.name ?? '')
  // "Pay" may show the price only then.
  if (!before || name.length === 0 || verdict.reason !== REASONS.unsure) return false
  const buttons = [told?.name, before.told?.name]
  const given = givenBy(request, buttons)
  return before.sentAgreed.some(each => {
    const shown = givenBy(each, buttons).map(([, value]) => value)
    const more = given.filter(([, value]) => !shown.includes(value))
    return (
      each.url === request.url &&
      name.every(word => wordsOf(each.url).includes(word)) &&
      shown.every(value => given.some(other => other[1] === value)) &&
      more.length > 0 &&
      more.every(([called, value]) => value === 'true' && wordsOf(called).join() === name.join())
    )
  })
}

/** What a form brings beside the button that sends it, and beside what each request of its page does. */
function givenBy(request: SentRequest, buttons: readonly (string | undefined)[]): readonly Parameter[] {
  const isMeant = (each: Parameter) => {
    const [called, value = ''] = each
    const isBack = PROGRAM.test(value.replace(/\?.*/s, ''))
    return value !== '' && !isBack && !isAdded(each) && !isPlace(called) && !buttons.includes(value)
  }
  return sayingOf(request).brought.filter(isMeant)
}
