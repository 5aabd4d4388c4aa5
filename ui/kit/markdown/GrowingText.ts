import { type MarkdownNode, readMarkdown } from './syntaxTree.ts'

interface Block {
  readonly node: MarkdownNode
  /** Where it begins in the text. */
  readonly start: number
}

/** Reads a text again and again while a model writes it. What can't change any more stays the same object. */
export class GrowingText {
  #text = ''
  #blocks: readonly Block[] = []
  /** Then what stands in one place changes links in others. */
  #defines = false

  read(source: string): readonly MarkdownNode[] {
    const text = source.replaceAll(/\r\n?/g, '\n').replace(LONE_DASH, '')
    if (text !== this.#text) {
      // The last block goes on with what comes, and may turn out to belong to the one before.
      const kept = text.startsWith(this.#text) && !this.#defines ? this.#blocks.slice(0, -2) : []
      this.#blocks = this.#readAfter(kept, text)
      this.#text = text
    }
    return this.#blocks.map(({ node }) => node)
  }

  #readAfter(kept: readonly Block[], text: string): readonly Block[] {
    const from = kept.length > 0 ? (this.#blocks[kept.length]?.start ?? 0) : 0
    const { nodes, defines } = readMarkdown(text.slice(from))
    this.#defines = defines
    return defines && from > 0 ? this.#readAfter([], text) : [...kept, ...placed(nodes, text, from)]
  }
}

/** Under a text, a first dash begins a list rather than underlines a heading. */
const LONE_DASH = /\n *-$/

function placed(nodes: readonly MarkdownNode[], text: string, from: number): readonly Block[] {
  let line = 0
  let start = from
  return nodes.map(node => {
    const first = node.token.map?.[0] ?? line
    for (; line < first; line++) start = text.indexOf('\n', start) + 1
    return { node, start }
  })
}
