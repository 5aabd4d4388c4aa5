import { type ScheduleRun, type ScheduleView, whyPaused } from '@velmora/core/types'
import { Notice } from '../../kit/index.ts'
import { appStore } from '../../store/useAppStore.ts'
import { failureWords } from '../../task/failureWords.ts'
import { isFinishedTask } from '../../text/index.ts'
import { WithSettingsLinks } from '../settings/SettingsLink.tsx'

/** What keeps a schedule's last run from ending, or kept it from starting, or made it fail, with the way on. */
export function RunNotice({ schedule }: { readonly schedule: ScheduleView }) {
  const { lastTask } = schedule
  const text = textOf(schedule)
  if (!text) return null
  return (
    <Notice
      tone="attention"
      actions={
        lastTask &&
        !schedule.isStuck && (
          <button
            type="button"
            className="button small"
            onClick={() => appStore.go({ view: 'task', taskId: lastTask.id })}
          >
            Open the run
          </button>
        )
      }
    >
      <WithSettingsLinks text={text} />
    </Notice>
  )
}

function textOf({ enabled, isStuck, missed, lastTask, lastRun }: ScheduleView): string | undefined {
  if (isStuck)
    return `${STUCK} ${missed === 'skip' ? 'later ones can start' : 'it starts'} once there is room.`
  // Of a schedule that the user turned off, nobody expects another run.
  const skipped = lastRun && (enabled || lastRun.outcome === 'failed') && skippedText(lastRun, lastTask)
  if (skipped) return skipped
  const why = lastTask ? whyPaused(lastTask) : ''
  switch (lastTask?.state) {
    case 'paused':
      return `The last run is paused. ${why}`
    case 'awaiting_approval':
    case 'awaiting_clarification':
      return `The last run waits for you. ${why}`
    case 'failed':
      return `The last run failed. ${failureWords(lastTask).what}`
    case 'completed':
      return lastTask.cause?.kind === 'undone' ? `The last run didn’t do everything. ${why}` : undefined
    default:
      return undefined
  }
}

const STUCK =
  'A run is due and can’t start: the disk is full or out of reach, so nothing can be saved. Free some space:'

function skippedText(
  { outcome, detail }: ScheduleRun,
  lastTask: ScheduleView['lastTask'],
): string | undefined {
  switch (outcome) {
    case 'skipped_overlap':
      // The earlier run may have ended since.
      return lastTask && !isFinishedTask(lastTask.state) ? detail : undefined
    case 'failed':
      return detail
    case 'skipped_unavailable':
      return `${detail} Turn it on in Agents, or choose another one under Edit.`
    case 'skipped_automation_off':
      return `${detail} The next run starts once automation is on again.`
    case 'missed_skipped':
      return 'The last run was missed and skipped. To have it made up for, choose “Run once when back” under Edit.'
    default:
      return undefined
  }
}
