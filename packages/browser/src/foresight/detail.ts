import type { ApprovalDetail } from '@velmora/core/types'

/** The lines of a question. */
export type Details = readonly ApprovalDetail[]

/** None where there is nothing to tell. */
export function detail(label: string, value: string): Details {
  return value ? [{ label: label || 'Entered', value }] : []
}

/** The same, for what only few need to know before they decide. */
export function aside(details: Details): Details {
  return details.map(each => ({ ...each, folds: true }))
}
