import { memo } from 'react'
import { Icon, StatusDot } from '../../kit/index.ts'
import { useAppStore } from '../../store/useAppStore.ts'
import { useUiStatus } from '../../store/useUiStatus.ts'
import { plural } from '../../text/index.ts'
import { ReloadButton } from '../ReloadButton.tsx'
import type { Go } from '../routes.ts'
import { activityOf } from './activity.ts'

interface TitleBarProps {
  readonly label: string
  /** Without it there is nowhere to go yet, and no activity shows. */
  readonly go?: Go
}

export const TitleBar = memo(function TitleBar({ label, go }: TitleBarProps) {
  const { ready } = useUiStatus()
  return (
    <div className="title-bar">
      <div>{go && <ActivityChip go={go} />}</div>
      {/* Every view has a heading of its own. */}
      <span className="title-label" aria-hidden>
        {label}
      </span>
      <div className="title-end">
        {ready && (
          <ReloadButton className="chip" title="A newer Velmora interface is ready. Your tasks keep running.">
            <Icon name="sparkle" size={14} />
            New look ready · Reload
          </ReloadButton>
        )}
      </div>
    </div>
  )
})

function ActivityChip({ go }: { readonly go: Go }) {
  const snapshot = useAppStore()
  if (!snapshot.ready) return null
  const { waiting, busy, open } = activityOf(snapshot)
  if (waiting > 0) {
    return (
      <button type="button" className="chip" onClick={() => go({ view: 'needs' })}>
        <StatusDot tone="attention" lit />
        {waiting === 1 ? '1 needs you' : `${waiting} need you`}
      </button>
    )
  }
  if (busy === 0 && open === 0) return null
  return (
    <button type="button" className="chip" onClick={() => go({ view: 'now' })}>
      {busy > 0 ? <StatusDot tone="live" lit pulse /> : <StatusDot tone="idle" hollow />}
      {busy > 0 ? `Working on ${plural(busy, 'task')}` : `${open} paused`}
    </button>
  )
}
