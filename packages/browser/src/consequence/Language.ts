/**
 * The languages whose buttons are known, with the words that join two names into one: "Choose and reserve". A new one needs
 * its harmless names, its grave words and samples of its buttons, too; the compiler asks for each.
 */
export const LANGUAGES = [
  { name: 'English', locale: 'en', joints: 'and, or, then' },
  { name: 'German', locale: 'de', joints: 'und, oder, dann' },
  { name: 'French', locale: 'fr', joints: 'et, ou, puis' },
  { name: 'Spanish', locale: 'es', joints: 'y, e, luego' },
  { name: 'Italian', locale: 'it', joints: 'e, ed, poi' },
  { name: 'Portuguese', locale: 'pt', joints: 'e, depois' },
  { name: 'Dutch', locale: 'nl', joints: 'en, dan' },
  { name: 'Polish', locale: 'pl', joints: 'i, oraz, lub' },
  { name: 'Greek', locale: 'el', joints: 'και, ή' },
  { name: 'Russian', locale: 'ru', joints: 'и, или' },
  { name: 'Turkish', locale: 'tr', joints: 've, veya' },
  { name: 'Chinese', locale: 'zh', joints: '并且, 并, 和, 后, 或' },
  { name: 'Japanese', locale: 'ja', joints: 'して, または' },
] as const

export type Language = (typeof LANGUAGES)[number]['name']
