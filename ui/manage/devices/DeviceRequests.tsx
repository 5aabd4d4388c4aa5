import type { DeviceApprovalView } from '../../../src/shared/bridge/index.ts'
import { ErrorNote } from '../../kit/index.ts'
import { useAction } from '../../store/useAction.ts'

/** Devices of the user's account that wait to be let in. A box on the desktop asks the same. */
export function DeviceRequests({
  requests,
  onAnswered,
}: {
  readonly requests: readonly DeviceApprovalView[]
  readonly onAnswered: (left: readonly DeviceApprovalView[]) => void
}) {
  const { busy, error, act } = useAction()
  const answer = ({ deviceId }: DeviceApprovalView, allow: boolean) =>
    act(async () => onAnswered(await velmora.answerDeviceApproval(deviceId, allow)))
  return (
    <section className="items" aria-label="Devices waiting for your approval">
      {requests.map(request => (
        <article
          key={request.deviceId}
          className="card item"
          data-tone="attention"
          aria-label={`${request.name} wants to control this computer`}
        >
          <p className="request-title">
            <strong>{request.name}</strong> wants to control this computer
          </p>
          <p className="item-facts">
            Signed in to your Velmora account · {request.platform} · key{' '}
            <span className="code">{request.fingerprint}</span>
            {request.keyChanged && ' · this device was allowed before with a different key'}
          </p>
          <p className="hint">Allow only if you just signed in on that device yourself.</p>
          <div className="actions">
            <button
              type="button"
              className="button small primary"
              disabled={busy}
              onClick={() => answer(request, true)}
            >
              Allow
            </button>
            <button
              type="button"
              className="button small"
              disabled={busy}
              onClick={() => answer(request, false)}
            >
              Not now
            </button>
          </div>
        </article>
      ))}
      <ErrorNote error={error} />
    </section>
  )
}
