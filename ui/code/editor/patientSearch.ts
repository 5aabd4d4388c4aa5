import {
  findNext,
  findPrevious,
  getSearchQuery,
  SearchQuery,
  searchPanelOpen,
  setSearchQuery,
} from '@codemirror/search'
import { Annotation, EditorState, type Extension, Prec } from '@codemirror/state'
import { type Command, type EditorView, keymap, ViewPlugin, type ViewUpdate } from '@codemirror/view'

/** Whether a regular expression comes to an end in a text; tells the user when it doesn't. */
export type MayFind = (search: {
  readonly pattern: string
  readonly caseSensitive: boolean
  readonly text: string
}) => Promise<boolean>

/** Nobody knows yet how long it takes in the present text, so the editor neither marks nor finds anything by it. */
class UntriedQuery extends SearchQuery {
  override readonly valid = false

  constructor(query: SearchQuery) {
    super(fieldsOf(query))
  }
}

function fieldsOf({ search, caseSensitive, regexp, replace, wholeWord }: SearchQuery) {
  return { search, caseSensitive, regexp, replace, wholeWord }
}

/** Stands at a query that was tried. */
const tried = Annotation.define<true>()

const PAUSE_MS = 100

/** Some regular expressions never come to an end, and nothing could stop the editor's search: each is tried elsewhere first. */
export function patientSearch(mayFind: MayFind): Extension {
  const trial = ViewPlugin.define(view => new Trial(view, mayFind))
  const whenTried =
    (command: Command): Command =>
    view => {
      const isAsked = view.root.activeElement?.getAttribute('name') === 'search'
      return isAsked && view.plugin(trial)?.defer(command) === true
    }
  return [
    trial,
    // Also where a text comes back by undoing, which no filter sees.
    EditorState.transactionExtender.of(transaction => {
      if (transaction.annotation(tried)) return null
      const asked = transaction.effects.findLast(effect => effect.is(setSearchQuery))?.value
      // Who replaces one match after another must not wait for each.
      const isNewText = transaction.docChanged && !transaction.isUserEvent('input.replace')
      const query = asked ?? (isNewText ? getSearchQuery(transaction.startState) : undefined)
      return query?.regexp && query.valid ? { effects: setSearchQuery.of(new UntriedQuery(query)) } : null
    }),
    Prec.high(
      keymap.of([
        { key: 'Enter', run: whenTried(findNext), shift: whenTried(findPrevious), scope: 'search-panel' },
      ]),
    ),
  ]
}

class Trial {
  readonly #view: EditorView
  readonly #mayFind: MayFind
  #timer: ReturnType<typeof setTimeout> | undefined
  #wish: Command | undefined

  constructor(view: EditorView, mayFind: MayFind) {
    this.#view = view
    this.#mayFind = mayFind
    this.#plan()
  }

  update({ docChanged, startState, state }: ViewUpdate): void {
    if (docChanged || getSearchQuery(startState) !== getSearchQuery(state)) this.#plan()
  }

  destroy(): void {
    clearTimeout(this.#timer)
  }

  /** Takes a command that has to wait for the query; gives false when none does. */
  defer(command: Command): boolean {
    if (!(getSearchQuery(this.#view.state) instanceof UntriedQuery)) return false
    this.#wish = command
    return true
  }

  #plan(): void {
    clearTimeout(this.#timer)
    const { state } = this.#view
    if (getSearchQuery(state) instanceof UntriedQuery && searchPanelOpen(state))
      this.#timer = setTimeout(() => void this.#try(), PAUSE_MS)
  }

  async #try(): Promise<void> {
    const view = this.#view
    const { doc } = view.state
    const query = getSearchQuery(view.state)
    const { search: pattern, caseSensitive } = query
    const isQuick = await this.#mayFind({ pattern, caseSensitive, text: doc.toString() })
    // Something else has been asked meanwhile, or of another text.
    if (view.state.doc !== doc || getSearchQuery(view.state) !== query) return
    const wish = this.#wish
    this.#wish = undefined
    if (!isQuick) return
    view.dispatch({
      effects: setSearchQuery.of(new SearchQuery(fieldsOf(query))),
      annotations: tried.of(true),
    })
    wish?.(view)
  }
}
