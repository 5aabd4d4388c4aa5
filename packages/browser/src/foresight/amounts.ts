import type { ApprovalDetail } from '@velmora/core/types'
import { FIELD_ROLES, isAction, type SnapshotElement } from '../session/ariaSnapshot.ts'
import { elementsAround } from '../session/surroundings.ts'

const CODES = Intl.supportedValuesOf('currency').join('|')
const SIGN = `(?:\\p{Sc}|(?<!\\p{L})(?:${CODES}|kr|zł|Kč|Ft|lei|лв|руб|Fr)(?!\\p{L})\\.?)`
const NUMBER = String.raw`\d[\d.,'’\s]*`
/** "€25.00", "1 000,00 €", "CHF 12.-", "-€5.00". */
const AMOUNT = `(?:${SIGN}\\s?[-−]?\\s?${NUMBER}|${NUMBER}[-–]?\\s?${SIGN})`
const AMOUNTS = new RegExp(AMOUNT, 'gu')
/** "Total: 28.50 €" */
const WITH_LABEL = new RegExp(`^(.*\\p{L}.*?)[\\s:]*([-−]?\\s?${AMOUNT})$`, 'su')

const MAX_AMOUNTS = 12

/** The sums of money that stand nearest to an element, each with what the page says before it. */
export function amountsAround(element: SnapshotElement): readonly ApprovalDetail[] {
  for (const each of elementsAround(element)) {
    const amounts: ApprovalDetail[] = []
    addAmounts(each, amounts)
    // The total comes last.
    if (amounts.length > 0) return amounts.slice(-MAX_AMOUNTS)
  }
  return []
}

/** Gives the words that no amount has claimed: they belong to one further out, or to none. */
function addAmounts({ content }: SnapshotElement, found: ApprovalDetail[]): string {
  let said = ''
  for (const part of content) {
    const text = typeof part === 'string' ? part.trim() : wordsOf(part, found)
    const [, label = '', value = ''] = WITH_LABEL.exec(text) ?? []
    if (value) found.push({ label, value })
    else if (isAmount(text) && hasWords(said)) {
      found.push({ label: said, value: text })
      said = ''
    } else if (!said.includes(text)) {
      said = `${said} ${text}`.trim()
    }
  }
  return said
}

function wordsOf(element: SnapshotElement, found: ApprovalDetail[]): string {
  if (element.role === 'img') return ''
  const isControl = FIELD_ROLES.has(element.role) || (isAction(element) && element.role !== 'link')
  return isControl ? '' : addAmounts(element, found) || element.name
}

function isAmount(text: string): boolean {
  const rest = text.replace(AMOUNTS, '')
  return rest !== text && !hasWords(rest)
}

function hasWords(text: string): boolean {
  return /\p{L}/u.test(text)
}
