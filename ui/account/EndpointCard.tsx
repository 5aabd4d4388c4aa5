import { CopyButton, StatusDot, Switch } from '../kit/index.ts'
import { appStore, useAppValue } from '../store/useAppStore.ts'
import type { Attempt } from '../store/useAttempt.ts'

interface EndpointCardProps {
  readonly baseUrl: string
  readonly model: string
  readonly attempt: Attempt['attempt']
}

/** Where programs send their requests, and whether this computer answers them. */
export function EndpointCard({ baseUrl, model, attempt }: EndpointCardProps) {
  const node = useAppValue('node')
  const serving = node?.state === 'connected'
  const accept = (on: boolean) => attempt(async () => appStore.setNode(await velmora.setAcceptRemote(on)))
  return (
    <section className="card endpoint" aria-label="Endpoint">
      <dl>
        <Fact name="Base URL" value={baseUrl} copyLabel="Copy the base URL" />
        <Fact name="Model" value={model} copyLabel="Copy the model name" />
      </dl>
      <div className="endpoint-state">
        <StatusDot tone={serving ? 'ok' : 'attention'} lit />
        <span>
          {serving
            ? 'This computer answers API requests.'
            : (node?.reason ?? 'This computer is not answering API requests yet.')}
        </span>
        <Switch
          label="This computer answers API requests"
          checked={node?.enabled ?? false}
          disabled={!node}
          onChange={accept}
        />
      </div>
    </section>
  )
}

function Fact(props: { readonly name: string; readonly value: string; readonly copyLabel: string }) {
  const { name, value, copyLabel } = props
  return (
    <div>
      <dt>{name}</dt>
      <dd>
        <code>{value}</code>
        <CopyButton text={value} label={copyLabel} />
      </dd>
    </div>
  )
}
