import type { FormEvent } from 'react'
import { API_KEY_NAME_LIMIT } from '../../src/shared/bridge/index.ts'
import { CopyButton, Icon } from '../kit/index.ts'
import { formatWhen } from '../text/index.ts'
import type { ApiKeys } from './useApiKeys.ts'

/** Makes, lists and revokes the account's API keys. */
export function KeysCard({ keys }: { readonly keys: ApiKeys }) {
  const { live, secret, name, busy, setName, forgetSecret, create, revoke } = keys
  const submit = (event: FormEvent) => {
    event.preventDefault()
    create()
  }
  return (
    <section className="card keys-card" aria-label="Keys">
      <h2 className="section-heading">Keys</h2>
      {secret && (
        <div className="fresh-key" role="status">
          <strong>Your new key — copy it now, it is shown only once</strong>
          <div className="well">
            <code>{secret}</code>
            <CopyButton text={secret} label="Copy the key" />
          </div>
          <button type="button" className="link" onClick={forgetSecret}>
            I’ve saved it
          </button>
        </div>
      )}
      <form className="actions" onSubmit={submit}>
        <input
          className="text-field"
          aria-label="Key name"
          placeholder="Name, e.g. My server"
          maxLength={API_KEY_NAME_LIMIT}
          value={name}
          onChange={event => setName(event.target.value)}
        />
        <button type="submit" className="button" disabled={busy}>
          <Icon name="key" size={15} />
          Create key
        </button>
      </form>
      {!live ? (
        <p className="hint">Loading…</p>
      ) : live.length === 0 ? (
        <p className="hint">No keys yet.</p>
      ) : (
        <ul>
          {live.map(key => (
            <li key={key.id}>
              <Icon name="key" size={15} />
              <span className="grow">{key.name}</span>
              <span className="code">{key.prefix}…</span>
              <span className="hint">
                {key.lastUsedAt ? `used ${formatWhen(key.lastUsedAt)}` : 'never used'}
              </span>
              <button
                type="button"
                className="button small danger"
                disabled={busy}
                onClick={() => revoke(key.id)}
              >
                Revoke
              </button>
            </li>
          ))}
        </ul>
      )}
    </section>
  )
}
