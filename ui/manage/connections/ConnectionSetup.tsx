import { useState } from 'react'
import {
  CONNECTION_LIMITS,
  type Connection,
  type ConnectionOption,
  needsToken,
} from '../../../src/shared/bridge/index.ts'
import { Notice, StatusLabel, takeFocus } from '../../kit/index.ts'
import { useAction } from '../../store/useAction.ts'
import { ItemForm } from '../ItemForm.tsx'
import { CONNECTION_STATUS_LABELS } from './connectionLabels.ts'
import { ServerSettings } from './ServerSettings.tsx'
import { SetupFields } from './SetupFields.tsx'
import { connectionConfig, type SetupForm, secretVariables } from './setupForm.ts'
import { useConnections } from './useConnections.ts'

/** One way of reaching a service, as far as it is filled in. Its token is a secret, and waits nowhere. */
export interface BegunSetup {
  readonly option: ConnectionOption
  readonly form: SetupForm
  /** The connection that was made of it before a test that could not be run. */
  readonly madeId: string | null
}

interface ConnectionSetupProps {
  readonly begun: BegunSetup
  readonly onChange: (begun: BegunSetup) => void
  readonly onTested: (connection: Connection) => void
  readonly onCancel: () => void
  readonly label?: string
}

/** Sets up one way of reaching a service, saves it and tests it in one step. */
export function ConnectionSetup({ begun, label, onChange, onTested, onCancel }: ConnectionSetupProps) {
  const { option, form } = begun
  const { method, title, what, needs } = option
  const [token, setToken] = useState('')
  /** Of the server's hidden settings. */
  const [typed, setTyped] = useState<Readonly<Record<number, string>>>({})
  const { busy, error, act } = useAction()
  const made = useConnections()?.find(({ id }) => id === begun.madeId)
  const change = (fields: Partial<SetupForm>) => onChange({ ...begun, form: { ...form, ...fields } })

  const config = connectionConfig(method, form)
  const asksForToken = needsToken({ config })

  const save = () =>
    act(async () => {
      const hidden = secretVariables(form, typed)
      const input = {
        service: form.name,
        config,
        ...(asksForToken && token && { secret: token }),
        ...(Object.keys(hidden).length > 0 && { secretVariables: hidden }),
      }
      // After a test that could not be run, another press changes what it made.
      const { id } = begun.madeId
        ? await velmora.updateConnection(begun.madeId, input)
        : await velmora.createConnection(input)
      const settings = form.settings.map(each => ({ ...each, isStored: each.isHidden }))
      onChange({ ...begun, form: { ...form, settings }, madeId: id })
      setToken('')
      setTyped({})
      onTested(await velmora.testConnection(id))
    })
  return (
    <ItemForm
      kept
      label={label ?? `Set up ${title}`}
      title={title}
      error={error}
      buttons={
        <>
          <button
            type="button"
            className="button primary"
            disabled={busy || !form.name.trim()}
            onClick={save}
          >
            {busy ? 'Testing…' : 'Save and test'}
          </button>
          <button type="button" className="button quiet" disabled={busy} onClick={onCancel}>
            Cancel
          </button>
        </>
      }
    >
      {busy && made?.trouble?.needsSignIn && <Notice tone="attention">{made.trouble.detail}</Notice>}
      <p className="hint">{what}</p>
      {needs.length > 0 && (
        <ul className="needs">
          {needs.map(need => (
            <li key={need}>• {need}</li>
          ))}
        </ul>
      )}
      <label className="field">
        <span>Name</span>
        <input
          ref={enterForm}
          className="text-field"
          maxLength={CONNECTION_LIMITS.service}
          autoComplete="off"
          value={form.name}
          onChange={event => change({ name: event.target.value })}
        />
      </label>
      <SetupFields method={method} form={form} onChange={change} />
      {asksForToken && (
        <div className="field">
          <label htmlFor="connection-token">Token</label>
          <input
            id="connection-token"
            className="text-field code"
            type="password"
            autoComplete="off"
            value={token}
            onChange={event => setToken(event.target.value)}
          />
          <p className="hint">
            Stored encrypted by your operating system; agents never see it.
            {begun.madeId && ' Leave it empty to keep the one that is stored.'}
          </p>
        </div>
      )}
      {method === 'mcp' && (
        <ServerSettings
          settings={form.settings}
          typed={typed}
          onChange={settings => change({ settings })}
          onType={setTyped}
        />
      )}
    </ItemForm>
  )
}

/** The form may be shorter than the list of ways in whose place it comes, so its beginning could be out of sight. */
function enterForm(field: HTMLInputElement | null): void {
  field?.closest('.card')?.scrollIntoView({ block: 'nearest' })
  takeFocus(field)
}

export function Tested({
  connection,
  onDone,
}: {
  readonly connection: Connection
  readonly onDone: () => void
}) {
  const { service, status, detail, config } = connection
  return (
    <section className="card item" aria-label="Connection tested">
      <div className="item-head">
        <h3>{service}</h3>
        <StatusLabel info={CONNECTION_STATUS_LABELS[status]} />
      </div>
      <p className="item-text">{detail}</p>
      {config.method === 'mcp' && status === 'connected' && (
        <p className="hint">Next: choose which of its tools agents may use (on its card below).</p>
      )}
      <p className="hint">Give it to an agent in Settings → Agents → Edit → “Connections it may use”.</p>
      <div className="actions">
        <button ref={takeFocus} type="button" className="button primary" onClick={onDone}>
          Done
        </button>
      </div>
    </section>
  )
}
