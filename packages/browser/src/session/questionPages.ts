import { headingsIn, labelOf } from '../consequence/fields.ts'
import { plainWords } from '../consequence/phrases.ts'
import { isWayOut } from './callsOff.ts'
import { isQuestion } from './isQuestion.ts'
import type { PageReading } from './PageReading.ts'
import { type PagePart, partOf, partsAround } from './partsAround.ts'
import { isSaidBy } from './rowText.ts'
import { isOn, isOnOrOff, type SnapshotElement, shownText } from './SnapshotElement.ts'
import { elementsAround, elementsIn } from './surroundings.ts'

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

/** What a part of a page says, line by line. What it is about may be a link. */
export function saidIn({ text, actions }: PagePart): readonly string[] {
  const isTold = (each: SnapshotElement) =>
    each.role === 'link' &&
    !isWayOut(each) &&
    !elementsAround(each).some(({ role }) => role === 'navigation' || role === 'banner')
  // "Modal dialog" is for those who can't see it.
  const lines = text.split('\n').filter(line => !/^(?:modal )?dialog$/i.test(line))
  return [...lines, ...actions.filter(isTold).map(labelOf)]
}

/**
 * What a page asks without a list of what goes along that holds nothing but the things themselves: "Members: 1", "Member: Clara".
 */
export function withoutOwnList(
  lines: readonly string[],
  { element }: PagePart,
  things: readonly string[],
): readonly string[] {
  const { question, listed } = listAnnounced(lines, elementsIn(element))
  if (listed.length === 0) return lines
  const told = things.toSorted((a, b) => b.length - a.length)
  const isAbout = (line: string) => told.some(thing => isSaidBy(line, thing))
  // A link is a line of its own, too.
  const isWhole = (line: string) => !listed.some(other => other !== line && isSaidBy(other, line))
  // What several items begin with, a part says only once.
  const items = elementsIn(element).filter(({ role }) => role === 'listitem')
  const named = items.filter(item => isAbout(shownText(item))).length
  const count = String(named || listed.filter(line => isAbout(line) && isWhole(line)).length)
  const singular = (word: string) => word.replace(/s$/, '')
  const [asked = ''] = question.split(/[?？]/)
  const kinds = new Set(plainWords(asked).split(' ').map(singular))
  const isOwn = (line: string) => {
    const rest = told.reduce((text, thing) => text.replaceAll(thing, ' '), line)
    const words = plainWords(rest).split(' ')
    return words.every(word => ['', count].includes(word) || kinds.has(singular(word)))
  }
  return listed.every(isOwn) ? [...lines.slice(0, lines.indexOf(question)), `${asked}?`] : lines
}

/** What a question announces, but for the headings between: "These go along with it:" */
export function listAnnounced(lines: readonly string[], elements: readonly SnapshotElement[]) {
  const start = lines.findIndex(line => isQuestion(line) && /[:：]$/.test(line))
  const [question = '', ...below] = start < 0 ? [] : lines.slice(start)
  const heads = headingsIn(elements)
  return { question, listed: below.filter(line => !heads.has(line)) }
}

/** All that a page says and didn't say before it asked, with the fields that it hadn't, or that stand in the question. */
export function newOn(now: PageReading, before: PageReading, asking: PagePart) {
  const [known, part] = [partOf(before.root), partOf(now.root)]
  const knownLike = (field: SnapshotElement) => known.fields.find(each => labelOf(each) === labelOf(field))
  // A box that stands as it did beside the button goes along with that: "Without a welcome mail".
  const isSame = (field: SnapshotElement) => {
    const before = knownLike(field)
    return before !== undefined && isOnOrOff(field) && isOn(field) === isOn(before)
  }
  const isNew = (field: SnapshotElement) =>
    !knownLike(field) || (asking.fields.includes(field) && !isSame(field))
  const fields = part.fields.filter(isNew)
  // The text beside a box may be "(delete permanently)".
  const said = new Set([...saidIn(known), ...part.fields.map(labelOf)].map(plainWords))
  // The path to a page asks nothing: "Home › Bookings › Delete".
  const paths = elementsIn(now.root).filter(({ role }) => role === 'navigation')
  const inPaths = paths.map(path => plainWords(shownText(path, Number.POSITIVE_INFINITY)))
  const isPath = (line: string) => inPaths.some(path => isSaidBy(path, plainWords(line)))
  return { lines: saidIn(part).filter(line => !said.has(plainWords(line)) && !isPath(line)), fields }
}

/** What the thing is called whose number stands in an address: "booking" in "/bookings/7/delete". */
export function kindOfThing(url: string): readonly string[] {
  const [, word = ''] = /.*\/(\p{L}+)\/[^/]*\d/u.exec(URL.parse(url)?.pathname ?? '') ?? []
  return word ? [word, word.replace(/ies$/, 'y'), word.replace(/e?s$/, ''), word.replace(/s$/, '')] : []
}
