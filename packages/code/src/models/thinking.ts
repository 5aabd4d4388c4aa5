import type { ReplyListener } from './conversation.ts'

const START = '<think>'
const END = '</think>'

/** A text without the spans in which the model thinks aloud, of which the first may have begun before it. */
export function stripThink(text: string): string {
  const rest = text.replace(/<think>[\s\S]*?<\/think>/g, '')
  const end = rest.indexOf(END)
  return (end < 0 ? rest : rest.slice(end + END.length)).trim()
}

/** Tells a streamed reply's thoughts from its text. */
export class ThinkFilter {
  readonly #to: ReplyListener
  #inside = false
  /** What may be the beginning of a tag. */
  #held = ''

  constructor(to: ReplyListener) {
    this.#to = to
  }

  add(piece: string): void {
    const text = this.#held + piece
    this.#held = ''
    const tag = this.#inside ? END : START
    const at = text.indexOf(tag)
    if (at < 0) {
      const held = beginningOf(tag, text)
      this.#held = held
      this.#tell(text.slice(0, text.length - held.length))
      return
    }
    this.#tell(text.slice(0, at))
    this.#inside = !this.#inside
    this.add(text.slice(at + tag.length))
  }

  /** Nothing more comes. */
  end(): void {
    this.#tell(this.#held)
    this.#held = ''
  }

  #tell(text: string): void {
    if (text === '') return
    if (this.#inside) this.#to.onReasoning(text)
    else this.#to.onText(text)
  }
}

/** The longest beginning of the tag that the text ends in. */
function beginningOf(tag: string, text: string): string {
  for (let length = tag.length - 1; length > 0; length--) {
    const beginning = tag.slice(0, length)
    if (text.endsWith(beginning)) return beginning
  }
  return ''
}
