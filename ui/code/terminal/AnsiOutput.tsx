import { memo } from 'react'
import { type DrawnBlock, drawBlocks, type Output } from './output.ts'

interface Props {
  readonly output: Output
  /** The user looks at the end, so that the rest need not be drawn. */
  readonly onlyEnd: boolean
}

/** What a command printed. Only blocks that have changed are drawn again. */
export const AnsiOutput = memo(function AnsiOutput({ output, onlyEnd }: Props) {
  return drawBlocks(output, onlyEnd).map(block => <Block key={block.id} block={block} />)
})

const Block = memo(function Block({ block }: { readonly block: DrawnBlock }) {
  return (
    <pre style={{ containIntrinsicBlockSize: `auto ${block.lines * 18}px` }}>
      {block.spans.map(({ text, style }, index) =>
        style.fg === null && !style.bold && !style.dim ? (
          text
        ) : (
          <span
            key={index}
            data-fg={style.fg === null ? undefined : style.fg % 10}
            data-bold={style.bold || undefined}
            data-dim={style.dim || undefined}
          >
            {text}
          </span>
        ),
      )}
    </pre>
  )
})
