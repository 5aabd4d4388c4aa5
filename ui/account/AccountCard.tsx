import '../styles/account.css'
import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { ACCOUNT_SITE } from '../../src/shared/accountService.ts'
import type { AccountStatus } from '../../src/shared/bridge/index.ts'
import { Notice, StatusLabel } from '../kit/index.ts'
import { useAction } from '../store/useAction.ts'
import { appStore, useAppStore } from '../store/useAppStore.ts'
import { useAttempt } from '../store/useAttempt.ts'
import type { StatusInfo } from '../text/index.ts'
import { ConfirmEmail } from './ConfirmEmail.tsx'

/** Whether this computer is signed in to the user's account, and what can be done about it. */
export function AccountCard() {
  const { account } = useAppStore()
  return account && <Card account={account} />
}

const SIGNED_OUT = {
  signed_out: {
    title: 'Not signed in',
    text: 'Sign in to reach this computer from your phone without pairing codes. You sign in in your browser; no password is typed here.',
    action: 'Sign in',
  },
  expired: {
    title: 'Signed out',
    text: 'Your sign-in on this computer has ended (signed out elsewhere, removed from the account, or expired). Sign in again to keep using your signed-in devices.',
    action: 'Sign in',
  },
  unreachable: {
    title: 'Account unavailable',
    text: 'Velmora’s account service could not be reached.',
    action: 'Try again',
  },
} as const

function Card({ account }: { readonly account: AccountStatus }) {
  const { error, attempt } = useAttempt()
  const { busy, act } = useAction()
  const title = useRef<HTMLElement>(null)
  const { state, user } = account

  // The pressed button has gone with the old state, and the next Enter must not press what took its place.
  useLayoutEffect(() => {
    if (busy && document.activeElement === document.body) title.current?.focus({ preventScroll: true })
  }, [state])

  const run = (call: () => Promise<AccountStatus>) => () =>
    act(() => attempt(async () => appStore.setAccount(await call())))
  const card = (heading: string, text: ReactNode, actions?: ReactNode, problem = error) => (
    <div className="card account-card">
      <strong ref={title} tabIndex={-1}>
        {heading}
      </strong>
      {text}
      {problem && <Notice tone="attention">{problem}</Notice>}
      {actions && <div className="actions">{actions}</div>}
    </div>
  )

  if (account.signInMissing) {
    return card(
      'Not signed in',
      <p>Signing in isn’t built yet. Everything on this computer works without it.</p>,
    )
  }
  if (state === 'signing_in') {
    return card(
      'Finish signing in in your browser',
      <p role="status">
        Velmora opened {ACCOUNT_SITE} in your browser. Sign in there and choose Continue; this window updates
        by itself.
      </p>,
      <button type="button" className="button" onClick={() => attempt(velmora.cancelSignIn)}>
        Cancel
      </button>,
    )
  }
  if (state === 'signed_in') {
    const email = user?.email ?? ''
    const confirmed = user?.emailVerified === true
    return card(
      email,
      <>
        <StatusLabel info={signedInLabel(account)} />
        {!confirmed && <ConfirmEmail email={email} />}
      </>,
      <>
        <button
          type="button"
          className="button"
          onClick={() => attempt(() => velmora.openAccountPage('devices'))}
        >
          Devices
        </button>
        <button type="button" className="button" disabled={busy} onClick={run(velmora.refreshAccount)}>
          Refresh
        </button>
        <button type="button" className="button danger end" disabled={busy} onClick={run(velmora.signOut)}>
          Sign out
        </button>
      </>,
      error ?? (confirmed ? account.problem : null),
    )
  }
  const { title: heading, text, action } = SIGNED_OUT[state]
  return card(
    heading,
    <p>{text}</p>,
    <>
      <button type="button" className="button primary" disabled={busy} onClick={run(velmora.signIn)}>
        {action}
      </button>
      {state === 'signed_out' && (
        <button
          type="button"
          className="button"
          onClick={() => velmora.openAccountPage('signup').catch(() => {})}
        >
          Create an account
        </button>
      )}
    </>,
    error ?? (state === 'signed_out' ? account.problem : null),
  )
}

function signedInLabel({ user, device }: AccountStatus): StatusInfo {
  if (!user?.emailVerified) return { label: 'Email not confirmed', tone: 'attention', lit: true }
  return device?.enrolled
    ? { label: 'Signed in', tone: 'ok' }
    : { label: 'Joining your account…', tone: 'attention' }
}
