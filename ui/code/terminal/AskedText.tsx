import { type Ref, useState } from 'react'

interface Props {
  readonly draft: string
  /** Null when the user doesn't want to. */
  readonly onAnswer: (text: string | null) => void
  readonly ref: Ref<HTMLTextAreaElement>
}

/** A text that git waits for, such as a commit's message or the steps of a rebase. */
export function AskedText({ draft, onAnswer, ref }: Props) {
  const [text, setText] = useState(draft)
  return (
    <form
      className="asked-text"
      onSubmit={event => {
        event.preventDefault()
        onAnswer(text)
      }}
    >
      <textarea
        ref={ref}
        aria-label="Text for git"
        spellCheck={false}
        value={text}
        onChange={event => setText(event.target.value)}
        onKeyDown={event => {
          if (event.key === 'Enter' && (event.ctrlKey || event.metaKey))
            event.currentTarget.form?.requestSubmit()
        }}
      />
      <div className="actions">
        <span className="hint grow">Git waits for this text.</span>
        <button type="button" className="button small quiet" onClick={() => onAnswer(null)}>
          Cancel
        </button>
        <button type="submit" className="button small primary">
          Done
        </button>
      </div>
    </form>
  )
}
