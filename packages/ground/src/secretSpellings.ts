/**
 * Finds a secret in the spellings that JSON, addresses and web pages give its signs: `a/b` is also `a\/b`, `a%2Fb` and
 * `a&#47;b`. Nothing for one of letters and digits, which are never spelled otherwise.
 */
export function spellingsOf(secret: string): RegExp | undefined {
  const source = [...secret]
    .map(character => (/\w/.test(character) ? character : signsFor(character)))
    .join('')
  return source === secret ? undefined : new RegExp(source, 'gu')
}

/** Any of them stands in a text that has such spellings. */
export const SPELLED = /[\\%&]/

/** Texts within texts repeat their escapes; the limits keep the search fast in a text of nothing else. */
function signsFor(character: string): string {
  const code = character.codePointAt(0) ?? 0
  const hex = code.toString(16)
  const bytes = Array.from(Buffer.from(character), byte => byte.toString(16).padStart(2, '0'))
  return `(?:${[
    `\\\\{0,9}\\u{${hex}}`,
    `\\\\{1,9}(?:u${inAnyCase(hex.padStart(4, '0'))}${CONTROLS[character] ?? ''})`,
    bytes.map(byte => `%(?:25){0,3}${inAnyCase(byte)}`).join(''),
    `&(?:amp;){0,3}(?:#0{0,6}${code}|#[xX]0{0,6}${inAnyCase(hex)}|[a-zA-Z]{2,8});`,
  ].join('|')})`
}

const CONTROLS: Readonly<Record<string, string>> = { '\n': '|n', '\r': '|r', '\t': '|t' }

function inAnyCase(hex: string): string {
  return hex.replace(/[a-f]/g, letter => `[${letter}${letter.toUpperCase()}]`)
}

/** Hides what a sign-in by name and password sends, when a secret stands in it. */
export function withoutBasic(text: string, secrets: readonly string[], replacement: string): string {
  return text.replace(BASIC, (all: string, scheme: string, encoded: string) => {
    const plain = Buffer.from(encoded, 'base64').toString()
    return secrets.some(secret => plain.includes(secret)) ? scheme + replacement : all
  })
}

const BASIC = /\b(basic\s+)([\w+/-]{8,}={0,2})/gi
