import { StringDecoder } from 'node:string_decoder'
import type { Redactor } from '@velmora/ground'

const MAX_LINES = 200
const MAX_LINE_LENGTH = 2_000
/** A line that grows beyond this is not waited for any longer. */
const MAX_UNFINISHED = 8_000

/** The last lines that a program wrote to its error output, without secrets. */
export class ErrorTail {
  readonly #redactor: Redactor
  readonly #lines: string[] = []

  constructor(redactor: Redactor) {
    this.#redactor = redactor
  }

  lines(): readonly string[] {
    return [...this.#lines]
  }

  /** What hears one run of the program: its output in pieces, and then its end. */
  listen(): { readonly hear: (bytes: Buffer) => void; readonly end: () => void } {
    const decoder = new StringDecoder('utf8')
    let unfinished = ''
    return {
      hear: bytes => {
        const lines = (unfinished + decoder.write(bytes)).split(/\r?\n/)
        unfinished = lines.pop() ?? ''
        for (const line of lines) this.#add(line)
        if (unfinished.length <= MAX_UNFINISHED) return
        this.#add(unfinished)
        unfinished = ''
      },
      end: () => {
        this.#add(unfinished)
        unfinished = ''
      },
    }
  }

  #add(line: string): void {
    if (line.trim() === '') return
    this.#lines.push(this.#redactor.beginningOf(line, MAX_LINE_LENGTH))
    if (this.#lines.length > MAX_LINES) this.#lines.shift()
  }
}
