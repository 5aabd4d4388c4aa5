import '../items.css'
import { useState } from 'react'
import { EmptyState, Notice, takeFocus } from '../../kit/index.ts'
import { drafts } from '../../store/drafts.ts'
import { useAgents } from '../../store/useAgents.ts'
import { useAppStore } from '../../store/useAppStore.ts'
import { useReload } from '../../store/useReload.ts'
import { SettingsPanel } from '../settings/SettingsPanel.tsx'
import type { SettingsSectionProps } from '../settings/SettingsSectionProps.ts'
import { ScheduleCard } from './ScheduleCard.tsx'
import { NEW_SCHEDULE, ScheduleForm } from './ScheduleForm.tsx'
import { SCHEDULE_CHANGES } from './scheduleChanges.ts'

/** Work that repeats on a timetable. */
export function SchedulesPage({ settings, label }: SettingsSectionProps) {
  const { automationEnabled } = useAppStore()
  const { value: schedules, error, reload } = useReload(() => velmora.listSchedules(), SCHEDULE_CHANGES)
  const specialists = useAgents()?.filter(({ builtIn }) => !builtIn) ?? []
  /** The id of the schedule whose form is open, or `NEW_SCHEDULE`; at first of one that was begun. */
  const [opened, setEditing] = useState(() => drafts.findIn('schedule/') ?? null)
  const isThere = opened === NEW_SCHEDULE || schedules?.some(({ id }) => id === opened)
  const editing = isThere ? opened : null
  /** The form that closed last. The keyboard goes on where it was opened. */
  const [closed, setClosed] = useState<string | null>(null)
  const form = {
    defaultBudget: settings.taskBudgetUsd,
    onDone() {
      setClosed(editing)
      setEditing(null)
      reload()
    },
  }
  return (
    <SettingsPanel
      title={label}
      lede={`Work Velmora repeats on a timetable while this computer is on and Velmora is running (it can stay in the ${settings.hasTray ? 'tray' : 'taskbar'}).`}
      error={error}
      action={
        editing === null && (
          <button
            ref={closed === NEW_SCHEDULE ? takeFocus : undefined}
            type="button"
            className="button primary"
            data-anchor="schedules"
            onClick={() => setEditing(NEW_SCHEDULE)}
          >
            New schedule
          </button>
        )
      }
    >
      <div className="items">
        {!automationEnabled && (
          <Notice tone="attention">
            Automation is off, so scheduled runs are recorded as skipped until you turn it back on.
          </Notice>
        )}
        {editing === NEW_SCHEDULE && <ScheduleForm {...form} />}
        {!schedules && !error && <p className="hint">Loading schedules…</p>}
        {schedules?.length === 0 && editing !== NEW_SCHEDULE && (
          <EmptyState title="No schedules yet.">
            For example: “Every weekday at 08:00, summarise the new files in my Downloads folder.” Each
            schedule runs once as a supervised test before it can be turned on.
          </EmptyState>
        )}
        {schedules?.map(schedule => (
          <div key={schedule.id}>
            {schedule.id === editing ? (
              <ScheduleForm {...form} initial={schedule} />
            ) : (
              <ScheduleCard
                schedule={schedule}
                specialist={specialists.find(({ id }) => id === schedule.agentId)?.name}
                wasEdited={schedule.id === closed}
                onEdit={() => setEditing(schedule.id)}
              />
            )}
          </div>
        ))}
      </div>
    </SettingsPanel>
  )
}
