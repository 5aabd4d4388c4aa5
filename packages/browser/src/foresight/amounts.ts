import type { ApprovalDetail } from '@velmora/core/types'
import { normalizeLabel } from '../consequence/phrases.ts'
import { TOTAL } from '../consequence/words/index.ts'
import { FIELD_ROLES, isAction, type SnapshotElement } from '../session/ariaSnapshot.ts'
import { elementsAround, isDialog, partOf } from '../session/surroundings.ts'
import { isHidden } from './fieldContent.ts'

const CODES = Intl.supportedValuesOf('currency').join('|')
const WORDS =
  '[Ee]uros?|EUROS?|[Dd]ollars?|[Pp]ounds?|Rs|Rp|RM|R|kr|zł|Kč|Ft|lei|TL|Fr|лв|руб|рублей|рубля|евро|грн|ευρώ'
/** "€", "R$", "CHF", "Rs." */
const SIGN = `(?:(?:(?<!\\p{L})\\p{Lu}{1,3})?\\p{Sc}|[元円]|(?<!\\p{L})(?:${CODES}|${WORDS})(?!\\p{L})\\.?)`
/** "25", "1 000,00", "12.-". */
const NUMBER = String.raw`[-−]?\s?\d+(?:[.,'’]\d+|\s\d{3}(?!\d))*(?:[.,]?[-–])?`
/** "€25.00", "1 000,00 €", "CHF 12.-", "-€5.00". */
const AMOUNT = `(?:[-−]?${SIGN}\\s?${NUMBER}(?:\\s?${SIGN})?|${NUMBER}\\s?${SIGN})`
const AMOUNTS = new RegExp(AMOUNT, 'gu')
/** "Total: 28.50 €" */
const AFTER_LABEL = new RegExp(`^(?<label>.*?)[\\s:：]*(?<value>${AMOUNT}|${NUMBER})$`, 'su')
/** "28.50 € in total" */
const BEFORE_LABEL = new RegExp(`^(?<value>${AMOUNT}|${NUMBER})\\s*(?<label>\\p{L}.*)$`, 'su')
/** What is longer is no price with its label, and these patterns would take very long to read it. */
const MAX_LINE = 200

const MAX_AMOUNTS = 12
/** As much as is read at a glance. */
const MAX_CHARS = 400

/**
 * What a step costs, as the page says it: the sums of money that stand nearest to its button, each with its label. Where
 * none is sure to be one, a purchase may still have its price among all that has numbers.
 */
export function pricesAround(element: SnapshotElement, isPurchase: boolean): readonly ApprovalDetail[] {
  const amounts = amountsAround(element)
  if (amounts.some(isSure)) return amounts
  if (!isPurchase) return []
  const numbers = numbersAround(element)
  return numbers ? [{ label: 'The page says', value: numbers }] : amounts
}

/** "Total: 3" may count things, and "Until 31.12" is a day. */
function isSure({ label, value }: ApprovalDetail): boolean {
  return isAmount(value) || (isTotal(label) && /\D/.test(value))
}

function amountsAround(element: SnapshotElement): readonly ApprovalDetail[] {
  let nearest: readonly ApprovalDetail[] = []
  for (const each of elementsAround(element)) {
    const amounts: ApprovalDetail[] = []
    addAmounts(each, amounts)
    // The total comes last, and may stand further out than what is delivered for how much.
    if (nearest.length === 0) nearest = amounts.slice(-MAX_AMOUNTS)
    else if (amounts.some(isOfTotal)) return [...nearest, ...amounts.filter(isOfTotal).slice(-MAX_AMOUNTS)]
    if (nearest.some(isOfTotal)) break
  }
  return nearest
}

function isOfTotal({ label }: ApprovalDetail): boolean {
  return isTotal(label)
}

/** The lines with numbers in the largest part of the page around an element that isn't too long to read. */
function numbersAround(element: SnapshotElement): string {
  let found = ''
  for (const each of elementsAround(element)) {
    const lines = partOf(each).text.split('\n')
    const more = lines.filter(line => /\d/.test(line) && !found.includes(line))
    const text = [found, ...more].filter(Boolean).join('\n')
    if (found && text.length > MAX_CHARS) break
    found = text
    if (found && isDialog(each)) break
  }
  return found
}

/** Gives the words that no amount has claimed: they belong to one further out, or to none. */
function addAmounts({ content }: SnapshotElement, found: ApprovalDetail[]): string {
  let said = ''
  for (const part of content) {
    const text = typeof part === 'string' ? part.trim() : wordsOf(part, found)
    const labelled = withLabel(text)
    if (labelled) found.push(labelled)
    else if (hasWords(said) && (isAmount(text) || (isNumber(text) && isPrice(said, text)))) {
      found.push({ label: said.replace(/[\s:：]+$/, ''), value: text })
      said = ''
    } else if (!said.includes(text)) {
      said = endOf(`${said} ${text}`.trim())
    }
  }
  const labelled = withLabel(said)
  if (labelled) found.push(labelled)
  return labelled ? '' : said
}

/** What stands nearest to whatever follows. */
function endOf(text: string): string {
  return text.length > MAX_LINE ? text.slice(-MAX_LINE).replace(/^\S*\s/, '… ') : text
}

function withLabel(text: string): ApprovalDetail | undefined {
  if (text.length > MAX_LINE || !/\d/.test(text) || isAmount(text)) return undefined
  const { label = '', value = '' } = AFTER_LABEL.exec(text)?.groups ?? {}
  if (hasWords(label) && (isAmount(value) || isPrice(label, value))) return { label, value }
  const behind = BEFORE_LABEL.exec(text)?.groups ?? {}
  return behind.value && isTotal(behind.label ?? '')
    ? { label: behind.label ?? '', value: behind.value }
    : undefined
}

/** Whether a number without a sign may be money. */
function isPrice(label: string, number: string): boolean {
  return isTotal(label) || /[.,]\d{2}$/.test(number)
}

function isTotal(label: string): boolean {
  return TOTAL(normalizeLabel(label))
}

function isNumber(text: string): boolean {
  return /^[-−]?\s?\d[\d\s.,'’–-]*$/.test(text)
}

function wordsOf(element: SnapshotElement, found: ApprovalDetail[]): string {
  if (element.role === 'img' || isSaidBeside(element)) return ''
  const isControl = FIELD_ROLES.has(element.role) || (isAction(element) && element.role !== 'link')
  return isControl ? '' : addAmounts(element, found) || element.name
}

/** Many a price stands there twice: in pieces for the eye, and whole for those who listen to the page. */
function isSaidBeside(element: SnapshotElement): boolean {
  const beside = element.parent?.content ?? []
  return isHidden(element) && beside.some(part => typeof part === 'string' || !isHidden(part))
}

function isAmount(text: string): boolean {
  if (text.length > MAX_LINE || !/\d/.test(text)) return false
  const rest = text.replace(AMOUNTS, '')
  return rest !== text && !hasWords(rest)
}

function hasWords(text: string): boolean {
  return /\p{L}/u.test(text)
}
