import type { ApprovalDetail } from '@velmora/core/types'

/** As much as anybody reads in a few seconds. */
const MAX_LINES = 5
/** About as many letters fit into a line. */
const LINE_CHARS = 70

/** What of many details is read at once. What was entered for the step is always there, however long it is. */
export function atAGlance(details: readonly ApprovalDetail[]): {
  readonly shown: readonly ApprovalDetail[]
  readonly missing: number
} {
  const sum = (part: readonly ApprovalDetail[]) => part.reduce((all, { value }) => all + lineCount(value), 0)
  const lines = sum(details)
  if (lines <= MAX_LINES) return { shown: details, missing: 0 }
  let left = Math.max(0, MAX_LINES - sum(details.filter(({ folds }) => !folds)))
  const shown = details.flatMap(detail => {
    if (!detail.folds) return [detail]
    const value = beginningOf(detail.value, left)
    left -= lineCount(value)
    return value ? [{ ...detail, value }] : []
  })
  return { shown, missing: lines - sum(shown) }
}

function lineCount(text: string): number {
  return text ? text.split('\n').reduce((all, line) => all + rowsOf(line), 0) : 0
}

function rowsOf(line: string): number {
  return Math.max(1, Math.ceil(line.length / LINE_CHARS))
}

/** The lines that fit. */
function beginningOf(text: string, max: number): string {
  const lines = text.split('\n')
  const end = lines.findIndex((_, index) => lineCount(lines.slice(0, index + 1).join('\n')) > max)
  return end < 0 ? text : lines.slice(0, end).join('\n')
}
