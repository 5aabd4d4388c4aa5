import { StringDecoder } from 'node:string_decoder'

/** Output is told at most this often. */
const BATCH_MS = 40
/** A command that writes more than this at once has to wait, so that it slows neither this program nor the page. */
const FULL_BATCH = 200_000
const KEEP_TAIL = 200_000

interface Source {
  hear(on: boolean): void
}

/** What a command writes: told in batches, with its end kept. */
export class CommandOutput {
  /** What writes it, once that runs. */
  source: Source | undefined
  readonly #tell: (data: string) => void
  #tail = ''
  #batch = ''
  #timer: NodeJS.Timeout | undefined
  #ended = false

  constructor(tell: (data: string) => void) {
    this.#tell = tell
  }

  /** The last 200,000 characters. */
  get tail(): string {
    return this.#tail.slice(-KEEP_TAIL)
  }

  /** Takes the bytes of one stream, in which a character may come in two pieces. */
  stream(): (bytes: Buffer) => void {
    const decoder = new StringDecoder('utf8')
    return bytes => this.add(decoder.write(bytes))
  }

  add(text: string): void {
    if (this.#ended) return
    this.#tail += text
    // Cutting at every piece would copy the whole text each time.
    if (this.#tail.length > 2 * KEEP_TAIL) this.#tail = this.tail
    this.#batch += text
    if (this.#batch.length > FULL_BATCH) this.source?.hear(false)
    this.#timer ??= setTimeout(() => this.#flush(), BATCH_MS)
  }

  /** Tells the rest. What comes later is dropped. */
  end(): void {
    this.#ended = true
    clearTimeout(this.#timer)
    this.#flush()
  }

  #flush(): void {
    this.#timer = undefined
    if (this.#batch !== '') this.#tell(this.#batch)
    this.#batch = ''
    this.source?.hear(true)
  }
}
