import type { TaskView } from '../../src/shared/bridge/index.ts'

/** When the agent of an open task reads what the user writes to it now. */
export function whenRead({ state, passingReason }: Pick<TaskView, 'state' | 'passingReason'>): string {
  switch (state) {
    case 'draft':
      return 'Velmora reads this when the task starts.'
    case 'queued':
      return 'Velmora reads this as soon as it gets to the task.'
    case 'paused':
      return passingReason
        ? 'Velmora reads this when the task goes on.'
        : 'Velmora reads this when you resume the task.'
    case 'awaiting_approval':
      return 'Velmora reads this once you have decided what it asks.'
    case 'awaiting_clarification':
      return 'Velmora reads this once you have answered its question.'
    case 'waiting_for_resource':
      return 'Velmora reads this when it no longer has to wait.'
    default:
      return 'Velmora reads this with its next step.'
  }
}
