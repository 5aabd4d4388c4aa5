import '../../styles/rail.css'
import { memo, type RefObject, useCallback, useEffect, useMemo, useRef } from 'react'
import { RECENT_CONVERSATIONS, type TaskView } from '../../../src/shared/bridge/index.ts'
import type { View } from '../../../src/shared/route.ts'
import { stuckTasks } from '../../../src/shared/stuckTasks.ts'
import { ErrorNote, IconButton, Mark } from '../../kit/index.ts'
import { ObservingIndicator } from '../../manage/observation/ObservingIndicator.tsx'
import { conversationsOf } from '../../store/conversations.ts'
import { useAction } from '../../store/useAction.ts'
import { useAppStore } from '../../store/useAppStore.ts'
import { activityText, BUSY_TASK_STATES } from '../../text/index.ts'
import { type Go, navKey } from '../routes.ts'
import { stopShortcutText } from '../stopShortcut.ts'
import { activityOf, markState } from './activity.ts'
import { PerfDock } from './PerfDock.tsx'
import { ProfileEntry } from './ProfileEntry.tsx'
import { RailNav } from './RailNav.tsx'
import { RailTask } from './RailTask.tsx'

interface RailProps {
  readonly view: View
  /** The task whose page shows. */
  readonly taskId: string | null
  readonly go: Go
  readonly onSearch: () => void
  readonly onNewTask: () => void
  readonly collapsed: boolean
  readonly onToggle: () => void
}

export const Rail = memo(function Rail(props: RailProps) {
  const { view, taskId, go, onSearch, onNewTask, collapsed, onToggle } = props
  const snapshot = useAppStore()
  const activity = activityOf(snapshot)
  const asking = [...snapshot.approvals, ...snapshot.questions]
  const waiting = new Set([
    ...asking.map(({ taskId }) => taskId),
    ...stuckTasks(snapshot.tasks, asking).map(({ id }) => id),
  ])
  const openTask = useCallback((id: string) => go({ view: 'task', taskId: id }), [go])
  const openModels = useCallback(() => go({ view: 'models' }), [go])
  const { busy, error, act } = useAction()
  const stopAll = useCallback(() => act(() => velmora.stopAll()), [act])
  const turnOn = useCallback(() => act(() => velmora.setAutomationEnabled(true)), [act])
  const current = navKey(view)
  const recent = useMemo(() => conversationsOf(snapshot.tasks, RECENT_CONVERSATIONS), [snapshot.tasks])
  const list = useRef<HTMLElement>(null)
  useShowNewest(list, snapshot.tasks[0])
  return (
    <nav className="rail" aria-label="Velmora" data-collapsed={collapsed}>
      <div className="rail-top">
        <button type="button" className="brand" title="New task" onClick={onNewTask}>
          <Mark state={markState(snapshot)} size={22} />
          <span className="rail-label">Velmora</span>
        </button>
        <IconButton icon="search" label="Search" title="Search (Ctrl+K)" onClick={onSearch} />
        <IconButton
          icon="sidebar"
          label={collapsed ? 'Expand the sidebar' : 'Collapse the sidebar'}
          title="Sidebar (Ctrl+B)"
          aria-expanded={!collapsed}
          onClick={onToggle}
        />
      </div>
      <RailNav
        view={view}
        snapshot={snapshot}
        activity={activity}
        collapsed={collapsed}
        go={go}
        onNewTask={onNewTask}
      />
      <section ref={list} className="rail-tasks" aria-label="Recent tasks">
        {snapshot.tasks.length > 0 && <h2 className="group-label">Recent</h2>}
        {recent.map(({ id, title, task, messages }) => (
          <RailTask
            key={id}
            task={task}
            title={title}
            current={messages.includes(taskId ?? '')}
            waiting={waiting.has(task.id)}
            busy={snapshot.automationEnabled && BUSY_TASK_STATES.includes(task.state)}
            onOpen={openTask}
          />
        ))}
      </section>
      <footer className="rail-foot">
        <ObservingIndicator go={go} />
        <PerfDock
          on={snapshot.automationEnabled}
          busy={busy}
          shortcut={stopShortcutText(snapshot.settings)}
          activity={activityText({
            automationEnabled: snapshot.automationEnabled,
            running: activity.busy,
            waiting: activity.waiting,
          })}
          working={activity.busy > 0}
          onStop={stopAll}
          onStart={turnOn}
          onOpen={openModels}
        />
        <ErrorNote error={error} />
        <div className="rail-account">
          <ProfileEntry
            account={snapshot.account}
            current={current === 'profile'}
            collapsed={collapsed}
            onOpen={() => go({ view: 'profile' })}
          />
          <IconButton
            icon="gear"
            label="Settings"
            title="Settings (Ctrl+,)"
            data-nav="settings"
            aria-current={current === 'settings' ? 'page' : undefined}
            onClick={() => go({ view: 'settings' })}
          />
        </div>
        {snapshot.info && <p className="version rail-label">Velmora {snapshot.info.version}</p>}
      </footer>
    </nav>
  )
})

/** A task that has just begun is seen in the list, unless the user is looking for another one there. */
function useShowNewest(list: RefObject<HTMLElement | null>, newest: TaskView | undefined): void {
  const { id, createdAt = '' } = newest ?? {}
  const seen = useRef(createdAt)
  useEffect(() => {
    if (seen.current && createdAt > seen.current && !list.current?.matches(':hover'))
      list.current?.scrollTo(0, 0)
    seen.current = createdAt
  }, [list, id, createdAt])
}
