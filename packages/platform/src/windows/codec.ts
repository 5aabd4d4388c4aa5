/** Carries plain data as text without losing what JSON can't say: `undefined`, NaN and the infinities. */
export interface Codec {
  encode(value: unknown): string
  decode(text: string): unknown
}

/**
 * Also runs inside pages, sent there as its own source text: it can use nothing from outside itself.
 *
 * The special values become texts with a zero character in front; a real text that starts so gets another one.
 * The first character of the whole tells whether there are any, because most messages have none.
 */
export function createCodec(): Codec {
  const MARK = '\0'
  const specials: readonly unknown[] = [undefined, Number.NaN, Infinity, -Infinity, -0]

  function restore(value: unknown): unknown {
    if (typeof value === 'string') {
      if (!value.startsWith(MARK)) return value
      return value.startsWith(MARK + MARK) ? value.slice(1) : specials[Number(value.slice(1))]
    }
    if (typeof value !== 'object' || value === null) return value
    for (const [key, member] of Object.entries(value)) {
      const restored = restore(member)
      // An assignment to "__proto__" would do something else.
      if (restored !== member)
        Object.defineProperty(value, key, {
          value: restored,
          configurable: true,
          enumerable: true,
          writable: true,
        })
    }
    return value
  }

  return {
    encode(value) {
      let marked = false
      const mark = (text: string): string => {
        marked = true
        return MARK + text
      }
      const json = JSON.stringify(value, (_key, member: unknown) => {
        if (typeof member === 'string') return member.startsWith(MARK) ? mark(member) : member
        if (typeof member === 'function' || typeof member === 'symbol')
          throw new TypeError('Only plain data can be sent between a page and the application.')
        const special =
          member === undefined || typeof member === 'number'
            ? specials.findIndex(one => Object.is(one, member))
            : -1
        return special === -1 ? member : mark(String(special))
      })
      return (marked ? '+' : '-') + json
    },
    decode(text) {
      const value: unknown = JSON.parse(text.slice(1))
      return text.startsWith('+') ? restore(value) : value
    },
  }
}
