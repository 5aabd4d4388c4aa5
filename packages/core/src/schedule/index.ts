// Work on timetables.

export { CronError, type CronSpec } from './cron/CronSpec.ts'
export { describeCron } from './cron/describeCron.ts'
export { describeTimetable, timetableProblem } from './cron/describeTimetable.ts'
export { fireTimesBetween, nextFireAfter } from './cron/fireTimes.ts'
export { parseCron } from './cron/parseCron.ts'
export { ScheduleError } from './ScheduleError.ts'
export { Scheduler } from './Scheduler.ts'
