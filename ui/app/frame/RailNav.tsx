import type { ReactNode } from 'react'
import type { AiStatus, NodeStatus } from '../../../src/shared/bridge/index.ts'
import type { View } from '../../../src/shared/route.ts'
import { Icon, type IconName, StatusDot } from '../../kit/index.ts'
import type { AppSnapshot } from '../../store/snapshot.ts'
import { type Go, type NavKey, navKey } from '../routes.ts'
import { type Activity, activityTab } from './activity.ts'

interface RailNavProps {
  readonly view: View
  readonly snapshot: AppSnapshot
  readonly activity: Activity
  readonly collapsed: boolean
  readonly go: Go
  readonly onNewTask: () => void
}

/** The eight ways into the application. */
export function RailNav({ view, snapshot, activity, collapsed, go, onNewTask }: RailNavProps) {
  const current = navKey(view)
  const entry = (key: NavKey, icon: IconName, label: string, onOpen: () => void, aside?: ReactNode) => (
    <button
      type="button"
      className="row nav-entry"
      data-nav={key}
      title={collapsed ? label : undefined}
      aria-current={current === key ? 'page' : undefined}
      onClick={onOpen}
    >
      <Icon name={icon} size={17} />
      <span className="grow rail-label">{label}</span>
      {aside}
    </button>
  )
  const openActivity = () => go({ view: current === 'activity' ? view : activityTab(activity) })
  return (
    <div className="rail-nav">
      {entry('home', 'plus', 'New task', onNewTask, <span className="nav-hint rail-label">Ctrl N</span>)}
      {entry('code', 'braces', 'Code', () => go({ view: 'code' }))}
      {entry('council', 'council', 'Council', () => go({ view: 'council' }))}
      {entry(
        'models',
        'chip',
        'Models',
        () => go({ view: 'models' }),
        <ModelsBadge ai={snapshot.ai} node={snapshot.node} />,
      )}
      {entry('api', 'code', 'API', () => go({ view: 'api' }))}
      {entry('activity', 'pulse', 'Activity', openActivity, <ActivityBadge {...activity} />)}
      {entry('schedules', 'clock', 'Schedules', () => go({ view: 'schedules' }))}
      {entry('agents', 'spark', 'Agents', () => go({ view: 'agents' }))}
    </div>
  )
}

function ActivityBadge({ waiting, busy, open }: Activity) {
  if (waiting > 0) {
    return (
      <span className="nav-badge">
        <StatusDot tone="attention" lit />
        <span className="nav-count">{waiting}</span>
        <span className="hidden-text">{waiting === 1 ? ' needs you' : ' need you'}</span>
      </span>
    )
  }
  if (busy > 0) {
    return (
      <span className="nav-badge">
        <StatusDot tone="live" lit pulse />
        <span className="hidden-text"> {busy} working</span>
      </span>
    )
  }
  return open > 0 ? <span className="hidden-text"> {open} paused or waiting</span> : null
}

function ModelsBadge({ ai, node }: { readonly ai: AiStatus | null; readonly node: NodeStatus | null }) {
  const downloading = ai?.tasks.some(task => task.phase === 'downloading') === true
  if (downloading || ai?.server.state === 'starting') {
    return (
      <span className="nav-badge">
        <StatusDot tone="live" lit pulse />
        <span className="hidden-text">{downloading ? ' downloading' : ' loading'}</span>
      </span>
    )
  }
  if (ai?.server.state !== 'ready') return null
  const serving = node?.state === 'connected'
  return (
    <span className="nav-badge">
      <StatusDot tone={serving ? 'ok' : 'idle'} lit />
      <span className="hidden-text">{serving ? ' model loaded, serving your devices' : ' model loaded'}</span>
    </span>
  )
}
