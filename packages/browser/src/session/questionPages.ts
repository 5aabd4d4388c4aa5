import type { SnapshotElement } from './ariaSnapshot.ts'
import type { PageReading } from './PageReading.ts'
import { isQuestion, type PagePart, partsAround } from './surroundings.ts'

/**
 * The kind of an address: "/bookings/7/delete" and "/bookings/8/delete" are of one. Nothing where it also holds parameters, by
 * which one address may do many things.
 */
export function kindOfAddress(url: string): string | undefined {
  const { origin, pathname, search } = URL.parse(url) ?? {}
  return pathname === undefined || search ? undefined : origin + pathname.replace(/[^/]*\d[^/]*/g, '0')
}

/**
 * Whether a page only asks whether that shall be done which its address says: it holds a form for the same address, with nothing
 * to fill in. Where that was done already, the others of a list can be done next.
 */
export function isQuestionPage(url: string, { asksItself, elements }: PageReading): boolean {
  const kind = kindOfAddress(url)
  const isOfKind = (link: string | null) =>
    link !== null && !link.startsWith('#') && kindOfAddress(URL.parse(link, url)?.href ?? '') === kind
  return asksItself && kind !== undefined && ![...elements.values()].some(each => isOfKind(each.url))
}

/** The part of such a page that asks, around a button there. */
export function partAsking(pressed: SnapshotElement, reading: PageReading): PagePart | undefined {
  if (!isQuestionPage(reading.address, reading)) return undefined
  return [...partsAround(pressed)].find(({ text }) => isQuestion(text))
}

/** What the thing is called whose number stands in an address: "booking" in "/bookings/7/delete". */
export function kindOfThing(url: string): readonly string[] {
  const [, word = ''] = /.*\/(\p{L}+)\/[^/]*\d/u.exec(URL.parse(url)?.pathname ?? '') ?? []
  return word ? [word, word.replace(/ies$/, 'y'), word.replace(/e?s$/, ''), word.replace(/s$/, '')] : []
}
