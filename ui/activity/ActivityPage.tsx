import './activity.css'
import { type ReactNode, useState } from 'react'
import type { Route } from '../../src/shared/route.ts'
import { activityOf } from '../app/frame/activity.ts'
import { SegmentedControl, StatusDot, TabList, tabId } from '../kit/index.ts'
import { appStore, useAppStore } from '../store/useAppStore.ts'
import { DONE_FILTERS, type DoneFilter, DonePanel } from './DonePanel.tsx'
import { placeInDone } from './donePlace.ts'
import { NeedsYouPanel } from './NeedsYouPanel.tsx'
import { NowPanel } from './NowPanel.tsx'

export const ACTIVITY_TABS = [
  {
    id: 'now',
    label: 'Now',
    lede: 'Tasks that are running, waiting for you, or paused. Each can be paused or cancelled here.',
  },
  {
    id: 'needs',
    label: 'Needs you',
    lede: 'Approvals and questions from every task. Each says what your answer allows.',
  },
  {
    id: 'done',
    label: 'Done',
    lede: 'Finished tasks with how well the result was verified, what they cost, and when.',
  },
] as const
type ActivityTab = (typeof ACTIVITY_TABS)[number]['id']

const PANEL_ID = 'activity'

/** What goes on across all tasks. */
export function ActivityPage({ route }: { readonly route: Route }) {
  const [filter, setFilter] = useState<DoneFilter>(() => placeInDone()?.filter ?? 'all')
  const { id: tab, lede } = ACTIVITY_TABS.find(({ id }) => id === route.view) ?? ACTIVITY_TABS[0]
  const { waiting, open } = activityOf(useAppStore())

  const badges: Readonly<Record<ActivityTab, ReactNode>> = {
    now: open > 0 && <span className="badge">{open}</span>,
    needs: waiting > 0 && (
      <span className="badge">
        <StatusDot tone="attention" lit />
        {waiting}
      </span>
    ),
    done: null,
  }
  const tabs = ACTIVITY_TABS.map(({ id, label }) => ({
    id,
    label: (
      <>
        {label} {badges[id]}
      </>
    ),
  }))
  return (
    <div className="activity-page">
      <h1 className="page-heading">Activity</h1>
      <p className="lede">{lede}</p>
      <div className="activity-bar">
        <TabList
          label="Activity"
          tabs={tabs}
          selected={tab}
          onSelect={view => appStore.go({ view })}
          panelId={PANEL_ID}
        />
        {tab === 'done' && (
          <SegmentedControl label="Show" value={filter} options={DONE_FILTERS} onChange={setFilter} />
        )}
      </div>
      <div id={PANEL_ID} role="tabpanel" aria-labelledby={tabId(PANEL_ID, tab)}>
        {tab === 'now' && <NowPanel />}
        {tab === 'needs' && <NeedsYouPanel />}
        {tab === 'done' && <DonePanel key={filter} filter={filter} />}
      </div>
    </div>
  )
}
