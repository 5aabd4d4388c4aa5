import { type Change, type DiffConfig, diff, getChunks, unifiedMergeView } from '@codemirror/merge'
import {
  ChangeSet,
  Compartment,
  type EditorState,
  type StateEffect,
  Text,
  type TransactionSpec,
} from '@codemirror/state'
import { EditorView } from '@codemirror/view'

/** With the usual limits, a few small edits far apart in a long file become one change over all of it. */
export const DIFF_LIMITS: DiffConfig = { scanLimit: 10_000, timeout: 500 }

/** Holds the marks of a review while there is one. */
export const reviewSlot = new Compartment()

/** Marks every difference from an earlier text, each with a way to accept or undo it. */
export function startReview(original: Text): StateEffect<unknown> {
  return reviewSlot.reconfigure(
    unifiedMergeView({
      original,
      gutter: true,
      highlightChanges: true,
      mergeControls: changeButton,
      diffConfig: DIFF_LIMITS,
    }),
  )
}

/** Puts the cursor where the first difference is, so that it can be seen. */
export function showFirstChange(state: EditorState): TransactionSpec {
  const from = Math.min(getChunks(state)?.chunks[0]?.fromB ?? 0, state.doc.length)
  return { selection: { anchor: from }, effects: EditorView.scrollIntoView(from, { y: 'center' }) }
}

export const endReview = (): StateEffect<unknown> => reviewSlot.reconfigure([])

export interface TextChange {
  readonly from: number
  readonly to: number
  readonly insert: string
}

/** The changes that turn one text into another and leave all else, so that the cursor and the history survive. */
export function changesBetween(from: Text, to: Text): readonly TextChange[] {
  if (from.eq(to)) return []
  const wanted = to.toString()
  return diff(from.toString(), wanted, DIFF_LIMITS).map(({ fromA, toA, fromB, toB }: Change) => ({
    from: fromA,
    to: toA,
    insert: wanted.slice(fromB, toB),
  }))
}

/** What two have made of one text. Where both changed the same lines, theirs stand before mine. */
export function withBoth(from: Text, mine: Text, theirs: Text): Text {
  const [base, one, other] = [withEnd(from), withEnd(mine), withEnd(theirs)]
  const both = changedLines(base, other).map(changedLines(base, one), true).apply(one)
  return both.slice(0, both.length - 1)
}

/** Makes every line a whole one. */
const withEnd = (text: Text) => text.append(Text.of(['', '']))

/** Each line counts as one letter, but for the empty rest after the last one. */
function changedLines(from: Text, to: Text): ChangeSet {
  const letters = new Map<string, string>()
  const lettersOf = (text: Text) => {
    let word = ''
    for (const line of text.iterLines()) {
      const letter = letters.get(line) ?? String.fromCharCode(letters.size)
      letters.set(line, letter)
      word += letter
    }
    return word.slice(0, -1)
  }
  const words = [lettersOf(from), lettersOf(to)] as const
  if (letters.size > MOST_LETTERS) return ChangeSet.of(changesBetween(from, to), from.length)
  const startOf = (text: Text, line: number) => text.line(line + 1).from
  const changes = diff(...words, DIFF_LIMITS).map(({ fromA, toA, fromB, toB }) => ({
    from: startOf(from, fromA),
    to: startOf(from, toA),
    insert: to.slice(startOf(to, fromB), startOf(to, toB)),
  }))
  return ChangeSet.of(changes, from.length)
}

/** Those above stand for half a letter each. */
const MOST_LETTERS = 0xd800

/** The component's own buttons can't be pressed from the keyboard. */
function changeButton(name: 'accept' | 'reject', act: (event: MouseEvent) => void): HTMLElement {
  const button = document.createElement('button')
  button.name = name
  button.textContent = name === 'accept' ? 'Accept' : 'Undo'
  button.onmousedown = event => event.preventDefault()
  button.onclick = event => {
    const editor = button.closest<HTMLElement>('.cm-content')
    act(event)
    editor?.focus()
  }
  return button
}
