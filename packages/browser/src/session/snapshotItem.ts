export interface SnapshotItem {
  readonly key: string
  readonly value: string | null
}

/** Splits an entry of the server's outline, which is written as YAML. Nothing when it can't be read. */
export function splitItem(item: string): SnapshotItem | null {
  if (item.startsWith('"')) return null
  if (item.startsWith("'")) {
    const [, quoted, value] = /^'((?:[^']|'')*)'(?::(?: (.*))?)?$/s.exec(item) ?? []
    return quoted === undefined ? null : { key: quoted.replaceAll("''", "'"), value: readValue(value) }
  }
  const colon = item.indexOf(': ')
  if (colon < 0) return { key: item.replace(/:$/, ''), value: null }
  return { key: item.slice(0, colon), value: readValue(item.slice(colon + 2)) }
}

function readValue(text: string | undefined): string | null {
  if (text === undefined) return null
  return text.startsWith('"') ? readDoubleQuoted(text) : text
}

const ESCAPES: Readonly<Record<string, string>> = {
  b: '\b',
  f: '\f',
  n: '\n',
  r: '\r',
  t: '\t',
  0: '\0',
}

/** What follows the closing quote doesn't count. */
function readDoubleQuoted(text: string): string | null {
  const body = /^"((?:[^"\\]|\\.)*)"/s.exec(text)?.[1]
  if (body === undefined || /(?<!\\)(?:\\\\)*\\(?:x(?![\da-f]{2})|u(?![\da-f]{4}))/i.test(body)) return null
  return body.replace(/\\(?:x([\da-f]{2})|u([\da-f]{4})|(.))/gis, (_, byte, unit, letter) =>
    letter === undefined
      ? String.fromCharCode(Number.parseInt(byte ?? unit, 16))
      : (ESCAPES[letter] ?? letter),
  )
}
