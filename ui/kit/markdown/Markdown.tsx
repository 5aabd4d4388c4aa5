import { memo, type ReactNode } from 'react'
import { type Block, type ListItem, parseBlocks } from './blocks.ts'
import { renderInline } from './inline.tsx'

/** Draws a fenced block. `info` is what stands behind the opening fence; a block that isn't `closed` may lack its end. */
export type CodeBlockRenderer = (info: string, code: string, key: string, closed: boolean) => ReactNode

export interface MarkdownProps {
  readonly text: string
  readonly className?: string
  /** Keep it the same between renders: the text is only drawn again when a property changes. */
  readonly codeBlock?: CodeBlockRenderer
}

/** Text that a model wrote. It becomes elements and text only, and its links lead nowhere. */
export const Markdown = memo(function Markdown({ text, className, codeBlock }: MarkdownProps) {
  return (
    <div className={className ? `markdown ${className}` : 'markdown'}>
      {renderMarkdown(text.replaceAll('\r\n', '\n'), codeBlock)}
    </div>
  )
})

export function renderMarkdown(source: string, codeBlock?: CodeBlockRenderer): readonly ReactNode[] {
  return parseBlocks(source).map((block, index) => renderBlock(block, String(index), codeBlock))
}

function renderBlock(block: Block, key: string, codeBlock?: CodeBlockRenderer): ReactNode {
  switch (block.kind) {
    case 'code':
      return codeBlock ? (
        codeBlock(block.info, block.code, key, block.closed)
      ) : (
        <pre key={key} className="well">
          <code>{block.code}</code>
        </pre>
      )
    case 'heading': {
      const Heading = `h${block.level}` as const
      return <Heading key={key}>{renderInline(block.text)}</Heading>
    }
    case 'table':
      return (
        <div key={key} className="markdown-table">
          <table>
            <thead>
              <tr>
                {block.header.map((cell, column) => (
                  <th key={column} data-end={block.atEnd[column] || undefined}>
                    {renderInline(cell)}
                  </th>
                ))}
              </tr>
            </thead>
            <tbody>
              {block.rows.map((row, line) => (
                <tr key={line}>
                  {row.map((cell, column) => (
                    <td key={column} data-end={block.atEnd[column] || undefined}>
                      {renderInline(cell)}
                    </td>
                  ))}
                </tr>
              ))}
            </tbody>
          </table>
        </div>
      )
    case 'list': {
      const List = block.ordered ? 'ol' : 'ul'
      return (
        <List key={key}>
          {block.items.map((item, index) => (
            <li key={index} className={item.done === undefined ? undefined : 'markdown-task'}>
              {renderTick(item)}
              {renderInline(item.text)}
              {item.lists.map((list, inner) => renderBlock(list, String(inner)))}
            </li>
          ))}
        </List>
      )
    }
    case 'quote':
      return <blockquote key={key}>{renderInline(block.text)}</blockquote>
    case 'paragraph':
      return <p key={key}>{renderInline(block.text)}</p>
  }
}

function renderTick({ done }: ListItem): ReactNode {
  if (done === undefined) return null
  return <span className="markdown-tick" role="img" aria-label={done ? 'Done' : 'To do'} data-done={done} />
}
