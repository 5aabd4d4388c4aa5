import type { ApprovalDetail } from '@velmora/core/types'

/** None where there is nothing to tell. */
export function detail(label: string, value: string): readonly ApprovalDetail[] {
  return value ? [{ label: label || 'Entered', value }] : []
}

/** The same, for what only few need to know before they decide. */
export function aside(details: readonly ApprovalDetail[]): readonly ApprovalDetail[] {
  return details.map(each => ({ ...each, folds: true }))
}
