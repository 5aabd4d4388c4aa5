import { insertNewlineAndIndent } from '@codemirror/commands'
import { indentUnit } from '@codemirror/language'
import type { StateCommand } from '@codemirror/state'

type Target = Parameters<StateCommand>[0]

/** What Enter does, wherever a language has nothing better. */
export const newLine: StateCommand = target => {
  const { selection, doc } = target.state
  const { main, ranges } = selection
  const { from, to } = doc.lineAt(main.head)
  const [before, after] = [doc.sliceString(from, main.head), doc.sliceString(main.head, to)]
  const isPlain = main.empty && ranges.length === 1
  if (isPlain && before.endsWith('>') && after.startsWith('</')) return breakBetweenTags(target, before)
  if (isPlain && /^\s+$/.test(before) && /^(?![)\]}]|<\/)\S/.test(after)) return breakBeforeWord(target, from)
  return insertNewlineAndIndent(target)
}

/** The closing tag gets a line of its own, and what is typed next stands between the two. */
const breakBetweenTags = ({ state, dispatch }: Target, before: string): true => {
  const { head } = state.selection.main
  const indent = /^\s*/.exec(before)?.[0] ?? ''
  const inner = `\n${indent}${state.facet(indentUnit)}`
  dispatch(
    state.update({
      changes: { from: head, insert: `${inner}\n${indent}` },
      selection: { anchor: head + inner.length },
      userEvent: 'input',
      scrollIntoView: true,
    }),
  )
  return true
}

/** Leaves an empty line above, without the blanks of the indentation. */
const breakBeforeWord = ({ state, dispatch }: Target, from: number): true => {
  dispatch(state.update({ changes: { from, insert: '\n' }, userEvent: 'input', scrollIntoView: true }))
  return true
}
