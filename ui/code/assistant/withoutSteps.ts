import { ChangeSet, type Text } from '@codemirror/state'
import { changesBetween } from '../editor/review.ts'
import { textOf } from '../files/diskFile.ts'
import type { AgentStep } from './conversation.ts'

/** The text as it would be if the agent had done nothing. What others have written since stays. */
export function withoutSteps(present: string, steps: readonly AgentStep[]): string {
  const undo = (text: Text, { before, after }: AgentStep): Text => {
    const made = textOf(after ?? '')
    const back = changesBetween(made, textOf(before ?? ''))
    const since = changesBetween(made, text)
    // What others have taken back already would come twice.
    const done = new Set(since.map(change => JSON.stringify(change)))
    const left = back.filter(change => !done.has(JSON.stringify(change)))
    return ChangeSet.of(left, made.length).map(ChangeSet.of(since, made.length)).apply(text)
  }
  return steps.reduceRight(undo, textOf(present)).toString()
}
