import { TextBuilder } from './html/TextBuilder.ts'

/** Quotes and lists that stand further in aren't shown as such, or a short line could become very long. */
const MAX_PREFIX = 16

/** Puts blocks below each other, each in the quotes and list items that it stands in. */
export class MarkdownBlocks {
  readonly #text = new TextBuilder()
  /** Begins each line. */
  #prefix = ''
  /** Begins the next line instead, while a list item waits for its first block. */
  #marked: string | undefined
  /** Of the block before; nothing in front of the first. */
  #prefixBefore: string | undefined
  #lists = 0
  /** Whether the next item comes after other lines of its list. */
  #isInList = false

  get text(): string {
    return this.#text.text
  }

  add(block: string): void {
    if (!block) return
    const prefix = this.#prefix
    const lines = prefix && block.includes('\n') ? block.replaceAll('\n', `\n${prefix}`) : block
    this.#text.add(`${this.#gap()}${this.#marked ?? prefix}${lines}`)
    this.#prefixBefore = prefix
    this.#marked = undefined
    this.#isInList = this.#lists > 0
  }

  quote(write: () => void): void {
    this.#inside('> ', '> ', write)
  }

  list(write: () => void): void {
    this.#lists++
    write()
    this.#lists--
    if (!this.#lists) this.#isInList = false
  }

  /** Gives whether there was anything in it: an item without text isn't written. */
  item(marker: string, write: () => void): boolean {
    const waiting = this.#marked
    this.#marked ??= this.#prefix
    const isWritten = this.#inside(marker, ' '.repeat(marker.length), write)
    this.#marked = isWritten ? undefined : waiting
    return isWritten
  }

  /** What stands in a list behind an item, but not in one, belongs to the item before. */
  behindItem(write: () => void): void {
    this.#inside('', '  ', write)
  }

  #inside(first: string, others: string, write: () => void): boolean {
    const prefix = this.#prefix
    const isDeep = prefix.length >= MAX_PREFIX
    if (this.#marked !== undefined && (!isDeep || this.#marked.length === prefix.length))
      this.#marked += first
    if (!isDeep) this.#prefix += others
    write()
    this.#prefix = prefix
    return this.#marked === undefined
  }

  #gap(): string {
    const before = this.#prefixBefore
    if (before === undefined) return ''
    if (this.#marked !== undefined && this.#isInList) return '\n'
    // The line between two quotes or items belongs to what both stand in.
    const shared = before.length < this.#prefix.length ? before : this.#prefix
    return `\n${shared.trimEnd()}\n`
  }
}
