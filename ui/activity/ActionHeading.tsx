import type { TargetKind } from '@velmora/core/types'
import { Fragment, type ReactNode } from 'react'
import type { HeadingPart } from './actionParts.ts'
import { keepOptions } from './keepOptions.tsx'

/** An action in a line, with what it touches in the code face and the folder of a file softer than its name. */
export function ActionHeading({ parts }: { readonly parts: readonly HeadingPart[] }) {
  return parts.map(({ text, target }, index) =>
    target ? (
      <span key={index} className="code">
        {named(target.kind, text)}
      </span>
    ) : (
      <Fragment key={index}>{text}</Fragment>
    ),
  )
}

function named(kind: TargetKind, text: string): ReactNode {
  if (kind !== 'path') return keepOptions(text)
  const name = /[^/\\]*[/\\]?$/.exec(text)?.[0] ?? ''
  return (
    <>
      {text
        .slice(0, text.length - name.length)
        .split(/(?<=[/\\])/)
        .map((folder, index) => (
          <span key={index}>{folder}</span>
        ))}
      <b>{name}</b>
    </>
  )
}
