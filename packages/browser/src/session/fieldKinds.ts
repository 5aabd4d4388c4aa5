// An outline tells only the name of a field, and "Karte" may mean a credit card. What the page's code says of the field
// is therefore looked up, and written into the outline beside its other marks: "[secret]" and "[digits]".

const KINDS = {
  secret: [
    'input[type=password]',
    '[autocomplete~=current-password i]',
    '[autocomplete~=new-password i]',
    '[autocomplete~=one-time-code i]',
    '[autocomplete~=cc-number i]',
    '[autocomplete~=cc-csc i]',
  ],
  digits: ['[inputmode=numeric i]', 'input[type=number]', 'input[type=tel]', '[maxlength="1"]'],
}

const TEXT_FIELD =
  /^ *- '?(?:textbox|combobox|spinbutton)(?: "(?:[^"\\]|\\.)*")?(?: \[(?!ref=)[^\]]*\])* \[ref=(\w+)\]/gm

/**
 * The script that looks up the kinds of an outline's fields, in frames too. It runs outside the page, which can't
 * mislead it, and fails with what it found: after a script that succeeds, the server waits for the page to settle.
 */
export function fieldKindsScript(outline: string): string | undefined {
  const refs = [...outline.matchAll(TEXT_FIELD)].map(([, ref]) => ref)
  if (refs.length === 0) return undefined
  return `async page => {
    const lookUps = ${JSON.stringify(refs)}.flatMap(ref =>
      Object.entries(${JSON.stringify(KINDS)}).map(async ([kind, selectors]) => {
        const isKind = await page.getByRef(ref).and(page.locator(selectors.join(', '))).count()
        return isKind ? ref + '=' + kind : ''
      }))
    const found = await Promise.allSettled(lookUps)
    throw new Error(found.map(({ value }) => value).join(' '))
  }`
}

/** The outline with what the script's answer says of its fields. */
export function withFieldKinds(outline: string, answer: string): string {
  const marks = new Map<string, string>()
  for (const [, ref = '', kind] of answer.matchAll(/\b(\w+)=(secret|digits)\b/g)) {
    marks.set(ref, `${marks.get(ref) ?? ''} [${kind}]`)
  }
  return outline.replace(TEXT_FIELD, (field, ref) => field + (marks.get(ref) ?? ''))
}
