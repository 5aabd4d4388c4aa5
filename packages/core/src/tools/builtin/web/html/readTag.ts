export interface Tag {
  /** As it is written. */
  readonly name: string
  readonly isEnd: boolean
  /** Written with "/>". */
  readonly isClosed: boolean
  /** Where its attributes begin, or 0 when there are none. */
  readonly attributes: number
  readonly end: number
}

/** The name and, when there is one, the value in double quotes, in single quotes or without. */
export const ATTRIBUTE = /\s+([^\s"'>/=]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'=<>`]+)))?/y

/** One for each character that a name may have. Looking here takes a fraction of what an expression takes. */
const NAME_CHARACTERS = Uint8Array.from({ length: 128 }, (_, code) =>
  Number(/[\w:-]/.test(String.fromCharCode(code))),
)
const LETTER = /[a-z]/i
const END = /\s*(\/?)>/y

/** Gives the function that reads the tag at a place of a page, or gives nothing when the text there isn't one. */
export function tagReader(html: string): (at: number) => Tag | undefined {
  // Whoever comes to an attribute that was read before stops: the tag that was read then has failed further on.
  const wasRead = new Uint8Array(html.length + 1)

  return at => {
    const isEnd = html[at + 1] === '/'
    const begin = isEnd ? at + 2 : at + 1
    let attributes = begin
    while (NAME_CHARACTERS[html.charCodeAt(attributes)] === 1) attributes++
    if (attributes === begin || !LETTER.test(html.charAt(begin))) return undefined
    const name = html.slice(begin, attributes)
    if (html[attributes] === '>') {
      return { name, isEnd, isClosed: false, attributes: 0, end: attributes + 1 }
    }
    let end = attributes
    while (!wasRead[end]) {
      wasRead[end] = 1
      ATTRIBUTE.lastIndex = end
      if (ATTRIBUTE.test(html)) {
        end = ATTRIBUTE.lastIndex
        continue
      }
      END.lastIndex = end
      const closed = END.exec(html)
      return closed ? { name, isEnd, isClosed: closed[1] === '/', attributes, end: END.lastIndex } : undefined
    }
    return undefined
  }
}
