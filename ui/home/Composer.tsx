import { REQUEST_LIMIT } from '@velmora/core/types'
import {
  type FormEvent,
  type KeyboardEvent,
  type MouseEvent,
  type RefObject,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { Icon, sendOnEnter, takeFocus } from '../kit/index.ts'
import type { Attempt } from '../store/useAttempt.ts'
import { tooLongNote } from '../text/index.ts'
import { ComposerOptions } from './ComposerOptions.tsx'
import { useModelSwitch } from './useModelSwitch.ts'
import type { TaskOptions } from './useTaskOptions.ts'

interface ComposerProps {
  readonly field: RefObject<HTMLTextAreaElement | null>
  readonly text: string
  readonly onText: (text: string) => void
  readonly submitting: boolean
  readonly onRun: () => void
  readonly onCouncil: () => void
  readonly options: TaskOptions
  readonly attempt: Attempt['attempt']
}

/** The request, the two ways to start it, and its options on demand. */
export function Composer(props: ComposerProps) {
  const { field, text, onText, submitting, onRun, onCouncil, options, attempt } = props
  const [showsOptions, setShowsOptions] = useState(false)
  const toggle = useRef<HTMLButtonElement>(null)
  // Here, since a model goes on loading when the options are closed.
  const model = useModelSwitch(attempt)
  useLayoutEffect(() => takeFocus(field.current), [field])

  const full = tooLongNote(text, REQUEST_LIMIT)
  const disabled = submitting || text.trim() === '' || full !== null
  const submit = (event: FormEvent) => {
    event.preventDefault()
    onRun()
  }
  const closeOnEscape = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || !showsOptions || event.defaultPrevented || event.nativeEvent.isComposing)
      return
    event.preventDefault()
    setShowsOptions(false)
    toggle.current?.focus()
  }
  const typeOn = (event: MouseEvent) => {
    if (event.target !== event.currentTarget) return
    // The press itself would take the focus away again.
    event.preventDefault()
    field.current?.focus()
  }
  return (
    <form className="composer" onSubmit={submit} onKeyDown={closeOnEscape}>
      <textarea
        ref={field}
        data-kept
        id="command"
        className="growing-text"
        aria-label="What should Velmora do?"
        placeholder="Ask Velmora to do anything on this computer"
        rows={1}
        spellCheck
        value={text}
        onChange={event => onText(event.target.value)}
        onKeyDown={sendOnEnter(onRun)}
      />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the room between the buttons belongs to the field */}
      <div className="composer-bar" onMouseDown={typeOn}>
        {full && (
          <p className="composer-note" role="status">
            {full}
          </p>
        )}
        <button
          ref={toggle}
          type="button"
          className="icon-button options-toggle"
          title="Options"
          aria-expanded={showsOptions}
          onClick={() => setShowsOptions(!showsOptions)}
        >
          <Icon name="sliders" size={16} />
          <span className="hidden-text">Options</span>
          {options.changed && (
            <span className="options-flag">
              <span className="hidden-text"> changed for this task</span>
            </span>
          )}
        </button>
        <button
          type="button"
          className="button quiet"
          title="Ask the AI Council: several models debate it"
          disabled={disabled}
          onClick={onCouncil}
        >
          <Icon name="council" size={16} />
          Council
        </button>
        <button
          type="submit"
          className="icon-button send"
          title="Run (Enter)"
          aria-label="Run"
          disabled={disabled}
        >
          {submitting ? <span className="spinner" /> : <Icon name="arrow-up" />}
        </button>
      </div>
      {showsOptions && (
        <ComposerOptions
          options={options}
          switchingModel={model.switching}
          onModel={model.choose}
          onReset={() => {
            options.reset()
            toggle.current?.focus()
          }}
        />
      )}
    </form>
  )
}
