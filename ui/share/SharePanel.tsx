import './share.css'
import { ACCOUNT_SITE } from '../../src/shared/accountService.ts'
import type { NodeStatus } from '../../src/shared/bridge/index.ts'
import { ErrorNote, SettingRow, StatusLabel, Switch } from '../kit/index.ts'
import { useAction } from '../store/useAction.ts'
import { appStore, useAppValue } from '../store/useAppStore.ts'
import { formatWhen } from '../text/index.ts'
import { servingLabel } from './servingLabel.ts'

/** Whether the user's other devices may use the model that runs here, and whether they do. */
export function SharePanel() {
  const ai = useAppValue('ai')
  const node = useAppValue('node')
  const account = useAppValue('account')
  const { busy, error, act } = useAction()
  const model = ai?.models.find(({ id }) => id === ai.server.modelId)
  const accept = (on: boolean) => act(async () => appStore.setNode(await velmora.setAcceptRemote(on)))
  return (
    <section className="card share-panel" data-anchor="share" aria-label="Share this computer">
      <h2>Share this computer</h2>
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
            {node.state === 'waiting' && account?.state !== 'signed_in' && (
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
          Phones and browsers reach this computer through {ACCOUNT_SITE}, signed in to your account. Chats in
          the app are sealed end to end to this computer.
        </li>
        <li>This computer only makes outbound connections. Nothing listens on your network.</li>
        <li>Requests never go to someone else’s computer, and nothing falls back to a paid provider.</li>
      </ul>
    </section>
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
