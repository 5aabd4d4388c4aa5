import './profile.css'
import type { AccountStatus } from '../../src/shared/bridge/index.ts'
import { AccountCard } from '../account/AccountCard.tsx'
import { accountSite } from '../account/accountSite.ts'
import { useAction } from '../store/useAction.ts'
import { appStore, useAppStore } from '../store/useAppStore.ts'
import { ProfileFigures } from './ProfileFigures.tsx'
import { WorkProfile } from './WorkProfile.tsx'

/** Who uses Velmora here, what it has done for them, and what it knows about their work. */
export function ProfilePage() {
  const { account } = useAppStore()
  const user = account?.state === 'signed_in' ? account.user : undefined
  const name = user?.name || user?.email.split('@')[0] || 'You'
  return (
    <div className="profile">
      <header>
        <span className="avatar" aria-hidden>
          {[...name.trim()][0]?.toUpperCase() ?? 'Y'}
        </span>
        <div>
          <h1 className="page-heading">{name}</h1>
          {user ? (
            <p className="lede">{user.email}</p>
          ) : (
            accountSite(account) && <p className="lede">Not signed in</p>
          )}
        </div>
        {account?.state === 'signed_in' && <AccountActions />}
      </header>
      {account?.state !== 'signed_in' && <AccountCard />}
      <ProfileFigures />
      <details className="disclosure">
        <summary>
          <h2 className="section-heading">About your work</h2>
          <span className="hint">What Velmora knows, and automations it suggests</span>
        </summary>
        <WorkProfile />
      </details>
    </div>
  )
}

function AccountActions() {
  const { busy, act } = useAction()
  const open = (page: Parameters<typeof velmora.openAccountPage>[0]) => () => {
    velmora.openAccountPage(page).catch(() => {})
  }
  const signOut = async () => {
    const status: AccountStatus = await velmora.signOut()
    appStore.setAccount(status)
  }
  return (
    <div className="actions">
      <button type="button" className="button" onClick={open('account')}>
        Account
      </button>
      <button type="button" className="button" onClick={open('devices')}>
        Devices
      </button>
      <button type="button" className="button" onClick={() => appStore.go({ view: 'api' })}>
        API
      </button>
      <button type="button" className="button quiet" disabled={busy} onClick={() => act(signOut)}>
        Sign out
      </button>
    </div>
  )
}
