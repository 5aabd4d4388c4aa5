import { type ReactNode, useLayoutEffect, useRef } from 'react'
import type { ChatMode } from '../../../src/shared/bridge/index.ts'
import type { CodeAiMessage } from './conversation.ts'
import { emptyTalk } from './ideas.ts'

/** Stays at the end while answers grow, unless the user has scrolled away. */
export function Talk({
  conversation,
  children,
}: {
  readonly conversation: readonly CodeAiMessage[]
  readonly children: ReactNode
}) {
  const list = useRef<HTMLDivElement>(null)
  const nearEnd = useRef(true)
  useLayoutEffect(() => {
    if (conversation.length > 0 && nearEnd.current) list.current?.scrollTo({ top: list.current.scrollHeight })
  }, [conversation])
  return (
    <div
      ref={list}
      className="talk"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls can be scrolled from the keyboard
      tabIndex={0}
      role="log"
      aria-label="Conversation"
      onScroll={({ currentTarget: { scrollHeight, scrollTop, clientHeight } }) => {
        nearEnd.current = scrollHeight - scrollTop - clientHeight < 160
      }}
    >
      {children}
    </div>
  )
}

interface EmptyProps {
  readonly mode: ChatMode
  readonly fileOpen: boolean
  readonly onIdea: (idea: string) => void
}

/** What could be asked, before anything was. */
export function CodeAiEmpty({ mode, fileOpen, onIdea }: EmptyProps) {
  const { title, hint, ideas } = emptyTalk(mode, fileOpen)
  return (
    <div className="talk-empty">
      <strong>{title}</strong>
      <p className="hint">{hint}</p>
      {ideas.map(idea => (
        <button key={idea} type="button" className="row" onClick={() => onIdea(idea)}>
          {idea}
        </button>
      ))}
    </div>
  )
}
