import './share.css'
import type { NodeStatus } from '../../src/shared/bridge/index.ts'
import { accountSite } from '../account/accountSite.ts'
import { NoAccounts } from '../account/NoAccounts.tsx'
import { ErrorNote, SettingRow, StatusLabel, Switch } from '../kit/index.ts'
import { useAction } from '../store/useAction.ts'
import { appStore, useAppValue } from '../store/useAppStore.ts'
import { formatWhen } from '../text/index.ts'
import { servingLabel } from './servingLabel.ts'

/** Whether the user's other devices may use the model that runs here, and whether they do. */
export function SharePanel() {
  const account = useAppValue('account')
  const site = accountSite(account)
  return (
    <section className="card share-panel" data-anchor="share" aria-label="Share this computer">
      <h2>Share this computer</h2>
      {site ? <Sharing site={site} signedIn={account?.state === 'signed_in'} /> : account && <NoAccounts />}
    </section>
  )
}

function Sharing({ site, signedIn }: { readonly site: string; readonly signedIn: boolean }) {
  const ai = useAppValue('ai')
  const node = useAppValue('node')
  const { busy, error, act } = useAction()
  const model = ai?.models.find(({ id }) => id === ai.server.modelId)
  const accept = (on: boolean) => act(async () => appStore.setNode(await velmora.setAcceptRemote(on)))
  return (
    <>
      <p className="hint">
        Let your phone, your other computers and your API keys use{' '}
        <b>{model?.name ?? 'the model running here'}</b>.
      </p>
      <SettingRow
        label="Accept requests from my other devices"
        hint="Off unless you turn it on. Turning it off stops serving at once."
        control={
          <Switch
            label="Accept requests from my other devices"
            checked={node?.enabled === true}
            disabled={busy || !node}
            onChange={accept}
          />
        }
      />
      {node && (
        <div className="serving">
          <StatusLabel info={servingLabel(node)} />
          <p>
            {node.reason}{' '}
            {node.state === 'waiting' && !signedIn && (
              <button
                type="button"
                className="link"
                onClick={() => appStore.go({ view: 'settings', section: 'model' })}
              >
                Sign in
              </button>
            )}
          </p>
        </div>
      )}
      {node && (node.served > 0 || node.lastRequestAt || node.activeJob) && <Served node={node} />}
      <ErrorNote error={error} />
      <ul className="notes">
        <li>
          Phones and browsers reach this computer through {site}, signed in to your account. Chats in the app
          are sealed end to end to this computer.
        </li>
        <li>This computer only makes outbound connections. Nothing listens on your network.</li>
        <li>Requests never go to someone else’s computer, and nothing falls back to a paid provider.</li>
      </ul>
    </>
  )
}

function Served({ node: { served, lastRequestAt, activeJob } }: { readonly node: NodeStatus }) {
  return (
    <dl className="terms">
      <dt>Requests served</dt>
      <dd className="code">{served.toLocaleString('en-US')}</dd>
      <dt>Last request</dt>
      <dd>{formatWhen(lastRequestAt)}</dd>
      {activeJob && (
        <>
          <dt>Now</dt>
          <dd>
            {activeJob.model || 'a request'}, since {formatWhen(activeJob.since)}
          </dd>
        </>
      )}
    </dl>
  )
}
