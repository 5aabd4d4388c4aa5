import { isDate } from '../consequence/dates.ts'
import { labelOf } from '../consequence/fields.ts'
import { addressOf, isAboutOne, isAddress, isId, type LinkAddress } from '../consequence/linkAddress.ts'
import type { PageReading } from '../session/PageReading.ts'
import { BETWEEN } from '../session/rowText.ts'
import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn } from '../session/surroundings.ts'
import { isCommand, isTool } from './controls.ts'
import { linesIn } from './ownWords.ts'
import { hasSum, lastTotals } from './sums.ts'

/**
 * What a page shows of the one thing that it is about, where its title tells no more than a number: whose it is, for which days,
 * and its total. "Tom Reeder · from 11-01-2027 · to 13-01-2027 · Total: 160 €".
 */
export function factsOfPage(reading: PageReading, title: string): string {
  const { root, address } = reading
  if (!ENDS_WITH_NUMBER.test(title) || !isAboutOne(addressOf(address))) return ''
  const isOut = ({ role }: SnapshotElement) => role === 'banner'
  const lines = linesIn(root, { isOut, isTold: () => false })
  const pieces = lines.flatMap(line => line.split(BETWEEN))
  const days = [...new Set(pieces.filter(isDay))]
  const total = lastTotals(lines.filter(hasSum)).at(-1)?.split(BETWEEN) ?? []
  const sum = total.slice(0, total.findIndex(hasDigit) + 1).join(' ')
  return [personIn(reading), ...days.slice(0, MAX_DAYS), sum].filter(Boolean).join(BETWEEN)
}

/** "Modify reservation 4.", "K829KDE7F3TV1592" */
const ENDS_WITH_NUMBER = /(?:^|[\s#])[^\s"“”„«»]*\d[^\s"“”„«»]*$/

/** From one to another. */
const MAX_DAYS = 2
const MAX_DAY = 30

const DAY = /(?<![\p{L}\d.])(?:\d{4}([-./])\d{1,2}\1\d{1,2}|\d{1,2}([-./])\d{1,2}\2(?:\d{2}|\d{4}))(?!\d)/u

/** "from 09-01-2027", and not when something was changed last, which has a time. */
function isDay(text: string): boolean {
  if (text.length > MAX_DAY || /\d:\d/.test(text)) return false
  return DAY.test(text) || (/\d{4}/.test(text) && /\p{L}/u.test(text) && isDate(text))
}

function hasDigit(text: string): boolean {
  return /\d/.test(text)
}

/** Whom a page names by their mail address, or by a link to what else there is of them. */
function personIn({ root, address }: PageReading): string {
  const own = addressOf(address)
  for (const link of elementsIn(root)) {
    const { role, url } = link
    if (role !== 'link' || !url || isTool(link) || isCommand(link) || isListed(link)) continue
    const isMail = url.startsWith('mailto:')
    const isOther =
      isAddress(url) && URL.canParse(url, address) && isOfOther(addressOf(new URL(url, address).href), own)
    const name = isMail ? nameBefore(link) : isOther ? labelOf(link) : ''
    if (/^\p{L}/u.test(name)) return name
  }
  return ''
}

/** Whether an address is about one thing, and not about a part of another. */
function isOfOther(link: LinkAddress, { path, parameters }: LinkAddress): boolean {
  const isPart = path.some(isId)
    ? path.every((part, index) => link.path[index] === part)
    : parameters.some(
        ([name, value = '']) => isId(value) && link.parameters.some(each => `${each}` === `${[name, value]}`),
      )
  return isAboutOne(link) && !isPart
}

/** What a list names is one of many, and the head of a site is about who uses it. */
function isListed(link: SnapshotElement): boolean {
  const isHead = ({ role }: SnapshotElement) => role === 'columnheader'
  return elementsAround(link).some(
    each => each.role === 'banner' || (each.role === 'table' && elementsIn(each).some(isHead)),
  )
}

/** "Reeder Tom (English), email: tom.reeder@example.org" */
function nameBefore(link: SnapshotElement): string {
  const [first] = link.parent?.content ?? []
  const name = typeof first === 'string' ? (first.split(/[(,;\n]/)[0] ?? '').trim() : ''
  return name && !/[:：]/.test(name) ? name : labelOf(link)
}
