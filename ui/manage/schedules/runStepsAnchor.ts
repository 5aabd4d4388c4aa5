/** Where other pages lead to decide what the runs of a schedule may do. */
export function runStepsAnchor(scheduleId: string): string {
  return `run-steps-${scheduleId}`
}
