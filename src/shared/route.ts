export const VIEWS = [
  'home',
  'models',
  'code',
  'council',
  'api',
  'now',
  'needs',
  'done',
  'profile',
  'agents',
  'schedules',
  'connections',
  'settings',
  'task',
] as const
export type View = (typeof VIEWS)[number]

/** Where the page is, or should go. */
export interface Route {
  readonly view: View
  /** For the view `task`. */
  readonly taskId?: string
  /** For the view `council`; absent means a new one. */
  readonly councilId?: string
  /** For the view `settings`; absent means general. */
  readonly section?: string
}
