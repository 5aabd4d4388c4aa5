import MarkdownIt, { type Env, type StateCore, type StateInline, type Token } from 'markdown-it'
import { keepSigns } from './keepSigns.ts'
import { loneSign } from './loneSign.ts'
import { markdownFile } from './markdownFile.ts'

/** A part of a text: the token that opens it, and what stands inside. */
export interface MarkdownNode {
  readonly token: Token
  readonly children: readonly MarkdownNode[]
}

/**
 * Reads CommonMark with GitHub's tables, tasks, strikethrough and bare links. HTML stays text. A text that `defines`
 * addresses does so for all of its links.
 */
export function readMarkdown(text: string): {
  readonly nodes: readonly MarkdownNode[]
  readonly defines: boolean
} {
  const found: Env = {}
  const nodes = nest(markdown.parse(text, found))
  return { nodes, defines: found.references !== undefined }
}

const markdown = new MarkdownIt({ linkify: true })
// Otherwise "notes.md" and the comments of code would be links too.
markdown.linkify.set({ fuzzyLink: false, fuzzyEmail: false }).add('//', null)
// Addresses show as they were written. What can be opened is judged where they are drawn.
markdown.validateLink = () => true
markdown.normalizeLink = address => address
markdown.normalizeLinkText = address => address
keepSigns(markdown)
const alt = ['paragraph', 'reference', 'blockquote', 'list']
markdown.block.ruler.before('fence', 'markdown_file', markdownFile, { alt })
markdown.block.ruler.before('blockquote', 'lone_sign', loneSign)
markdown.inline.ruler.before('autolink', 'line_break', lineBreak)
markdown.core.ruler.push('tasks', markTasks)

/** Models write `<br>` in tables, where nothing else breaks a line. */
function lineBreak(state: StateInline, silent: boolean): boolean {
  const [tag] = /^<br *\/?>/i.exec(state.src.slice(state.pos, state.pos + 6)) ?? []
  if (!tag) return false
  if (!silent) state.push('hardbreak', 'br', 0)
  state.pos += tag.length
  return true
}

/** An item whose text begins with "[x]" or "[ ]" is a task, which is `done` or not. */
function markTasks({ tokens }: StateCore): void {
  for (const [at, item] of tokens.entries()) {
    if (item.type !== 'list_item_open' || tokens[at + 1]?.type !== 'paragraph_open') continue
    const text = tokens[at + 2]?.children?.[0]
    const [mark, tick] = /^\[([ xX])\]\s+/.exec(text?.content ?? '') ?? []
    if (!text || !mark) continue
    item.meta = { done: tick !== ' ' }
    text.content = text.content.slice(mark.length)
  }
}

function nest(tokens: readonly Token[]): readonly MarkdownNode[] {
  const top: MarkdownNode[] = []
  const open = [top]
  for (const token of tokens) {
    if (token.nesting === -1) open.pop()
    else {
      const children = [...nest(token.children ?? [])]
      open.at(-1)?.push({ token, children })
      if (token.nesting === 1) open.push(children)
    }
  }
  return top
}
