import { TOTAL } from '../consequence/words/index.ts'

const CODES = Intl.supportedValuesOf('currency').join('|')
const WORDS =
  '[Ee]uros?|EUROS?|[Dd]ollars?|[Pp]ounds?|Rs|Rp|RM|R|kr|zł|Kč|Ft|lei|TL|Fr|лв|руб|рублей|рубля|евро|грн|ευρώ'
/** "€", "R$", "CHF", "Rs." */
const SIGN = `(?:\\p{Sc}|[元円]|(?<!\\p{L})(?:${CODES}|${WORDS})(?!\\p{L})\\.?)`
const SUM = `${SIGN}\\s?\\d[\\d.,]*|\\d[\\d.,]{0,30}[-–]?\\s?${SIGN}|\\d[.,]\\d{2}(?![\\d.,])`
const HAS_SUM = new RegExp(SUM, 'u')
/** Parts a text at each sum, and keeps that. */
export const SUMS = new RegExp(`(${SUM})`, 'u')

/** Whether a line names a sum of money, or what may be one. */
export function hasSum(line: string): boolean {
  return HAS_SUM.test(line) || isTotal(line)
}

/** "Total: 3" may count things, but nobody pays without having read it. */
export function isTotal(line: string): boolean {
  return /\d/.test(line) && TOTAL(line)
}

/** Of several totals the last, unless another is larger: below it may stand what it would be without tax. */
export function lastTotals(lines: readonly string[]): readonly string[] {
  const totals = lines.filter(isTotal)
  const amounts = totals.map(line => Math.max(...line.split(SUMS).map(part => amountIn(part) ?? 0)))
  return totals.filter(
    (_, index) => (amounts[index] ?? 0) > (amounts.at(-1) ?? 0) || index === totals.length - 1,
  )
}

/** "54.2", "54,20 €" and "$54.20" are the same. */
export function amountIn(text: string): number | null {
  const [, number = ''] = /^[^\d\p{L}]{0,3}(\d[\d.,'’\s]*)[^\d\p{L}]{0,3}$/u.exec(text) ?? []
  const [, whole = '', part = ''] = /^(.*?)(?:[.,](\d{1,2}))?$/.exec(number.trim()) ?? []
  return number ? Number(`${whole.replace(/\D/g, '')}.${part || 0}`) : null
}
