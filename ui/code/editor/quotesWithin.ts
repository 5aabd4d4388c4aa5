import { syntaxTree } from '@codemirror/language'
import { Prec } from '@codemirror/state'
import { EditorView } from '@codemirror/view'

/** Within a text in quotes, a quote of another kind is only itself: `'"'` needs no second one. */
export const quotesWithin = Prec.high(
  EditorView.inputHandler.of((view, from, to, typed, insert) => {
    if (from !== to || !/^["'`]$/.test(typed)) return false
    const text = syntaxTree(view.state).resolveInner(from, -1)
    if (!/String|CharLiteral|Rune/.test(text.name) || text.from === from || text.to <= from) return false
    const [quote] = /["'`]/.exec(view.state.sliceDoc(text.from, from)) ?? []
    if (quote === undefined || quote === typed) return false
    view.dispatch(insert())
    return true
  }),
)
