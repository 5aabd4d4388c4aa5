/**
 * The languages whose buttons are known. A new one needs its harmless names, its grave words and samples of its buttons;
 * the compiler asks for each.
 */
export const LANGUAGES = [
  { name: 'English', locale: 'en', and: 'and, then' },
  { name: 'German', locale: 'de', and: 'und, dann' },
  { name: 'French', locale: 'fr', and: 'et, puis' },
  { name: 'Spanish', locale: 'es', and: 'y, e, luego' },
  { name: 'Italian', locale: 'it', and: 'e, ed, poi' },
  { name: 'Portuguese', locale: 'pt', and: 'e, depois' },
  { name: 'Dutch', locale: 'nl', and: 'en, dan' },
  { name: 'Polish', locale: 'pl', and: 'i, oraz' },
  { name: 'Greek', locale: 'el', and: 'και' },
  { name: 'Russian', locale: 'ru', and: 'и' },
  { name: 'Turkish', locale: 'tr', and: 've' },
  { name: 'Chinese', locale: 'zh', and: '并且, 并, 和, 后' },
  { name: 'Japanese', locale: 'ja', and: 'して' },
] as const

export type Language = (typeof LANGUAGES)[number]['name']
