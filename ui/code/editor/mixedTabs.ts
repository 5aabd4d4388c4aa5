import { EditorState } from '@codemirror/state'
import { widthOf } from './indentation.ts'

/** Writes what stands before a line's text as a file does that has a tab for every eight blanks. */
export const mixedTabs = EditorState.transactionFilter.of(change => {
  if (!change.docChanged || !change.isUserEvent('input')) return change
  const { newDoc } = change
  const rewritten = new Map<number, { from: number; to: number; insert: string }>()
  change.changes.iterChangedRanges((_from, _to, from, to) => {
    for (let at = from; at <= to; ) {
      const line = newDoc.lineAt(at)
      const start = /^[ \t]*/.exec(line.text)?.[0] ?? ''
      const written = asTabs(start)
      if (written !== start)
        rewritten.set(line.from, { from: line.from, to: line.from + start.length, insert: written })
      at = line.to + 1
    }
  })
  return rewritten.size > 0 ? [change, { changes: [...rewritten.values()], sequential: true }] : change
})

function asTabs(start: string): string {
  // One more level comes as blanks before all else, where they would vanish in the first tab.
  const added = /^ +(?=\t)/.exec(start)?.[0] ?? ''
  const width = added.length + widthOf(start.slice(added.length))
  return '\t'.repeat(Math.floor(width / 8)) + ' '.repeat(width % 8)
}
