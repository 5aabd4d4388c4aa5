import { shownText } from '../session/ariaSnapshot.ts'
import type { PageReading } from '../session/PageReading.ts'
import { elementsAround, elementsIn, isDialog } from '../session/surroundings.ts'

/**
 * What a page says in a message or asks in a dialog since a step, such as "Saved", or that somebody has been signed out. A press by
 * itself succeeds either way.
 */
export function saidSince(before: PageReading | null | undefined, now: PageReading): string {
  const known = before ? messagesOn(before) : []
  return messagesOn(now)
    .filter(text => text && !known.includes(text))
    .join('\n')
}

const MAX_MESSAGE = 300

function messagesOn({ root }: PageReading): readonly string[] {
  return elementsIn(root)
    .filter(each => isMessage(each) && ![...elementsAround(each)].some(isMessage))
    .map(each => shownText(each, MAX_MESSAGE))
}

function isMessage(element: Parameters<typeof isDialog>[0]): boolean {
  return element.role === 'alert' || element.role === 'status' || isDialog(element)
}
