import { Suspense, startTransition, useCallback, useEffect, useState } from 'react'
import type { Route } from '../../src/shared/route.ts'
import { Mark } from '../kit/index.ts'
import { appStore, useAppStore } from '../store/useAppStore.ts'
import { useAttempt } from '../store/useAttempt.ts'
import { WelcomeFlow } from '../welcome/WelcomeFlow.tsx'
import { Announcer } from './Announcer.tsx'
import { activityOf, activityTab } from './frame/activity.ts'
import { Banners } from './frame/Banners.tsx'
import { Rail } from './frame/Rail.tsx'
import { TitleBar } from './frame/TitleBar.tsx'
import { useRailCollapsed } from './frame/useRailCollapsed.ts'
import { isTypingTarget, type PageCommand, pageCommand, pressedIn, useUnclaimedKeys } from './keys.ts'
import { allScreensFetched, fetchScreens } from './lazyScreen.tsx'
import { CommandPalette } from './palette/CommandPalette.tsx'
import { ShortcutsSheet } from './palette/ShortcutsSheet.tsx'
import { type Go, HOME, move, START, viewGroupKey, viewTitle } from './routes.ts'
import { MAIN_ID, useArrival } from './useArrival.ts'
import { useStopKey } from './useStopKey.ts'
import { Screen } from './views.tsx'

const CODE: Route = { view: 'code' }

type Dialog = 'palette' | 'shortcuts'

/** Where the page is, what shows there, and the keys that work everywhere. */
export function App() {
  const snapshot = useAppStore()
  const [{ route, back, codeOpened }, setPlace] = useState(START)
  const [dialog, setDialog] = useState<Dialog | null>(null)
  const [collapsed, toggleRail] = useRailCollapsed()
  const { ready, settings, replayingWelcome } = snapshot
  const welcoming = ready && settings !== null && (replayingWelcome || !settings.onboardingCompleted)

  const go = useCallback<Go>(target => {
    const arrive = () => setPlace(place => move(place, target))
    // The page stays where it is until a screen has been fetched that wasn't there yet.
    if (allScreensFetched()) arrive()
    else startTransition(arrive)
  }, [])
  const leaveTask = useCallback(() => go(back), [go, back])
  const search = useCallback(() => setDialog('palette'), [])
  const newTask = useCallback(() => {
    go(HOME)
    document.getElementById('command')?.focus()
  }, [go])
  // An action of one dialog may have opened the other.
  const close = (which: Dialog) => setDialog(open => (open === which ? null : open))

  const run = (command: PageCommand) => {
    switch (command) {
      case 'palette':
        return setDialog(dialog === 'palette' ? null : 'palette')
      case 'shortcuts':
        return setDialog('shortcuts')
      case 'toggle-rail':
        return toggleRail()
      case 'new-task':
        return newTask()
      case 'activity':
        return go({ view: activityTab(activityOf(snapshot)) })
      default:
        return go({ view: command })
    }
  }

  const stopping = useAttempt()
  useStopKey(() => stopping.attempt(() => velmora.stopAll()))

  useEffect(() => appStore.setNavigator(go), [go])
  useEffect(() => {
    if (ready) fetchScreens()
  }, [ready])
  useArrival(route, welcoming)
  useUnclaimedKeys(event => {
    if (event.key === 'Escape') {
      const target = pressedIn(event)
      if (dialog || welcoming || route.view !== 'task') return
      if (isTypingTarget(target)) target.blur()
      else leaveTask()
      return
    }
    const command = ready && !welcoming ? pageCommand(event) : null
    if (!command || (dialog && command !== 'palette' && command !== 'shortcuts')) return
    event.preventDefault()
    run(command)
  })

  if (!ready) return <Splash error={snapshot.loadError} />
  if (welcoming) {
    return (
      <div className="gate">
        <TitleBar label="" />
        <WelcomeFlow />
      </div>
    )
  }
  return (
    <div className="app">
      <SkipLink />
      <Rail
        view={route.view}
        taskId={route.view === 'task' ? (route.taskId ?? null) : null}
        go={go}
        onSearch={search}
        onNewTask={newTask}
        collapsed={collapsed}
        onToggle={toggleRail}
      />
      <div className="column">
        <TitleBar label={viewTitle(route)} go={go} />
        {/* Outside of what scrolls: nobody is to miss that everything stands still. */}
        <Banners go={go} failure={stopping.error} />
        <main id={MAIN_ID} className="main" tabIndex={-1} data-view={route.view}>
          <Suspense>
            {route.view !== 'code' && (
              <div className="screen" key={viewGroupKey(route)}>
                <Screen route={route} back={leaveTask} />
              </div>
            )}
            {/* Keeps its files, terminals and streams while another view shows. */}
            {codeOpened && (
              <div className="code-host" hidden={route.view !== 'code'}>
                <Screen route={CODE} back={leaveTask} visible={route.view === 'code'} />
              </div>
            )}
          </Suspense>
        </main>
      </div>
      <Announcer />
      {dialog === 'palette' && (
        <CommandPalette
          go={go}
          onClose={() => close('palette')}
          onShortcuts={() => setDialog('shortcuts')}
          onNewTask={newTask}
        />
      )}
      {dialog === 'shortcuts' && <ShortcutsSheet onClose={() => close('shortcuts')} />}
    </div>
  )
}

function Splash({ error }: { readonly error: string | null }) {
  return (
    <div className="gate">
      <TitleBar label="" />
      <div className="splash" role="status">
        <Mark state="idle" size={44} />
        <strong>Velmora</strong>
        <p>{error ?? 'Starting…'}</p>
      </div>
    </div>
  )
}

function SkipLink() {
  return (
    <a
      className="skip-link"
      href={`#${MAIN_ID}`}
      onClick={event => {
        // The address stays as it is: the page moves by its own routes.
        event.preventDefault()
        document.getElementById(MAIN_ID)?.focus()
      }}
    >
      Skip to content
    </a>
  )
}
