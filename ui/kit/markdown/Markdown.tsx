import { memo, type ReactNode, useState } from 'react'
import { copyWithAddresses } from './copyWithAddresses.ts'
import { type CodeBlockRenderer, drawNode } from './drawNode.tsx'
import { GrowingText } from './GrowingText.ts'
import type { MarkdownNode } from './syntaxTree.ts'

export type { CodeBlockRenderer } from './drawNode.tsx'

export interface MarkdownProps {
  readonly text: string
  readonly className?: string
  /** Keep it the same between renders: a block is only drawn again when it or this changes. */
  readonly codeBlock?: CodeBlockRenderer
}

/** Text that a model wrote. It becomes elements and text only: no HTML, no pictures, and no link opens unasked. */
export const Markdown = memo(function Markdown({ text, className, codeBlock }: MarkdownProps) {
  const [reader] = useState(() => new GrowingText())
  return (
    <div className={className ? `markdown ${className}` : 'markdown'} onCopy={copyWithAddresses}>
      {renderMarkdown(text, codeBlock, reader)}
    </div>
  )
})

/** The blocks of a text. A `reader` that has read its beginning spares reading and drawing that again. */
export function renderMarkdown(
  source: string,
  codeBlock?: CodeBlockRenderer,
  reader = new GrowingText(),
): readonly ReactNode[] {
  return reader.read(source).map((node, index) => <Block key={index} node={node} codeBlock={codeBlock} />)
}

interface BlockProps {
  readonly node: MarkdownNode
  readonly codeBlock: CodeBlockRenderer | undefined
}

const Block = memo(function Block({ node, codeBlock }: BlockProps) {
  return drawNode(node, codeBlock)
})
