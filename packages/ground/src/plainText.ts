/**
 * Whoever names a file or writes an address can make it look like another one: by characters that turn the direction
 * of what follows them or that nobody sees, or by a line break that begins a line of its own. Here these stand as
 * codes, as in "invoice\u202Efdp.exe".
 */
export function plainLine(text: string): string {
  return text.replace(DISGUISES, codeOf)
}

/** The same for a text, which keeps its lines, but no long gap between them. */
export function plainText(text: string): string {
  const shown = text.replace(DISGUISES, found => (/[\t\n\r]/.test(found) ? found : codeOf(found)))
  return shown.replace(GAPS, gap => (isLong(gap) ? `\n…[${gap.length} blanks]…\n` : gap))
}

interface Named<Kind> {
  readonly kind: Kind
  readonly value: string
}

/** What an action touches, as the user can judge it. */
export function plainTarget<Kind extends string>({ kind, value }: Named<Kind>): Named<Kind> {
  return { kind, value: kind === 'text' ? plainText(value) : plainLine(value) }
}

interface Labelled {
  readonly label: string
  readonly value: string
}

/** What a step would do beyond that, as the user can judge it. */
export function plainDetail<Detail extends Labelled>(detail: Detail): Detail {
  return { ...detail, label: plainLine(detail.label), value: plainText(detail.value) }
}

const GAPS = /[\s\u2800\u3164]{5,}/g

function isLong(gap: string): boolean {
  return gap.length > 100 || gap.split('\n').length > 5
}

/**
 * Joiners and variation selectors belong to many scripts and to emoji, but not after their like, and after an ASCII
 * character only in keycaps.
 */
const DISGUISES = new RegExp(
  [
    /[\p{Cc}\p{Bidi_Control}\u2028\u2029]/u,
    /(?![\p{Join_Control}\p{Variation_Selector}])\p{Default_Ignorable_Code_Point}/u,
    /(?<=[\p{ASCII}\p{Join_Control}])\p{Join_Control}/u,
    /(?<=[\p{ASCII}\p{Variation_Selector}])\p{Variation_Selector}(?!\u20E3)/u,
  ]
    .map(({ source }) => source)
    .join('|'),
  'gu',
)

function codeOf(character: string): string {
  const code = (character.codePointAt(0) ?? 0).toString(16).toUpperCase()
  return code.length > 4 ? `\\u{${code}}` : `\\u${code.padStart(4, '0')}`
}
