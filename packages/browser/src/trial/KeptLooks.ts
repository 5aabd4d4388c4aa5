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
  /** What was said with each text or sum that is as it was, and those sums. */
  readonly #again: { readonly words: ReadonlySet<string>; readonly sums: readonly string[] }[] = []

  /** A worker was told something for a press on what is called so. Gives whether that only says how the page is shown. */
  note({ body }: SentRequest, pressed: string | undefined): boolean {
    const names = looksKeptBy(body, pressed)
    if (names.length === 0) return false
    for (const name of names.flatMap(wordsIn)) this.#names.add(name)
    for (const word of wordsIn(body)) this.#words.add(word)
    return true
  }

  noteAsItWas({ body }: SentRequest): void {
    this.#again.push({ words: new Set(wordsIn(body)), sums: body.match(/(?<=":)\d+/g) ?? [] })
  }

  /** Whether a request tells of that, and of nothing else. */
  areAllIn({ url, body, rest, isWork }: SentRequest): boolean {
    if (rest || isWork) return false
    const words = wordsIn(body)
    const isIn = (known: ReadonlySet<string>) => (word: string) =>
      // Before a text, many a program writes down how long it is. Sums of a budget may lie in "zero_budgets".
      [word, word.slice(1), word.replace(/^.*_|s$/g, '')].some(form => known.has(form))
    const areIn = (names: ReadonlySet<string>, all: ReadonlySet<string>) =>
      words.some(isIn(names)) && words.every(isIn(all))
    const isAgain = this.#again.some(
      each => areIn(each.words, each.words) && each.sums.every(sum => body.includes(sum)),
    )
    // "/sync" only sends it.
    const mayDo = (word: string) => deedsOf(word).some(({ cls }) => cls && cls !== 'communicate')
    return (isAgain || areIn(this.#names, this.#words)) && !addressOf(url).path.flatMap(wordsOf).some(mayDo)
  }
}

/** But for numbers, times and what is drawn. */
function wordsIn(text: string): readonly string[] {
  const parts = text.match(/[\p{L}\p{N}_]+/gu) ?? []
  return parts.filter(part => /\p{L}{3}/u.test(part) && !/^(?=.*\d)[\da-f]+$/i.test(part))
}
