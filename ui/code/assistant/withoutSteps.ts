import { ChangeSet, type Text } from '@codemirror/state'
import { changesBetween, type TextChange } from '../editor/review.ts'
import { textOf } from '../files/diskFile.ts'
import type { AgentStep } from './conversation.ts'

/** The text as it would be if the agent had done nothing. What others have written since stays. */
export function withoutSteps(present: string, steps: readonly AgentStep[]): string {
  const undo = (text: Text, { before, after }: AgentStep): Text => {
    const made = textOf(after ?? '')
    const source = made.toString()
    const since = changesBetween(made, text)
    // What others have taken back already would come twice.
    const done = new Set(since.map(change => nameOf(change, source)))
    const back = changesBetween(made, textOf(before ?? '')).filter(
      change => !done.has(nameOf(change, source)),
    )
    return ChangeSet.of(back, made.length).map(ChangeSet.of(since, made.length)).apply(text)
  }
  return steps.reduceRight(undo, textOf(present)).toString()
}

/**
 * Tells one change from another. Between lines that begin alike, the same one can be said to begin in several places, of
 * which the last counts.
 */
function nameOf({ from, to, insert }: TextChange, source: string): string {
  if (insert !== '' && from !== to) return `${from} ${to} ${insert}`
  const moved = insert || source.slice(from, to)
  let by = 0
  while (to + by < source.length && source[to + by] === moved[by % moved.length]) by++
  const turn = by % moved.length
  return `${from + by} ${to + by} ${moved.slice(turn)}${moved.slice(0, turn)}`
}
