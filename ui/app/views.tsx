import { type FunctionComponent, memo } from 'react'
import type { View } from '../../src/shared/route.ts'
import { HomeScreen } from '../home/HomeScreen.tsx'
import { useHour } from '../store/useHour.ts'
import { lazyScreen } from './lazyScreen.tsx'
import { ScreenGuard } from './ScreenGuard.tsx'
import type { ScreenProps } from './ScreenProps.ts'

const Activity = lazyScreen(async () => (await import('../activity/ActivityPage.tsx')).ActivityPage)
const Settings = lazyScreen(async () => (await import('../manage/settings/SettingsPage.tsx')).SettingsPage)

/** The screen of each view, in the order of their names. Only the first one to show comes with the page itself. */
const SCREENS: Readonly<Record<View, FunctionComponent<ScreenProps>>> = {
  agents: Settings,
  api: lazyScreen(async () => (await import('../account/ApiPage.tsx')).ApiPage),
  code: lazyScreen(async () => (await import('../code/CodeScreen.tsx')).CodeScreen),
  connections: Settings,
  council: lazyScreen(async () => (await import('../council/CouncilPage.tsx')).CouncilPage),
  done: Activity,
  home: HomeScreen,
  models: lazyScreen(async () => (await import('../models/ModelsScreen.tsx')).ModelsScreen),
  needs: Activity,
  now: Activity,
  profile: lazyScreen(async () => (await import('../profile/ProfilePage.tsx')).ProfilePage),
  schedules: Settings,
  settings: Settings,
  task: lazyScreen(async () => (await import('../task/TaskPage.tsx')).TaskPage),
}

export const Screen = memo(function Screen(props: ScreenProps) {
  useHour()
  const Shown = SCREENS[props.route.view]
  return (
    <ScreenGuard>
      <Shown {...props} />
    </ScreenGuard>
  )
})
