import { indentService, syntaxTree } from '@codemirror/language'

/** A line within a text over several lines begins as the one before it, and not as code would there. */
export const indentText = indentService.of(({ state }, pos) => {
  const line = state.doc.lineAt(pos)
  const inner = syntaxTree(state).resolveInner(pos, -1)
  const text = /^Escape/.test(inner.name) ? inner.parent : inner
  const isWithin = text && /String|Heredoc/.test(text.name) && text.from < line.from && pos < text.to
  return isWithin ? null : undefined
})
