import { StringDecoder } from 'node:string_decoder'
import type { Redactor } from '@velmora/ground'

const STDERR_LINES = 200
const MAX_LINE_LENGTH = 2_000
/** A line that grows beyond this is not waited for any longer. */
const STDERR_PARTIAL_MAX = 8_000

interface Listener {
  readonly hear: (bytes: Buffer) => void
  readonly end: () => void
  /** Whether the program has named a web address, as where to sign in. */
  readonly namesAddress: () => boolean
}

const ADDRESS = /\bhttps?:\/\/\w/i

/** The last lines that a program wrote to its error output, without secrets. */
export class StderrTail {
  readonly #redactor: Redactor
  readonly #lines: string[] = []
  /** How many of them the latest run has written. */
  #fresh = 0

  constructor(redactor: Redactor) {
    this.#redactor = redactor
  }

  lines(): readonly string[] {
    return [...this.#lines]
  }

  /** Those of the latest run. */
  latest(): readonly string[] {
    return this.#fresh === 0 ? [] : this.#lines.slice(-this.#fresh)
  }

  /** What hears one run of the program: its output in pieces, and then its end. */
  listen(): Listener {
    this.#fresh = 0
    const decoder = new StringDecoder('utf8')
    let unfinished = ''
    let hasAddress = false
    const add = (line: string) => {
      hasAddress ||= ADDRESS.test(line)
      this.#add(line)
    }
    return {
      namesAddress: () => hasAddress || ADDRESS.test(unfinished),
      hear: bytes => {
        const lines = (unfinished + decoder.write(bytes)).split(/\r?\n/)
        unfinished = lines.pop() ?? ''
        for (const line of lines) add(line)
        if (unfinished.length <= STDERR_PARTIAL_MAX) return
        add(unfinished)
        unfinished = ''
      },
      end: () => {
        add(unfinished)
        unfinished = ''
      },
    }
  }

  #add(line: string): void {
    if (line.trim() === '') return
    this.#lines.push(this.#redactor.beginningOf(line, MAX_LINE_LENGTH))
    this.#fresh += 1
    if (this.#lines.length > STDERR_LINES) this.#lines.shift()
  }
}
