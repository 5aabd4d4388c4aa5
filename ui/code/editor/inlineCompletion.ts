import type { Extension } from '@codemirror/state'
import { type EditorView, type PluginValue, ViewPlugin, type ViewUpdate } from '@codemirror/view'
import { COMPLETION_CONTEXT } from '../../../src/shared/bridge/index.ts'
import { setGhostText } from './ghostText.ts'

const DELAY_MS = 380
/** What may stand between the cursor and the end of its line. */
const CLOSING_ONLY = /^(?:[\s)\]}'"`;,]|<\/[\w.:-]*>)*$/

export type Complete = (prefix: string, suffix: string) => Promise<string>

/** Asks for a completion when the user pauses at the end of a line, and shows it as ghost text. */
export function inlineCompletion(complete: Complete, isOn: () => boolean): Extension {
  return ViewPlugin.define(view => new InlineCompletion(view, complete, isOn))
}

class InlineCompletion implements PluginValue {
  readonly #view: EditorView
  readonly #complete: Complete
  readonly #isOn: () => boolean
  #timer: ReturnType<typeof setTimeout> | undefined
  /** Counts the edits, so that only the answer to the latest can show. */
  #edit = 0

  constructor(view: EditorView, complete: Complete, isOn: () => boolean) {
    this.#view = view
    this.#complete = complete
    this.#isOn = isOn
  }

  update({ transactions }: ViewUpdate): void {
    const edited = transactions.some(
      each => each.docChanged && (each.isUserEvent('input.type') || each.isUserEvent('delete')),
    )
    if (!edited) return
    clearTimeout(this.#timer)
    if (!this.#isOn()) return
    const edit = ++this.#edit
    this.#timer = setTimeout(() => this.#ask(edit), DELAY_MS)
  }

  /** Another file comes into the same view: an answer still under way is none of its business. */
  destroy(): void {
    clearTimeout(this.#timer)
    this.#edit += 1
  }

  async #ask(edit: number): Promise<void> {
    const { doc, selection } = this.#view.state
    const { empty, head } = selection.main
    if (selection.ranges.length > 1 || !empty) return
    const behind = doc.sliceString(head, doc.lineAt(head).to)
    if (!CLOSING_ONLY.test(behind)) return
    const answer = await this.#complete(
      doc.sliceString(Math.max(0, head - COMPLETION_CONTEXT.before), head),
      doc.sliceString(head, head + COMPLETION_CONTEXT.after),
    )
    // A closing bracket behind the cursor may belong on a line of its own.
    const text = behind.trim() ? answer : answer.replace(/\n+$/, '')
    if (edit !== this.#edit || !text.trim() || this.#view.state.selection.main.head !== head) return
    this.#view.dispatch({ effects: setGhostText.of({ pos: head, text }) })
  }
}
