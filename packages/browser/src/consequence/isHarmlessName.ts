import { HARMLESS_NAMES } from './harmlessNames.ts'
import { type Matcher, normalizeLabel, phrasesOf, withoutSigns } from './phrases.ts'
import { GRAVE } from './vocabulary.ts'

/** Numbers, as of a day or a page, and signs that only lead somewhere. */
const HARMLESS_SIGN = /^(?:[\p{N}\s.,:]+|[\s‹›«»←→↑↓+−–☰🔍]+)$/u

/** Whether a button, menu item or link of this name is known to have no consequences. */
export function isHarmlessName(name: string): boolean {
  if (HARMLESS_SIGN.test(name)) return true
  const label = withoutSigns(normalizeLabel(name))
  if (!label) return false
  lists ??= readLists()
  if (lists.whole.has(label)) return true
  return !GRAVE(label) && (isContent(label) || lists.wide.some(matches => matches(label)))
}

/** So long a name is the row of a mail, say. */
export function isContent(label: string): boolean {
  return label.split(' ').length > 9
}

let lists: { readonly whole: ReadonlySet<string>; readonly wide: readonly Matcher[] } | undefined

/** At first use, which takes a few milliseconds. */
function readLists(): NonNullable<typeof lists> {
  const whole = new Set<string>()
  const wide: Matcher[] = []
  for (const [language, list] of Object.entries(HARMLESS_NAMES)) {
    for (const phrase of phrasesOf(list)) {
      if (!phrase.includes('…')) whole.add(withoutSigns(phrase))
      else wide.push(language === 'Chinese' ? withoutKana(wideMatcher(phrase)) : wideMatcher(phrase))
    }
  }
  return { whole, wide }
}

/** With a blank beside it, "…" stands for whole words, and also for none. */
function wideMatcher(phrase: string): Matcher {
  const [start = '', ...more] = phrase.split('…')
  const end = more.pop() ?? ''
  return label =>
    `${label} `.startsWith(start) &&
    ` ${label}`.endsWith(end) &&
    more.every(part => ` ${label} `.includes(part))
}

/** Japanese uses Chinese signs in other ways. */
function withoutKana(matches: Matcher): Matcher {
  return label => matches(label) && !/[\p{sc=Hiragana}\p{sc=Katakana}]/u.test(label)
}
