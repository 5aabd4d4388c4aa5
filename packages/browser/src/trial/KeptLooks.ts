import { deedsOf } from '../consequence/commands.ts'
import { looksKeptBy } from '../consequence/isHarmlessWork.ts'
import { addressOf, wordsOf } from '../consequence/linkAddress.ts'
import type { SentRequest } from './SentRequest.ts'

/**
 * What a page's workers were let keep as it changes nothing: how the page is shown, and texts that are as they were. Many a program
 * has them pass that on to its site by themselves.
 */
export class KeptLooks {
  readonly #names = new Set<string>()
  /** All that was said with them. */
  readonly #words = new Set<string>()

  /** A worker was told something for a press on what is called so. */
  note({ body }: SentRequest, pressed: string | undefined): void {
    const names = looksKeptBy(body, pressed)
    if (names.length === 0) return
    for (const name of names.flatMap(wordsIn)) this.#names.add(name)
    for (const word of wordsIn(body)) this.#words.add(word)
  }

  noteAsItWas({ body }: SentRequest): void {
    for (const word of wordsIn(body)) {
      this.#names.add(word)
      this.#words.add(word)
    }
  }

  /** Whether a request tells of that, and of nothing else. */
  areAllIn({ url, body, rest, isWork }: SentRequest): boolean {
    if (this.#names.size === 0 || rest || isWork) return false
    const words = wordsIn(body)
    const isIn = (known: ReadonlySet<string>) => (word: string) =>
      // Before a text, many a program writes down how long it is.
      known.has(word) || known.has(word.slice(1))
    // "/sync" only sends it.
    const mayDo = (word: string) => deedsOf(word).some(({ cls }) => cls && cls !== 'communicate')
    return (
      words.some(isIn(this.#names)) &&
      words.every(isIn(this.#words)) &&
      !addressOf(url).path.flatMap(wordsOf).some(mayDo)
    )
  }
}

/** But for numbers, times and what is drawn. */
function wordsIn(text: string): readonly string[] {
  const parts = text.match(/[\p{L}\p{N}_]+/gu) ?? []
  return parts.filter(part => /\p{L}{3}/u.test(part) && !/^(?=.*\d)[\da-f]+$/i.test(part))
}
