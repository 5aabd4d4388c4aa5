import type { Route, View } from '../../src/shared/route.ts'
import { settingsSectionLabel, shownSection } from '../manage/settings/settingsSections.ts'
import { PAGES } from './pages.ts'

export type Go = (route: Route) => void

export const HOME: Route = { view: 'home' }

export interface Place {
  readonly route: Route
  /** Where leaving a task leads. */
  readonly back: Route
  /** The code view has shown since the page loaded, and lives on. */
  readonly codeOpened: boolean
}

export const START: Place = { route: HOME, back: HOME, codeOpened: false }

/** From a task on to a delegated one, the way back stays where the first was opened. */
export function move(place: Place, route: Route): Place {
  const opensTask = route.view === 'task' && place.route.view !== 'task'
  return {
    route,
    back: opensTask ? place.route : place.back,
    codeOpened: place.codeOpened || route.view === 'code',
  }
}

/** Tells places apart that the user sees as different. */
export function routeKey(route: Route): string {
  switch (route.view) {
    case 'task':
      return `task:${route.taskId ?? ''}`
    case 'settings':
      return `settings:${route.section ?? 'general'}`
    case 'council':
      return `council:${route.councilId ?? ''}`
    default:
      return route.view
  }
}

/** Routes with one key share a screen, which keeps its state while the page moves between them. */
export function viewGroupKey(route: Route): string {
  const rail = navKey(route.view)
  if (rail === 'activity') return 'activity'
  const inSettings = rail === 'settings' || rail === 'schedules' || rail === 'agents'
  return inSettings ? 'settings' : routeKey(route)
}

export type NavKey =
  | 'home'
  | 'code'
  | 'council'
  | 'models'
  | 'api'
  | 'activity'
  | 'schedules'
  | 'agents'
  | 'profile'
  | 'settings'

/** The rail entry that a view belongs to; a task belongs to none. */
export function navKey(view: View): NavKey | null {
  switch (view) {
    case 'now':
    case 'needs':
    case 'done':
      return 'activity'
    case 'connections':
      return 'settings'
    case 'task':
      return null
    default:
      return view
  }
}

/** What the title bar shows. */
export function viewTitle(route: Route): string {
  return PAGES[route.view].title
}

export function documentTitle(route: Route): string {
  const name = pageName(route)
  return name ? `${name} — Velmora` : 'Velmora'
}

/** The name of what shows, without the application's. */
function pageName(route: Route): string {
  if (viewGroupKey(route) === 'settings') return `${settingsSectionLabel(shownSection(route))} · Settings`
  const { title, windowTitle = title } = PAGES[route.view]
  return windowTitle
}
