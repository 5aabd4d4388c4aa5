import { isDate } from './dates.ts'
import { COLOURS_AND_SIZES, HARMLESS_NAMES, LANGUAGE_NAMES } from './harmlessNames.ts'
import { type Matcher, normalizeLabel, phrasesOf, widePhrase, withoutSigns } from './phrases.ts'
import { firstIn } from './verdict.ts'
import { BUTTON_VOCABULARY, COMMAND, GRAVE } from './vocabulary.ts'

/** Numbers, as of a day or a page, single letters, signs that only lead somewhere, and the dots of a menu. */
const HARMLESS_SIGN =
  /^(?:(?!x$)[\p{sc=Latin}\p{sc=Greek}\p{sc=Cyrillic}]|[\p{N}\s.,:]+|[\s‹›«»←→↑↓+−–☰🔍]+|[\s.…⋯⋮•·]+)$/iu

/** At the end of a name, the keys that do the same: "Bold (Ctrl+B)". */
const SHORTCUT = /[([](?:(?:ctrl|control|strg|alt|shift|cmd|⌘|⌥|⇧)[\s+]*)*[^\s)\]]{1,2}[)\]]$/i

/** Join two names into one: "Choose and reserve". */
const JOINTS = / (?:and|und|et|y|e|en|i|και|и|ve|&|\+) |并且?|&/u

/** Whether a button, menu item or link of this name is known to have no consequences. */
export function isHarmlessName(name: string): boolean {
  if (HARMLESS_SIGN.test(name)) return true
  const label = withoutSigns(normalizeLabel(name.trim().replace(SHORTCUT, '')))
  if (!label || isLong(label)) return false
  if (isDate(name) || isLanguage(name)) return true
  const [, ...later] = label.split(JOINTS)
  return (
    isKnown(label) &&
    !later.some(part => !isKnown(part) && (COMMAND(part) || firstIn(BUTTON_VOCABULARY, part).length > 0))
  )
}

/** The sentence on a button that stands alone says what it does. */
function isLong(label: string): boolean {
  return label.split(' ').length > 9
}

/** "Português (Brasil)". */
function isLanguage(name: string): boolean {
  languages ??= new Set(phrasesOf(LANGUAGE_NAMES))
  return languages.has(normalizeLabel(name.replace(/\([^()]*\)/, '')))
}

function isKnown(label: string): boolean {
  lists ??= readLists()
  return lists.whole.has(label) || (!GRAVE(label) && lists.wide.some(matches => matches(label)))
}

let languages: ReadonlySet<string> | undefined
let lists: { readonly whole: ReadonlySet<string>; readonly wide: readonly Matcher[] } | undefined

/** At first use, which takes a few milliseconds. */
function readLists(): NonNullable<typeof lists> {
  const whole = new Set<string>()
  const wide: Matcher[] = []
  for (const [language, list] of Object.entries({ ...HARMLESS_NAMES, COLOURS_AND_SIZES })) {
    for (const phrase of phrasesOf(list)) {
      if (!phrase.includes('…')) whole.add(withoutSigns(phrase))
      else wide.push(language === 'Chinese' ? withoutKana(widePhrase(phrase)) : widePhrase(phrase))
    }
  }
  return { whole, wide }
}

/** Japanese uses Chinese signs in other ways. */
function withoutKana(matches: Matcher): Matcher {
  return label => matches(label) && !/[\p{sc=Hiragana}\p{sc=Katakana}]/u.test(label)
}
