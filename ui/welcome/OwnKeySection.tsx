import type { FormEvent, ToggleEvent } from 'react'
import { LedStrip, StatusDot, showWhole, takeFocus } from '../kit/index.ts'
import { useAppStore } from '../store/useAppStore.ts'
import type { KeyPhase, OwnKey } from './useOwnKey.ts'

const HELP_ID = 'own-key-help'

/** The way without a model on this computer: the user's own key, entered here or found on it. */
export function OwnKeySection({ ownKey }: { readonly ownKey: OwnKey }) {
  const { connected, isOnlyWay, open, setOpen } = ownKey
  const toggle = ({ currentTarget: section }: ToggleEvent<HTMLDetailsElement>) => {
    if (section.open === open) return
    setOpen(section.open)
    if (!section.open) return
    showWhole(section)
    takeFocus(ownKey.field.current)
  }
  return (
    <details className="card disclosure own-key" open={open} onToggle={toggle}>
      <summary>Use your own Anthropic key{!isOnlyWay && ' instead'}</summary>
      {connected ? <ConnectedKey ownKey={ownKey} /> : <KeyForm ownKey={ownKey} />}
    </details>
  )
}

function ConnectedKey({ ownKey }: { readonly ownKey: OwnKey }) {
  const { apiKey, settings } = useAppStore()
  const { phase, enterAnother } = ownKey
  const stored = apiKey?.source === 'stored'
  return (
    <div>
      <div className="key-status" role="status">
        <span aria-hidden>
          <LedStrip leds={['on', 'on', 'on', 'on', 'on']} label="" />
        </span>
        <strong>
          {phase.state === 'stored' ? 'Connected. Claude is ready.' : 'A model key is already set.'}
        </strong>
        <p>
          Key <code>{apiKey?.hint}</code>, {stored ? 'stored on this computer' : 'from ANTHROPIC_API_KEY'}
        </p>
        {settings && (
          <p>
            Model <code>{settings.model}</code>
          </p>
        )}
        {stored && (
          <button type="button" className="button small" onClick={enterAnother}>
            Use a different key
          </button>
        )}
      </div>
      <KeyFailure phase={phase} />
    </div>
  )
}

function KeyForm({ ownKey }: { readonly ownKey: OwnKey }) {
  const { text, phase, field, type, connectOwnKey } = ownKey
  const checking = phase.state === 'checking'
  const submit = (event: FormEvent) => {
    event.preventDefault()
    connectOwnKey()
  }
  return (
    <form className="field" onSubmit={submit}>
      <label htmlFor="own-key">Anthropic API key</label>
      <div className="key-entry">
        <input
          ref={field}
          id="own-key"
          className="text-field code"
          type="password"
          placeholder="sk-ant-…"
          autoComplete="off"
          spellCheck={false}
          aria-invalid={phase.state === 'failed'}
          aria-describedby={HELP_ID}
          value={text}
          onChange={event => type(event.target.value)}
        />
        <button
          type="submit"
          className="button primary"
          data-step-action
          disabled={checking || text.trim() === ''}
        >
          {checking ? 'Checking…' : 'Connect'}
        </button>
      </div>
      {checking && (
        <p ref={showWhole} className="key-check" role="status">
          <StatusDot tone="live" lit pulse />
          Asking Anthropic whether this key works…
        </p>
      )}
      <KeyFailure phase={phase} />
      <p id={HELP_ID} className="hint">
        No key yet?{' '}
        <button
          type="button"
          className="link"
          onClick={() => velmora.openExternal('anthropic-console-keys').catch(() => {})}
        >
          Create one in the Anthropic Console
        </button>{' '}
        (it opens in your browser).
      </p>
    </form>
  )
}

function KeyFailure({ phase }: { readonly phase: KeyPhase }) {
  return phase.state === 'failed' ? (
    <p ref={showWhole} className="error-note" role="alert" data-reason={phase.reason}>
      {phase.message}
    </p>
  ) : null
}
