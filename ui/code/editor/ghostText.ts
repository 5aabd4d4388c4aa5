import { StateEffect, StateField } from '@codemirror/state'
import { type Command, Decoration, EditorView, WidgetType } from '@codemirror/view'

/** A proposed text behind the cursor. It is no part of the document until it is accepted. */
export interface GhostText {
  readonly pos: number
  readonly text: string
}

/** Shows a proposal, or takes it away. */
export const setGhostText = StateEffect.define<GhostText | null>()

/** Gone with the next change of the document or the selection. */
export const ghostTextField = StateField.define<GhostText | null>({
  create: () => null,
  update(ghost, transaction) {
    const told = transaction.effects.findLast(effect => effect.is(setGhostText))
    if (told) return told.value
    return transaction.docChanged || transaction.selection ? null : ghost
  },
  provide: field =>
    EditorView.decorations.from(field, ghost =>
      ghost
        ? Decoration.set(
            Decoration.widget({ widget: new GhostTextWidget(ghost.text), side: 1 }).range(ghost.pos),
          )
        : Decoration.none,
    ),
})

export const acceptGhostText: Command = view => {
  const ghost = view.state.field(ghostTextField)
  if (!ghost?.text) return false
  view.dispatch({
    changes: { from: ghost.pos, insert: ghost.text },
    selection: { anchor: ghost.pos + ghost.text.length },
    // No event of typing, so it doesn't ask for the next proposal.
    userEvent: 'input.complete',
    scrollIntoView: true,
  })
  return true
}

export const clearGhostText: Command = view => {
  if (!view.state.field(ghostTextField)) return false
  view.dispatch({ effects: setGhostText.of(null) })
  return true
}

class GhostTextWidget extends WidgetType {
  readonly #text: string

  constructor(text: string) {
    super()
    this.#text = text
  }

  override eq(other: GhostTextWidget): boolean {
    return other.#text === this.#text
  }

  override toDOM(): HTMLElement {
    const span = document.createElement('span')
    span.className = 'cm-ghost'
    span.textContent = this.#text
    return span
  }
}
