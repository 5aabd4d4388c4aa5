import './api.css'
import { useState } from 'react'
import { API_KEY_PREFIX } from '../../src/shared/accountService.ts'
import type { AccountStatus } from '../../src/shared/bridge/index.ts'
import { CopyButton, ErrorNote, TabList, tabId } from '../kit/index.ts'
import { useAction } from '../store/useAction.ts'
import { appStore, useAppValue } from '../store/useAppStore.ts'
import { type Attempt, useAttempt } from '../store/useAttempt.ts'
import { apiSample, SAMPLE_KINDS, type SampleKind } from './apiSample.ts'
import { EndpointCard } from './EndpointCard.tsx'
import { KeysCard } from './KeysCard.tsx'
import { NoAccounts } from './NoAccounts.tsx'
import { useApiKeys } from './useApiKeys.ts'

/** How any program reaches the models on the user's computers. */
export function ApiPage() {
  const account = useAppValue('account')
  return (
    <div className="api-page">
      <header>
        <h1 className="page-heading">API</h1>
        <p className="lede">
          Use the models on your computers from any app, script or server — one OpenAI-compatible endpoint.
          Requests reach a computer of yours; nothing runs on Velmora’s servers.
        </p>
      </header>
      {account?.apiOrigin ? <Endpoint account={account} /> : account && <NoAccounts />}
    </div>
  )
}

function Endpoint({ account }: { readonly account: AccountStatus }) {
  const ai = useAppValue('ai')
  const { error, attempt } = useAttempt()
  const keysAvailable = account.state === 'signed_in' && account.user?.emailVerified === true
  const keys = useApiKeys(keysAvailable, attempt)

  const baseUrl = `${account.apiOrigin}/v1`
  const model = ai?.server.modelId ?? ai?.installed[0]?.modelId ?? 'your-model'
  return (
    <>
      <EndpointCard baseUrl={baseUrl} model={model} attempt={attempt} />
      {keysAvailable ? <KeysCard keys={keys} /> : <SignInCard attempt={attempt} />}
      <ErrorNote error={error} />
      <QuickStart baseUrl={baseUrl} model={model} apiKey={keys.secret ?? `${API_KEY_PREFIX}your_key`} />
    </>
  )
}

function SignInCard({ attempt }: Pick<Attempt, 'attempt'>) {
  const { busy, act } = useAction(attempt)
  return (
    <section className="card sign-in-card">
      Sign in to create API keys.
      <button
        type="button"
        className="button primary"
        disabled={busy}
        onClick={() => act(async () => appStore.setAccount(await velmora.signIn()))}
      >
        Sign in
      </button>
    </section>
  )
}

const PANEL_ID = 'api-sample'

function QuickStart(props: { readonly baseUrl: string; readonly model: string; readonly apiKey: string }) {
  const { baseUrl, model, apiKey } = props
  const [kind, setKind] = useState<SampleKind>('python')
  const sample = apiSample(kind, baseUrl, model, apiKey)
  return (
    <section className="card" aria-label="Quick start">
      <h2 className="section-heading">Quick start</h2>
      <TabList label="Language" tabs={SAMPLE_KINDS} selected={kind} onSelect={setKind} panelId={PANEL_ID} />
      <div id={PANEL_ID} className="well" role="tabpanel" aria-labelledby={tabId(PANEL_ID, kind)}>
        <pre>{sample}</pre>
        <CopyButton text={sample} label="Copy the example" />
      </div>
      <p className="hint">
        Works with any OpenAI-compatible client: chat completions with streaming, and the model list at{' '}
        <code>/v1/models</code>. Requests and usage are in{' '}
        <button type="button" className="link" onClick={() => appStore.go({ view: 'models' })}>
          Models
        </button>
        .
      </p>
    </section>
  )
}
