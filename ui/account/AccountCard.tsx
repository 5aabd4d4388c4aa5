import './account.css'
import { type ReactNode, useLayoutEffect, useRef } from 'react'
import type { AccountStatus } from '../../src/shared/bridge/index.ts'
import { Notice, StatusLabel, takeFocus } from '../kit/index.ts'
import { useAction } from '../store/useAction.ts'
import { appStore, useAppValue } from '../store/useAppStore.ts'
import { useAttempt } from '../store/useAttempt.ts'
import type { StatusInfo } from '../text/index.ts'
import { accountSite } from './accountSite.ts'
import { ConfirmEmail } from './ConfirmEmail.tsx'
import { NoAccounts } from './NoAccounts.tsx'

/** Whether this computer is signed in to the user's account, and what can be done about it. */
export function AccountCard() {
  const account = useAppValue('account')
  const actions = useAccountActions()
  if (!account) return null
  const site = accountSite(account)
  if (!site) return <NoAccounts />
  switch (account.state) {
    case 'signing_in':
      return <SigningIn site={site} actions={actions} />
    case 'signed_in':
      return <SignedIn account={account} actions={actions} />
    default:
      return <SignedOut state={account.state} problem={account.problem} actions={actions} />
  }
}

interface AccountActions {
  readonly busy: boolean
  readonly error: string | null
  /** For what answers the new status, one at a time. */
  run(call: () => Promise<AccountStatus>): void
  /** For what can be done at any time. */
  ask(call: () => Promise<void>): void
}

function useAccountActions(): AccountActions {
  const { error, attempt } = useAttempt()
  const { busy, act } = useAction(attempt)
  return {
    busy,
    error,
    run: call => act(async () => appStore.setAccount(await call())),
    ask: attempt,
  }
}

function SigningIn({ site, actions }: { readonly site: string; readonly actions: AccountActions }) {
  return (
    <Frame
      title="Finish signing in in your browser"
      actions={actions}
      buttons={
        <button type="button" className="button" onClick={() => actions.ask(velmora.cancelSignIn)}>
          Cancel
        </button>
      }
    >
      <p role="status">
        Velmora opened {site} in your browser. Sign in there and choose Continue; this window updates by
        itself.
      </p>
    </Frame>
  )
}

function SignedIn({
  account,
  actions,
}: {
  readonly account: AccountStatus
  readonly actions: AccountActions
}) {
  const { busy, run, ask } = actions
  const email = account.user?.email ?? ''
  const confirmed = account.user?.emailVerified === true
  return (
    <Frame
      title={email}
      actions={actions}
      problem={confirmed ? account.problem : null}
      buttons={
        <>
          <button
            type="button"
            className="button"
            onClick={() => ask(() => velmora.openAccountPage('devices'))}
          >
            Devices
          </button>
          <button
            type="button"
            className="button"
            disabled={busy}
            onClick={() => run(velmora.refreshAccount)}
          >
            Refresh
          </button>
          <button
            type="button"
            className="button danger end"
            disabled={busy}
            onClick={() => run(velmora.signOut)}
          >
            Sign out
          </button>
        </>
      }
    >
      <StatusLabel info={signedInLabel(account)} />
      {!confirmed && <ConfirmEmail email={email} />}
    </Frame>
  )
}

function signedInLabel({ user, device }: AccountStatus): StatusInfo {
  if (!user?.emailVerified) return { label: 'Email not confirmed', tone: 'attention', lit: true }
  return device?.enrolled
    ? { label: 'Signed in', tone: 'ok' }
    : { label: 'Joining your account…', tone: 'attention' }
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

function SignedOut({
  state,
  problem,
  actions,
}: {
  readonly state: keyof typeof SIGNED_OUT
  readonly problem: AccountStatus['problem']
  readonly actions: AccountActions
}) {
  const { title, text, action } = SIGNED_OUT[state]
  const isNew = state === 'signed_out'
  return (
    <Frame
      title={title}
      actions={actions}
      problem={isNew ? problem : null}
      buttons={
        <>
          <button
            type="button"
            className="button primary"
            disabled={actions.busy}
            onClick={() => actions.run(velmora.signIn)}
          >
            {action}
          </button>
          {isNew && (
            <button
              type="button"
              className="button"
              onClick={() => velmora.openAccountPage('signup').catch(() => {})}
            >
              Create an account
            </button>
          )}
        </>
      }
    >
      <p>{text}</p>
    </Frame>
  )
}

interface FrameProps {
  readonly title: string
  readonly actions: AccountActions
  /** Shown unless an action has just failed. */
  readonly problem?: AccountStatus['problem']
  readonly buttons?: ReactNode
  readonly children: ReactNode
}

function Frame({ title, actions, problem, buttons, children }: FrameProps) {
  const { busy, error } = actions
  const heading = useRef<HTMLElement>(null)
  // The pressed button has gone with the state before, and the next Enter must not press what took its place.
  useLayoutEffect(() => {
    if (busy && document.activeElement === document.body) takeFocus(heading.current)
  }, [])

  const trouble = error ?? problem
  return (
    <div className="card account-card">
      <strong ref={heading} tabIndex={-1}>
        {title}
      </strong>
      {children}
      {trouble && <Notice tone="attention">{trouble}</Notice>}
      {buttons && <div className="actions">{buttons}</div>}
    </div>
  )
}
