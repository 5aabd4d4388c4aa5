/** The local midnight at which the week of that time began, on a Monday. */
export function startOfWeek(time: number): number {
  const date = new Date(time)
  const daysSinceMonday = (date.getDay() + 6) % 7
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() - daysSinceMonday).getTime()
}
