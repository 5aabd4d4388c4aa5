const PART = 65_536
/** A private key, the longest of all. */
export const LONGEST_SECRET = 8_192

/** Parts of a text, none much longer than 64 KB where that is possible, and no secret cut in two. */
export function* safeParts(text: string): Generator<string> {
  let begin = 0
  while (text.length - begin > PART) {
    const end = cutAfter(text, begin + PART)
    yield text.slice(begin, end)
    begin = end
  }
  if (begin < text.length) yield text.slice(begin)
}

/** No secret holds a comma or goes on in the next line, but for a key between two lines of its own. */
function cutAfter(text: string, from: number): number {
  CUT.lastIndex = from
  const end = CUT.exec(text) ? CUT.lastIndex : text.length
  const before = text.slice(Math.max(end - LONGEST_SECRET, 0), end)
  const isInKey = before.lastIndexOf('-----BEGIN ') > before.lastIndexOf('-----END ')
  if (!isInKey) return end
  const close = text.indexOf('-----END ', end)
  if (close < 0 || close - end > LONGEST_SECRET) return end
  CUT.lastIndex = close
  return CUT.exec(text) ? CUT.lastIndex : text.length
}

const CUT = /[,;\n]/g
