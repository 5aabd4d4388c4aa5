import { UserError } from '@velmora/ground'

/** A schedule can't be kept, tested or turned on as it was asked. */
export class ScheduleError extends UserError {
  override readonly name = 'ScheduleError'
}
