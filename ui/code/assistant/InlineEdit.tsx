import { useEffect, useRef, useState } from 'react'
import { CODE_LIMITS, editedText } from '../../../src/shared/bridge/index.ts'
import { ErrorNote, Icon, sendOnEnter } from '../../kit/index.ts'
import type { FollowedAnswer } from '../../store/followAnswer.ts'
import { thrownMessage, tooLongNote } from '../../text/index.ts'
import type { InlineEditTarget } from '../files/inlineEdits.ts'
import { linesOf } from '../files/linesOf.ts'
import { fitIndentation } from './fitIndentation.ts'
import { followAssistant } from './followAssistant.ts'

interface Props {
  /** Another one each time that Ctrl+K is pressed. */
  readonly target: InlineEditTarget
  readonly modelKey: string | undefined
  /** The text around the selection, as it is when it is asked for. */
  readonly around: () => { readonly before: string; readonly after: string }
  readonly onClose: () => void
  /** Takes the code that shall stand there, or says why it can't. */
  readonly onDone: (code: string) => string | null
}

const MAX_BEFORE = 20_000
const MAX_AFTER = 8_000

/** The small box in which the user says how the selected code should change. */
export function InlineEdit({ target, modelKey, around, onClose, onDone }: Props) {
  const { path, text: selection } = target
  const isNew = selection.trim() === ''
  const [instruction, setInstruction] = useState('')
  const [written, setWritten] = useState('')
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const answer = useRef<FollowedAnswer>(null)
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => field.current?.focus(), [target])
  useEffect(() => () => answer.current?.cancel(), [])

  const finish = (failure: string | null) => {
    answer.current = null
    setBusy(false)
    setError(failure)
  }
  const send = async () => {
    if (!instruction.trim() || busy) return
    if (!modelKey) return setError('Choose a model in the AI panel first.')
    let text = ''
    setError(null)
    setWritten('')
    setBusy(true)
    const { before, after } = around()
    const input = {
      path,
      instruction: instruction.trim(),
      selection,
      before: before.slice(-MAX_BEFORE),
      after: after.slice(0, MAX_AFTER),
      model: modelKey,
    }
    answer.current = followAssistant(
      () => velmora.code('inlineEdit', input),
      event => {
        if (event.t === 'waiting') {
          text = ''
          setWritten(`${event.reason} Trying again by itself…`)
        } else if (event.t === 'delta') {
          text += event.content
          setWritten(text)
        } else if (event.t === 'error') finish(event.message)
        else if (event.t === 'done') {
          const code = fitIndentation(editedText(text, path), { before, selection, after })
          finish(code.trim() ? onDone(code) : null)
        }
      },
    )
    answer.current.started.catch(refusal => finish(thrownMessage(refusal)))
  }
  return (
    <div
      className="inline-edit"
      role="dialog"
      aria-label="Edit with AI"
      onKeyDown={event => {
        if (event.key !== 'Escape') return
        event.preventDefault()
        onClose()
      }}
    >
      <div className="inline-edit-row">
        <Icon name="sparkle" size={16} />
        <input
          ref={field}
          value={instruction}
          aria-label="Instruction"
          placeholder={isNew ? 'What should go here?' : 'How should this code change?'}
          onChange={event => setInstruction(event.target.value)}
          onKeyDown={sendOnEnter(() => void send())}
        />
        {busy ? (
          <button type="button" className="button small stop" onClick={() => answer.current?.cancel()}>
            <Icon name="stop" size={13} />
            Stop
          </button>
        ) : (
          <button
            type="button"
            className="button small primary"
            disabled={!instruction.trim()}
            onClick={() => void send()}
          >
            Edit <span aria-hidden>↵</span>
            <span className="hidden-text">Enter</span>
          </button>
        )}
      </div>
      {busy && <pre className="well">{written || 'Writing…'}</pre>}
      <ErrorNote error={error ?? tooLongNote(instruction, CODE_LIMITS.instruction, { readsFiles: false })} />
      <p className="hint">
        {isNew ? 'At the cursor' : `${linesOf(selection).length} selected lines`} · Esc to close · you review
        the change before it is saved
      </p>
    </div>
  )
}
