/** A field's value in the form in which the field takes it, or an example of that form. */
export type FieldValue =
  { readonly ok: true; readonly value: string } | { readonly ok: false; readonly example: string }

/** The kinds of fields that take a value only in one form, each with an example. */
const EXAMPLES: Readonly<Record<string, string>> = {
  date: '2027-01-31',
  time: '14:30',
  'datetime-local': '2027-01-31T14:30',
  month: '2027-01',
  week: '2027-W05',
  color: '#0088ff',
  number: '1234.5',
}

/**
 * Writes dates, times and numbers as their fields want them. "05/06/2027" is another day elsewhere, and "1,000" another
 * number, so they aren't guessed.
 */
export function asFieldTakes(flags: readonly string[], text: string): FieldValue {
  const kind = flags.find(flag => flag in EXAMPLES)
  const given = text.trim()
  if (kind === undefined || !given) return { ok: true, value: text }
  const value = READERS[kind]?.(given) ?? given
  return PATTERNS[kind]?.test(value) ? { ok: true, value } : { ok: false, example: EXAMPLES[kind] ?? '' }
}

const PATTERNS: Readonly<Record<string, RegExp>> = {
  date: /^\d{4}-\d\d-\d\d$/,
  time: /^\d\d:\d\d(?::\d\d)?$/,
  'datetime-local': /^\d{4}-\d\d-\d\dT\d\d:\d\d(?::\d\d)?$/,
  month: /^\d{4}-\d\d$/,
  week: /^\d{4}-W\d\d$/,
  color: /^#[\da-f]{6}$/i,
  // Whoever writes "1.000" may mean a thousand.
  number: /^(?!-?[1-9]\d{0,2}\.\d\d0$)-?(?:\d+(?:\.\d+)?|\.\d+)(?:e[+-]?\d+)?$/i,
}

const READERS: Readonly<Record<string, (text: string) => string | undefined>> = {
  date: readDate,
  time: readTime,
  number: readNumber,
  'datetime-local': text => {
    const [, day = '', time = ''] =
      /^(.*?\d{2,4})[T,\s]+(\d{1,2}[:.]\d\d.*|\d{1,2}\s?[ap]\.?m.*)$/i.exec(text) ?? []
    const [date, clock] = [readDate(day), readTime(time)]
    return date && clock && `${date}T${clock}`
  },
  month: text => {
    const [, month = '', year = ''] = /^(\d{1,2})[./-](\d{4})$/.exec(text) ?? []
    return month ? `${year}-${month.padStart(2, '0')}` : readDate(`1 ${text}`)?.slice(0, 7)
  },
}

/** "12,50", "1.234,50", "1 234" */
function readNumber(text: string): string {
  const [, whole = '', , part = ''] = GROUPED.exec(text) ?? []
  if (!whole) return text.replace(',', '.')
  return /^-?\d+[.,]\d{3}$/.test(text) ? text : whole.replace(/[^\d-]/g, '') + (part && `.${part}`)
}

const GROUPED = /^(-?[1-9]\d{0,2}([.,\s’'])\d{3}(?:\2\d{3})*)(?:(?!\2)[.,](\d+))?$/

/** "31.1.2027", "31/01/2027", "January 31, 2027" */
function readDate(text: string): string | undefined {
  if (/^\d{4}-\d\d-\d\d$/.test(text)) return text
  const [, year, month = '', day = ''] = /^(\d{4})[./-](\d{1,2})[./-](\d{1,2})\.?$/.exec(text) ?? []
  if (year) return dateOf(year, month, day)
  const [, first = '', sign, second = '', last = ''] =
    /^(\d{1,2})([./-])\s?(\d{1,2})[./-]\s?(\d{4})$/.exec(text) ?? []
  if (sign) {
    if (sign === '.' || Number(first) > 12) return dateOf(last, second, first)
    return Number(second) > 12 || first === second ? dateOf(last, first, second) : undefined
  }
  if (!/[a-z]{3}/i.test(text) || !/\d{4}/.test(text)) return undefined
  const date = new Date(text.replace(/(?<=\d)(?:st|nd|rd|th)\b/i, ''))
  if (Number.isNaN(date.getTime())) return undefined
  return dateOf(String(date.getFullYear()), String(date.getMonth() + 1), String(date.getDate()))
}

function dateOf(year: string, month: string, day: string): string {
  return `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`
}

/** "9:30", "2.30 pm", "14.30 Uhr" */
function readTime(text: string): string | undefined {
  const [, hours, minutes = '00', seconds, half] =
    /^(\d{1,2})(?:[:.h](\d\d))?(?::(\d\d))?\s?([ap]\.?m\.?|uhr)?$/i.exec(text) ?? []
  if (hours === undefined) return undefined
  const isAfternoon = /^p/i.test(half ?? '')
  const hour = /^[ap]/i.test(half ?? '') ? (Number(hours) % 12) + (isAfternoon ? 12 : 0) : Number(hours)
  return [String(hour).padStart(2, '0'), minutes, seconds].filter(Boolean).join(':')
}
