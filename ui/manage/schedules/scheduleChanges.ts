import type { ReloadRules } from '../../store/Reloader.ts'

/** How a run goes is part of what schedules show. */
export const SCHEDULE_CHANGES: ReloadRules = {
  on: event =>
    event.type === 'schedules.changed' ||
    (event.type === 'task.updated' && event.task.origin.kind === 'schedule'),
  delayMs: 200,
}
