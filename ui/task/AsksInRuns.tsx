import { revealAnchor } from '../app/revealAnchor.ts'
import { runStepsAnchor } from '../manage/schedules/runStepsAnchor.ts'
import { SCHEDULE_CHANGES } from '../manage/schedules/scheduleChanges.ts'
import { appStore } from '../store/useAppStore.ts'
import { useReload } from '../store/useReload.ts'

/** The way from a finished run to what the next one would ask about again. */
export function AsksInRuns({ scheduleId }: { readonly scheduleId: string }) {
  const { value: schedules } = useReload(() => velmora.listSchedules(), SCHEDULE_CHANGES)
  const schedule = schedules?.find(({ id }) => id === scheduleId)
  if (!schedule?.steps.some(({ state }) => state === 'asks')) return null
  const openCard = () => {
    appStore.go({ view: 'schedules' })
    revealAnchor(runStepsAnchor(scheduleId))
  }
  return (
    <p className="hint side-note">
      What you approved only once stops the next run again.{' '}
      <button type="button" className="link" onClick={openCard}>
        Allow it for every run
      </button>
    </p>
  )
}
