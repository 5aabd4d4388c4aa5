import { normalizeLabel } from './phrases.ts'
import { LANGUAGES } from './words/index.ts'

const LOCALES = Object.values(LANGUAGES).map(({ locale }) => locale)

const FORMATS: readonly Intl.DateTimeFormatOptions[] = [
  { dateStyle: 'full', timeZone: 'UTC' },
  { weekday: 'short', month: 'short', hour: 'numeric', hour12: true, timeZone: 'UTC' },
]

/** Together they are in every month, on every day of the week, and in both halves of a day. */
const TIMES = Array.from({ length: 28 }, (_, index) => Date.UTC(2027, 0, 1 + index * 13, (index % 2) * 12))

const UNITS = ['day', 'week', 'month', 'year'] as const

let words: ReadonlySet<string> | undefined
let spans: ReadonlySet<string> | undefined

/** The months, the days of the week, and what stands beside a time. */
export function isDateWord(word: string): boolean {
  words ??= new Set(['uhr', 'h', '年', '月', '日', '時', '时', '分', ...writtenWords()])
  return words.has(normalizeLabel(word))
}

/** "Friday, 15 January 2027", "10:30 AM" or "last month": what a calendar shows, or a time to choose. */
export function isDate(name: string): boolean {
  if (/\p{N}/u.test(name)) return wordsOf(name).every(isDateWord)
  spans ??= new Set(LOCALES.flatMap(spansIn).map(normalizeLabel))
  return spans.has(normalizeLabel(name))
}

/** From yesterday to next year. */
function spansIn(locale: string): readonly string[] {
  const format = new Intl.RelativeTimeFormat(locale, { numeric: 'auto' })
  return [-1, 0, 1].flatMap(distance => UNITS.map(unit => format.format(distance, unit)))
}

function writtenWords(): readonly string[] {
  const formats = LOCALES.flatMap(locale => FORMATS.map(format => new Intl.DateTimeFormat(locale, format)))
  const texts = formats.flatMap(format => TIMES.map(time => format.format(time)))
  return texts.flatMap(wordsOf).map(normalizeLabel)
}

function wordsOf(text: string): readonly string[] {
  return text.match(/[\p{L}\p{M}]+/gu) ?? []
}
