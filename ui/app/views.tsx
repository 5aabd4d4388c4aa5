import { memo } from 'react'
import type { Route } from '../../src/shared/route.ts'
import { ApiPage } from '../account/ApiPage.tsx'
import { ActivityPage } from '../activity/ActivityPage.tsx'
import { HomeScreen } from '../home/HomeScreen.tsx'
import { SettingsPage } from '../manage/settings/SettingsPage.tsx'
import { TaskPage } from '../task/TaskPage.tsx'
import { type Go, pageName } from './routes.ts'
import { ScreenGuard } from './ScreenGuard.tsx'

interface ScreenProps {
  readonly route: Route
  readonly go: Go
  /** Leaves a task for where it was opened. */
  readonly back: () => void
}

/** The screen of every view but code. */
export const Screen = memo(function Screen({ route, go, back }: ScreenProps) {
  switch (route.view) {
    case 'home':
      return <HomeScreen go={go} />
    case 'api':
      return <ApiPage go={go} />
    case 'now':
    case 'needs':
    case 'done':
      return <ActivityPage tab={route.view} go={go} />
    case 'settings':
      return <SettingsPage section={route.section ?? 'general'} go={go} />
    case 'agents':
    case 'schedules':
    case 'connections':
      return <SettingsPage section={route.view} go={go} />
    case 'task':
      return <TaskPage taskId={route.taskId ?? ''} go={go} back={back} />
    default:
      return <Missing name={pageName(route)} />
  }
})

/** Keeps the code view's files, terminals and streams while another view shows. */
export const CodeHost = memo(function CodeHost({ visible }: { readonly visible: boolean }) {
  return (
    <div className="code-host" hidden={!visible}>
      <ScreenGuard>
        <Missing name={pageName({ view: 'code' })} />
      </ScreenGuard>
    </div>
  )
})

/** Stands where a screen will be. */
function Missing({ name }: { readonly name: string }) {
  return (
    <div className="empty">
      <h1>{name}</h1>
      <p>This page isn’t built yet.</p>
    </div>
  )
}
