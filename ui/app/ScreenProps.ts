import type { Route } from '../../src/shared/route.ts'

/** What a screen is given. It moves the page with `appStore.go`. */
export interface ScreenProps {
  readonly route: Route
  /** Leaves a task for where it was opened. */
  readonly back: () => void
  /** Only the code view lives on while another one shows; it is false then. */
  readonly visible?: boolean
}
