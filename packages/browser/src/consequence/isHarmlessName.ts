import { deedsOf } from './commands.ts'
import { isDate } from './dates.ts'
import { withoutDrawnSigns } from './drawnWords.ts'
import { wordsOf as commandWords } from './linkAddress.ts'
import { lookedUpOnce } from './lookedUpOnce.ts'
import {
  type Matcher,
  normalizeLabel,
  partsBetween,
  phrasesOf,
  widePhrase,
  withoutShortcut,
  withoutSigns,
} from './phrases.ts'
import { GRAVE, LANGUAGES, MADE_AT_ONCE, wordsOf } from './words/index.ts'

/** Numbers, as of a day or a page, single letters, signs that only lead somewhere, and the dots of a menu. */
const HARMLESS_SIGN =
  /^(?:(?!x$)[\p{sc=Latin}\p{sc=Greek}\p{sc=Cyrillic}]|[\p{N}\s.,:/–—-]+|[\s‹›«»<>←→▸▾◂+−–☰🔍-]+|[\s.…⋯⋮•·]+)$/iu

/** What stands in them is the title of something: "Edit “Pay the movers”". */
export const QUOTED = /“[^”]*”|„[^“”]*[“”]|«[^»]*»|「[^」]*」|"[^"]*"/gu

/** Join names as an "and" does: "Select & book". */
const JOINING_SIGN = /[&＆;|、]|\s[+/]\s/u

/** Whether a button, menu item or link of this name is known to have no consequences. */
export const isHarmlessName = lookedUpOnce(isHarmless)

/** "Copy" takes a text along, or makes a second table, and "Write" opens a letter, or writes what was ticked. */
export function mayMake(label: string): boolean {
  const deeds = commandWords(label).flatMap(deedsOf)
  return deeds.some(({ cls, asLink, sent }) => cls && asLink === 'unknown' && /^(?:does|keeps)$/.test(sent))
}

/** "Add" beside "Ben wants to share a folder with you. Add it?" has a form to be filled in first. */
export function opensForm(name: string): boolean {
  return deedsOf(commandWords(name)[0] ?? '').some(
    ({ asLink, needsValue }) => asLink === 'adds' || needsValue,
  )
}

function isHarmless(given: string): boolean {
  const name = withoutDrawnSigns(given)
  if (HARMLESS_SIGN.test(name)) return true
  const command = name.replace(QUOTED, '').trim()
  const label = withoutSigns(normalizeLabel(command))
  if (!label || isLong(label)) return false
  const parts = withoutShortcut(command).split(JOINING_SIGN)
  return parts.every(part => isKnown(withoutSigns(normalizeLabel(part)))) || isLanguage(name) || isDate(name)
}

/** The sentence on a button that stands alone says what it does. */
function isLong(label: string): boolean {
  return label.split(' ').length > 9
}

/** What a page can be read in, as each calls itself. */
const LANGUAGE_NAMES = `
  english, deutsch, français, español, castellano, italiano, português, nederlands, polski, ελληνικά, русский, türkçe,
  中文, 简体中文, 繁體中文, 日本語, 한국어, čeština, slovenčina, slovenščina, magyar, română, български, hrvatski, srpski,
  српски, bosanski, shqip, українська, беларуская, lietuvių, latviešu, eesti, suomi, svenska, norsk, norsk bokmål,
  nynorsk, dansk, íslenska, gaeilge, cymraeg, català, galego, euskara, العربية, עברית, فارسی, हिन्दी, বাংলা, ไทย,
  tiếng việt, bahasa indonesia, bahasa melayu, filipino, kiswahili, afrikaans,
  en, de, fr, es, it, pt, nl, pl, el, ru, tr, zh
`

/** "Português (Brasil)". */
function isLanguage(name: string): boolean {
  languages ??= new Set(phrasesOf(LANGUAGE_NAMES))
  return languages.has(normalizeLabel(name.replace(/\([^()]*\)/, '')))
}

let languages: ReadonlySet<string> | undefined

/** What people sign in by. */
const ACCOUNTS = `
  email, e-mail, mail, google, apple, facebook, microsoft, github, gitlab, linkedin, amazon, yahoo, discord, slack, sso, passkey
`

interface KnownNames {
  readonly whole: ReadonlySet<string>
  readonly languages: readonly KnownLanguage[]
}

interface KnownLanguage {
  /** By its phrases with "…". */
  readonly knows: Matcher
  readonly partsOf: (label: string) => readonly string[]
}

let known: KnownNames | undefined

/**
 * Whether a name has no consequences in any part of it. A language that knows "Choose and reserve" by its beginning has to
 * know the rest, too, even when another takes it for one name.
 */
function isKnown(label: string): boolean {
  known ??= readNames()
  const { whole, languages } = known
  if (MADE_AT_ONCE(label)) return false
  if (whole.has(label)) return true
  if (GRAVE(label)) return false
  const verdicts = languages.map(({ knows, partsOf }) => ({
    isMeant: knows(label),
    isHarmless: partsOf(label).every(part => whole.has(part) || knows(part)),
  }))
  return (
    verdicts.some(({ isHarmless }) => isHarmless) &&
    verdicts.every(({ isMeant, isHarmless }) => isHarmless || !isMeant)
  )
}

/** At first use, which takes a few milliseconds. */
function readNames(): KnownNames {
  const accounts = wholeIn(phrasesOf(ACCOUNTS))
  const languages = Object.values(LANGUAGES).map(({ locale, joints, harmless, signIns, leaves, next }) => {
    const phrases = phrasesOf(`${harmless}, ${leaves}, ${next}`)
    const things = wholeIn(phrases)
    const wide = phrases
      .filter(isWide)
      .map(phrase => (phrase.includes('*') ? phraseOn(things, phrase) : widePhrase(phrase)))
    wide.push(...phrasesOf(signIns).map(phrase => phraseOn(accounts, phrase)))
    const knows = (label: string) => wide.some(matches => matches(label))
    return { knows: locale === 'zh' ? withoutKana(knows) : knows, partsOf: partsBetween(joints) }
  })
  return {
    whole: wholeIn(
      phrasesOf(
        wordsOf(({ harmless, leaves, next, variants }) => `${harmless}, ${leaves}, ${next}, ${variants}`),
      ),
    ),
    languages,
  }
}

function wholeIn(phrases: readonly string[]): ReadonlySet<string> {
  return new Set(phrases.filter(phrase => !isWide(phrase)).map(withoutSigns))
}

function isWide(phrase: string): boolean {
  return /[…*]/.test(phrase)
}

/** Whether a name does something harmless with a thing of the list: "Open the menu", but not "Open the door". */
function phraseOn(things: ReadonlySet<string>, phrase: string): Matcher {
  const [start = '', end = ''] = phrase.split('*')
  const fits = widePhrase(`${start}…${end}`)
  return label => {
    if (!fits(label)) return false
    const thing = label.slice(start.length, Math.max(start.length, label.length - end.length)).trim()
    const withoutArticle = thing.replace(/^(?:\p{L}{1,3}[ ’'])+/u, '')
    return !thing || things.has(thing) || things.has(withoutArticle)
  }
}

/** Japanese uses Chinese signs in other ways. */
function withoutKana(matches: Matcher): Matcher {
  return label => matches(label) && !/[\p{sc=Hiragana}\p{sc=Katakana}]/u.test(label)
}
