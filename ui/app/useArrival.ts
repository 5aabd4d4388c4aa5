import { useLayoutEffect, useRef } from 'react'
import type { Route } from '../../src/shared/route.ts'
import { documentTitle, routeKey } from './routes.ts'

export const MAIN_ID = 'main-content'

/** Whenever the page gets somewhere: its title, its top, and the focus on its heading, before it is painted. */
export function useArrival(route: Route, welcoming: boolean): void {
  const key = welcoming ? 'welcome' : routeKey(route)
  const title = welcoming ? 'Welcome — Velmora' : documentTitle(route)
  // Two tasks share a title, and each starts at its top.
  useLayoutEffect(() => {
    document.title = title
    document.getElementById(MAIN_ID)?.scrollTo(0, 0)
  }, [key, title])

  const shown = useRef(key)
  useLayoutEffect(() => {
    if (shown.current === key) return
    shown.current = key
    focusHeading()
  }, [key])
}

/**
 * A screen that has put the focus where the user will type keeps it; one that was just hidden doesn't. Called again
 * by a screen whose first heading only stood for the one that it waited for.
 */
export function focusHeading(): void {
  const main = document.getElementById(MAIN_ID)
  const focused = document.activeElement
  if (!main || (main.contains(focused) && focused?.checkVisibility())) return
  const heading = main.querySelector<HTMLElement>('h1:not([hidden] *)')
  if (!heading) return
  heading.tabIndex = -1
  heading.focus({ preventScroll: true })
}
