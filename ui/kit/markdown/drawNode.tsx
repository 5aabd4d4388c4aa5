import { createElement, Fragment, type ReactNode } from 'react'
import { AnswerLink } from './AnswerLink.tsx'
import type { MarkdownNode } from './syntaxTree.ts'

/** Draws a block of code. `info` is what stands behind its opening fence; one that isn't `closed` may lack its end. */
export type CodeBlockRenderer = (info: string, code: string, closed: boolean) => ReactNode

export function drawNode({ token, children }: MarkdownNode, codeBlock?: CodeBlockRenderer): ReactNode {
  const { content } = token
  const inside = createElement(Fragment, null, ...children.map(child => drawNode(child, codeBlock)))
  switch (token.type) {
    case 'text':
      return content
    case 'figure':
      return <span className="unbroken">{content}</span>
    case 'softbreak':
      return '\n'
    case 'hardbreak':
      return <br />
    case 'code_inline':
      return <code>{content}</code>
    case 'strong_open':
      return <strong>{inside}</strong>
    case 'em_open':
      return <em>{inside}</em>
    case 's_open':
      return <s>{inside}</s>
    case 'link_open':
      return <AnswerLink address={String(token.attrGet('href'))}>{inside}</AnswerLink>
    case 'image':
      return <AnswerLink address={String(token.attrGet('src'))}>{inside}</AnswerLink>
    case 'paragraph_open':
      return token.hidden ? inside : <p>{inside}</p>
    case 'heading_open':
      return token.tag <= 'h2' ? <h3>{inside}</h3> : <h4>{inside}</h4>
    // Its numbers stand where its text begins, also when that runs from right to left.
    case 'bullet_list_open':
      return <ul dir="auto">{inside}</ul>
    case 'ordered_list_open':
      return (
        <ol dir="auto" start={Number(token.attrGet('start') ?? 1)}>
          {inside}
        </ol>
      )
    case 'list_item_open':
      return drawItem(token.meta?.done, inside)
    case 'blockquote_open':
      return <blockquote dir="auto">{inside}</blockquote>
    case 'hr':
      return <hr />
    case 'fence':
    case 'code_block': {
      const code = content.replace(/\n$/, '')
      return codeBlock ? (
        codeBlock(token.info.trim(), code, isClosed(token))
      ) : (
        <pre className="well">
          <code>{code}</code>
        </pre>
      )
    }
    case 'table_open':
      return (
        <div className="markdown-table" dir="auto">
          <table>{inside}</table>
        </div>
      )
    case 'thead_open':
      return <thead>{inside}</thead>
    case 'tbody_open':
      return <tbody>{inside}</tbody>
    case 'tr_open':
      return <tr>{inside}</tr>
    case 'th_open':
      return <th data-end={isAtEnd(token)}>{inside}</th>
    case 'td_open':
      return <td data-end={isAtEnd(token)}>{inside}</td>
    default:
      return inside
  }
}

type Token = MarkdownNode['token']

function drawItem(done: unknown, inside: ReactNode): ReactNode {
  if (typeof done !== 'boolean') return <li>{inside}</li>
  return (
    <li className="markdown-task">
      <span className="markdown-tick" role="img" aria-label={done ? 'Done' : 'To do'} data-done={done} />
      {inside}
    </li>
  )
}

/** Whether its lines are more than the opening fence and the code. */
function isClosed({ map, content }: Token): boolean {
  const [first, end] = map ?? [0, 0]
  return end - first > 1 + content.split('\n').length - (content === '' || content.endsWith('\n') ? 1 : 0)
}

/** Columns of figures stand at their far side. */
const isAtEnd = (cell: Token) => cell.attrGet('style') === 'text-align:right' || undefined
