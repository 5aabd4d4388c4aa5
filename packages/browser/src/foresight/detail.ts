import type { ApprovalDetail } from '@velmora/core/types'

/** None where there is nothing to tell. */
export function detail(label: string, value: string): readonly ApprovalDetail[] {
  return value ? [{ label: label || 'Field', value }] : []
}
