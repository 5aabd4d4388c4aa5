import { useState } from 'react'
import type { AccountStatus } from '../../src/shared/bridge/index.ts'
import { ErrorNote, StatusDot } from '../kit/index.ts'
import { useAction } from '../store/useAction.ts'
import { appStore } from '../store/useAppStore.ts'

/** Asks the user to open the link that was sent to their address. */
export function ConfirmEmail({ email }: { readonly email: string }) {
  const { busy, error, act } = useAction()
  const [action, setAction] = useState<'check' | 'send'>('check')
  const [info, setInfo] = useState<string | null>(null)

  const run = (next: typeof action, call: () => Promise<AccountStatus>, unconfirmed: string) =>
    act(async () => {
      setAction(next)
      setInfo(null)
      const account = await call()
      appStore.setAccount(account)
      if (account.state === 'signed_in' && !account.user?.emailVerified) setInfo(unconfirmed)
    })
  const check = () =>
    run('check', velmora.refreshAccount, 'Not confirmed yet. Open the link in the email, then try again.')
  const send = () =>
    run('send', velmora.resendVerification, `Sent. Check the inbox for ${email} (and the spam folder).`)
  return (
    <div className="confirm-email" role="status">
      <p>
        <StatusDot tone="attention" lit />
        <span>
          <strong>Confirm your email to finish signing in.</strong> We sent a link to{' '}
          <span className="code">{email}</span>. Open it, then come back here.
        </span>
      </p>
      <div className="actions">
        <button type="button" className="button small primary" disabled={busy} onClick={check}>
          {busy && action === 'check' ? 'Checking…' : 'I’ve confirmed it'}
        </button>
        <button type="button" className="button small" disabled={busy} onClick={send}>
          {busy && action === 'send' ? 'Sending…' : 'Send the link again'}
        </button>
      </div>
      {info && <p className="hint">{info}</p>}
      <ErrorNote error={error} />
    </div>
  )
}
