import { type MarkdownNode, readMarkdown } from './syntaxTree.ts'

/** What a text says without the signs that shape it, for those who hear it. */
export function wordsOf(text: string): string {
  return readMarkdown(text).nodes.map(wordsIn).join('\n')
}

function wordsIn({ token, children }: MarkdownNode): string {
  if (children.length === 0) return token.content || ' '
  // Blocks follow one another, while a line goes on with its next part.
  return children.map(wordsIn).join(token.type === 'inline' || !token.block ? '' : '\n')
}
