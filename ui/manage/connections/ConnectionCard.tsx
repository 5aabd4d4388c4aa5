import { useState } from 'react'
import { type Connection, needsToken, type ServerTool } from '../../../src/shared/bridge/index.ts'
import { ConfirmButton, ErrorNote, Notice, StatusLabel, takeFocus } from '../../kit/index.ts'
import { useAction } from '../../store/useAction.ts'
import { useAppValue } from '../../store/useAppStore.ts'
import { useAttempt } from '../../store/useAttempt.ts'
import { formatWhen, plural } from '../../text/index.ts'
import { CONNECTION_STATUS_LABELS, methodLabel } from './connectionLabels.ts'
import { EditConnection } from './EditConnection.tsx'
import { ToolChoices } from './ToolChoices.tsx'
import { toolsAnchor } from './toolsAnchor.ts'

/** One connection: how it stands, and what can be done about it. The list brings every change. */
export function ConnectionCard({ connection }: { readonly connection: Connection }) {
  const { id, service, config, status, detail, hasSecret, trouble } = connection
  const { error, attempt } = useAttempt()
  const { busy: acts, act } = useAction(attempt)
  const { busy: removes, act: actLast } = useAction(attempt)
  const [showsTools, setShowsTools] = useState(false)
  const [showsToken, setShowsToken] = useState(false)
  const [form, setForm] = useState<'unopened' | 'open' | 'closed'>('unopened')
  const hasTools = config.method === 'mcp' && config.tools.length > 0
  // The record keeps what the last test found, but the program may be gone since.
  const failed = useAppValue('providers').find(each => each.id === `conn-${id}` && each.state === 'failed')
  // A server that can't start is tried again by itself; other trouble waits for the user.
  const needsSignIn = trouble?.needsSignIn === true
  // A test that waits for the sign-in holds up nothing: another press opens the page again.
  const busy = removes || (acts && !needsSignIn)
  const isPassing = failed !== undefined && trouble?.kind !== 'token' && !needsSignIn
  const shownStatus = isPassing ? 'unavailable' : trouble ? 'requires_setup' : status

  const test = () => act(() => velmora.testConnection(id))
  const signIn = () => attempt(() => velmora.testConnection(id))
  const remove = () => actLast(() => velmora.deleteConnection(id))
  const replaceToken = (secret: string) =>
    act(async () => {
      await velmora.updateConnection(id, { secret })
      setShowsToken(false)
      await velmora.testConnection(id)
    })
  if (form === 'open') return <EditConnection connection={connection} onDone={() => setForm('closed')} />
  return (
    <article className="card item" data-connection={id} aria-label={service}>
      <div className="item-head">
        <h3>{service}</h3>
        <StatusLabel info={CONNECTION_STATUS_LABELS[shownStatus]} />
      </div>
      <Facts connection={connection} />
      {trouble ? (
        <Notice tone="attention">{trouble.detail}</Notice>
      ) : (
        <p className="item-text">{failed?.detail ?? detail}</p>
      )}
      <ErrorNote error={error} />
      <div className="actions">
        <button type="button" className="button small" disabled={busy} onClick={needsSignIn ? signIn : test}>
          {needsSignIn ? 'Sign in' : busy ? 'Testing…' : 'Test'}
        </button>
        <button
          ref={form === 'closed' ? takeFocus : undefined}
          type="button"
          className="button small"
          disabled={busy}
          onClick={() => setForm('open')}
        >
          Edit
        </button>
        {hasTools && (
          <button
            type="button"
            className="button small"
            data-anchor={toolsAnchor(id)}
            aria-expanded={showsTools}
            onClick={() => setShowsTools(!showsTools)}
          >
            {showsTools ? 'Hide tools' : 'Choose tools'}
          </button>
        )}
        {needsToken(connection) && (
          <button
            type="button"
            className="button small quiet"
            aria-expanded={showsToken}
            onClick={() => setShowsToken(!showsToken)}
          >
            {hasSecret ? 'Replace token' : 'Add token'}
          </button>
        )}
        <span className="end">
          <ConfirmButton
            label="Remove"
            confirmLabel="Yes, remove"
            disabled={busy}
            asksMeanwhile
            onConfirm={remove}
          />
        </span>
      </div>
      {showsToken && <TokenRow busy={busy} onSave={replaceToken} />}
      {showsTools && hasTools && (
        <ToolChoices connection={connection} tools={config.tools} disabled={busy} attempt={attempt} />
      )}
    </article>
  )
}

function Facts({ connection }: { readonly connection: Connection }) {
  const { config, capabilities, hasSecret, lastTest } = connection
  const { tools, domains, apps, directories } = capabilities
  const cost = config.method === 'mcp' ? tokensOf(config.tools) : 0
  const provided = [
    tools.length > 0 ? plural(tools.length, 'tool') : '',
    domains.join(', '),
    apps.join(', '),
    directories.join(', '),
  ].filter(Boolean)
  return (
    <p className="item-facts">
      {methodLabel(connection)}
      {provided.length > 0 && (
        <>
          {' · agents given it may use '}
          <b>{provided.join(' · ')}</b>
        </>
      )}
      {hasSecret && ' · token stored'}
      {lastTest && ` · tested ${formatWhen(lastTest.at)}`}
      {cost > 0 && ` · its tools take about ${cost.toLocaleString('en-US')} tokens of the model’s room`}
    </p>
  )
}

const CHARS_PER_TOKEN = 4

/** How much of each request the descriptions of the allowed tools take, roughly. */
function tokensOf(tools: readonly ServerTool[]): number {
  const allowed = tools.filter(({ enabled }) => enabled)
  const characters = allowed.reduce((sum, { toldChars = 0 }) => sum + toldChars, 0)
  return Math.ceil(characters / CHARS_PER_TOKEN / 10) * 10
}

/** What was typed goes with the row, so that no unseen rest becomes part of the next token. */
function TokenRow(props: { readonly busy: boolean; readonly onSave: (token: string) => void }) {
  const [token, setToken] = useState('')
  return (
    <div className="token-row">
      <input
        ref={takeFocus}
        className="text-field code"
        type="password"
        aria-label="New token"
        autoComplete="off"
        value={token}
        onChange={event => setToken(event.target.value)}
      />
      <button
        type="button"
        className="button small"
        disabled={props.busy || !token}
        onClick={() => props.onSave(token)}
      >
        Save and test
      </button>
    </div>
  )
}
