import type {
  ScheduleInput,
  SchedulePatch,
  ScheduleRunView,
  ScheduleView,
  TimetableDescription,
} from '@velmora/core/types'
import type { TaskView } from './tasks.ts'

export interface ScheduleMethods {
  listSchedules(): Promise<readonly ScheduleView[]>
  createSchedule(input: ScheduleInput): Promise<ScheduleView>
  updateSchedule(scheduleId: string, patch: SchedulePatch): Promise<ScheduleView>
  deleteSchedule(scheduleId: string): Promise<void>
  testSchedule(scheduleId: string): Promise<{ readonly schedule: ScheduleView; readonly task: TaskView }>
  setScheduleEnabled(scheduleId: string, enabled: boolean): Promise<ScheduleView>
  /** Lets every run do these of its steps without asking, and no others. */
  allowScheduleSteps(scheduleId: string, stepIds: readonly string[]): Promise<ScheduleView>
  /** The newest 50. */
  listScheduleRuns(scheduleId: string): Promise<readonly ScheduleRunView[]>
  describeTimetable(cron: string): Promise<TimetableDescription>
}
