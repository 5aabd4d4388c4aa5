import { ChangeSet, type Text } from '@codemirror/state'
import { changesBetween } from '../editor/review.ts'
import { textOf } from '../files/diskFile.ts'
import type { AgentStep } from './conversation.ts'

/** The text as it would be if the agent had done nothing. What others have written since stays. */
export function withoutSteps(present: string, steps: readonly AgentStep[]): string {
  const undo = (text: Text, { before, after }: AgentStep): Text => {
    const made = textOf(after ?? '')
    const back = ChangeSet.of(changesBetween(made, textOf(before ?? '')), made.length)
    const since = ChangeSet.of(changesBetween(made, text), made.length)
    return back.map(since).apply(text)
  }
  return steps.reduceRight(undo, textOf(present)).toString()
}
