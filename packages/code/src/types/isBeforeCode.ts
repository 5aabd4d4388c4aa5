import type { InlineEditInput } from './assistant.ts'

/** Whether the cursor stands at the start of a line of code. What is written there goes on lines of its own above it. */
export function isBeforeCode({
  before,
  selection,
  after,
}: Pick<InlineEditInput, 'before' | 'selection' | 'after'>): boolean {
  return selection === '' && /(?:^|\n)[ \t]*$/.test(before) && /^\S/.test(after)
}
