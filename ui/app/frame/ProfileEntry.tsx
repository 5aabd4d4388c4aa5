import type { AccountStatus } from '../../../src/shared/bridge/index.ts'
import { accountSite } from '../../account/accountSite.ts'

interface ProfileEntryProps {
  readonly account: AccountStatus | null
  readonly current: boolean
  readonly collapsed: boolean
  readonly onOpen: () => void
}

/** Who uses Velmora here, as far as the account says. */
export function ProfileEntry({ account, current, collapsed, onOpen }: ProfileEntryProps) {
  const user = account?.state === 'signed_in' ? account.user : undefined
  const name = user?.name || user?.email
  const letter = [...(name ?? 'You').trim()][0]?.toUpperCase() ?? 'Y'
  return (
    <button
      type="button"
      className="row profile-entry"
      data-nav="profile"
      title={collapsed ? 'Your profile' : undefined}
      aria-current={current ? 'page' : undefined}
      onClick={onOpen}
    >
      <span className="avatar" aria-hidden>
        {letter}
      </span>
      <span className="grow rail-label">
        {name ?? 'Your profile'}
        {name && <span className="hidden-text"> — your profile</span>}
        {!user && accountSite(account) && <span className="profile-state">Not signed in</span>}
      </span>
    </button>
  )
}
