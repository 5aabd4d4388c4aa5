import { getIndentUnit, indentService } from '@codemirror/language'

/** In YAML, the entries of a name stand a level further in than the name. */
export const indentEntries = indentService.of((context, pos) => {
  const line = context.state.doc.lineAt(pos)
  const before = line.text.slice(0, pos - line.from)
  if (!/^[^#]*:\s*$/.test(before)) return undefined
  const marks = /^\s*(?:- +)*/.exec(before)?.[0].length ?? 0
  return marks + getIndentUnit(context.state)
})
