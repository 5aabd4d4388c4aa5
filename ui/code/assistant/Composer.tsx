import type { KeyboardEvent, Ref } from 'react'
import { type ChatMode, CODE_LIMITS } from '../../../src/shared/bridge/index.ts'
import { ErrorNote, Icon, Switch, sendOnEnter } from '../../kit/index.ts'
import { plural, tooLongNote } from '../../text/index.ts'
import { FileGlyph } from '../files/FileGlyph.tsx'
import { linesOf } from '../files/linesOf.ts'
import { nameOf } from '../files/paths.ts'
import { useMentions } from './useMentions.ts'

export interface AttachedSelection {
  readonly path: string
  readonly text: string
}

/** What goes with the next question. */
export interface Draft {
  readonly text: string
  /** The open file and what is selected in it go along. */
  readonly withOpenFile: boolean
  readonly files: readonly string[]
  readonly selection: AttachedSelection | null
}

interface Props {
  readonly mode: ChatMode
  readonly draft: Draft
  readonly onChange: (change: Partial<Draft>) => void
  readonly openFile: string | null
  readonly autoRun: boolean
  readonly onAutoRun: (on: boolean) => void
  readonly canSend: boolean
  readonly onSend: () => void
  /** Ends the answer under way; absent when none can be ended. */
  readonly onStop: (() => void) | null
  readonly error: string | null
  readonly field: Ref<HTMLTextAreaElement>
}

const PLACEHOLDERS: Readonly<Record<ChatMode, string>> = {
  agent: 'Tell the agent what to build or fix… (@ to add files)',
  ask: 'Ask about your code… (@ to add files, Ctrl+L sends a selection)',
}

export function Composer(props: Props) {
  const { mode, draft, onChange, openFile, autoRun, onAutoRun, canSend, onSend, onStop, error, field } = props
  const { suggestions, close } = useMentions(draft.text)
  const send = sendOnEnter(onSend)
  const choose = (path: string, input: HTMLTextAreaElement | null | undefined) => {
    onChange({ text: close(), files: [...draft.files.filter(each => each !== path), path] })
    input?.focus()
  }
  const press = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    const [first] = suggestions
    if (first === undefined) return send(event)
    if (event.key !== 'Enter' && event.key !== 'Tab' && event.key !== 'Escape') return
    event.preventDefault()
    if (event.key === 'Escape') close()
    else choose(first, event.currentTarget)
  }
  return (
    <form
      className="composer"
      onSubmit={event => {
        event.preventDefault()
        onSend()
      }}
    >
      <Attachments draft={draft} openFile={openFile} onChange={onChange} />
      {suggestions.length > 0 && (
        <ul className="menu mentions">
          {suggestions.map(path => (
            <li key={path}>
              <button
                type="button"
                className="row"
                onClick={event => choose(path, event.currentTarget.form?.querySelector('textarea'))}
              >
                <FileGlyph name={path} />
                <span className="grow">{path}</span>
              </button>
            </li>
          ))}
        </ul>
      )}
      <textarea
        data-kept
        ref={field}
        rows={3}
        aria-label="Message"
        placeholder={PLACEHOLDERS[mode]}
        value={draft.text}
        onChange={event => onChange({ text: event.target.value })}
        onKeyDown={press}
      />
      <div className="composer-foot">
        {mode === 'agent' ? (
          <span className="auto-run" title="Run commands without asking each time">
            <Switch label="Auto-run commands" checked={autoRun} onChange={onAutoRun} />
            <span className="hint">Auto-run</span>
          </span>
        ) : (
          <span className="hint">Proposes changes you apply</span>
        )}
        {onStop ? (
          <button type="button" className="button small stop end" onClick={onStop}>
            <Icon name="stop" size={13} />
            Stop
          </button>
        ) : (
          <button type="submit" className="button small primary end" disabled={!canSend}>
            {mode === 'agent' ? 'Run agent' : 'Send'}
          </button>
        )}
      </div>
      <ErrorNote error={error ?? tooLongNote(draft.text, CODE_LIMITS.message)} />
    </form>
  )
}

function Attachments({ draft, openFile, onChange }: Pick<Props, 'draft' | 'openFile' | 'onChange'>) {
  const { withOpenFile, files, selection } = draft
  return (
    <div className="composer-chips">
      <button
        type="button"
        className="chip file-chip"
        title="Include the open file and selection"
        aria-pressed={withOpenFile}
        onClick={() => onChange({ withOpenFile: !withOpenFile })}
      >
        {openFile && <FileGlyph name={openFile} />}
        <span className="grow">{openFile ? nameOf(openFile) : 'No file open'}</span>
      </button>
      {files.map(path => (
        <Attachment
          key={path}
          path={path}
          text={nameOf(path)}
          remove={`Remove ${path}`}
          onRemove={() => onChange({ files: files.filter(each => each !== path) })}
        />
      ))}
      {selection && (
        <Attachment
          path={selection.path}
          text={`${plural(linesOf(selection.text).length, 'line')} of ${nameOf(selection.path)}`}
          remove="Remove the selection"
          onRemove={() => onChange({ selection: null })}
        />
      )}
    </div>
  )
}

interface AttachmentProps {
  readonly path: string
  readonly text: string
  readonly remove: string
  readonly onRemove: () => void
}

function Attachment({ path, text, remove, onRemove }: AttachmentProps) {
  return (
    <span className="chip file-chip" title={path}>
      <FileGlyph name={path} />
      <span className="grow">{text}</span>
      <button type="button" className="chip-remove" aria-label={remove} onClick={onRemove}>
        <Icon name="x" size={11} />
      </button>
    </span>
  )
}
