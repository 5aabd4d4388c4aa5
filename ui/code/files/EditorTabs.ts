import { type ChangeDesc, EditorState, type Text, type TransactionSpec } from '@codemirror/state'
import { EditorView, type ViewUpdate } from '@codemirror/view'
import type { FileVersion } from '../../../src/shared/bridge/index.ts'
import {
  createEditorState,
  type EditorCallbacks,
  setIndentation,
  setPath,
} from '../editor/createEditorState.ts'
import { goToLine } from '../editor/goToLine.ts'
import { indentationIn } from '../editor/indentation.ts'
import { indentationBeside } from './indentationBeside.ts'
import { OpenFile } from './OpenFile.ts'
import { isWithin, nameOf } from './paths.ts'

export interface EditorTab {
  readonly path: string
  readonly dirty: boolean
  /** The label of the review that the file is in. */
  readonly review: string | null
  readonly changedElsewhere: boolean
  /** Something else has taken the file away. */
  readonly gone: boolean
  /** Why it could not be saved. */
  readonly problem: string | null
}

export interface OpenTabs {
  /** In the order of their opening. */
  readonly tabs: readonly EditorTab[]
  readonly active: string | null
}

/** Where the cursor is, counted from 1. */
export interface CursorPosition {
  readonly line: number
  readonly column: number
}

const START: CursorPosition = { line: 1, column: 1 }

/** The open files in the order of their tabs. One editor shows them in turn; meanwhile each keeps its own state. */
export class EditorTabs {
  readonly #callbacks: Omit<EditorCallbacks, 'onUpdate'>
  readonly #files = new Map<string, OpenFile>()
  /** Those that the editor has yet to show. */
  readonly #unseen = new WeakSet<OpenFile>()
  readonly #listeners = new Set<() => void>()
  #view: EditorView | null = null
  #active: OpenFile | null = null
  #tabs: OpenTabs = { tabs: [], active: null }
  #position = START

  constructor(callbacks: Omit<EditorCallbacks, 'onUpdate'>) {
    this.#callbacks = callbacks
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  readonly getTabs = (): OpenTabs => this.#tabs
  readonly getPosition = (): CursorPosition => this.#position

  get active(): OpenFile | null {
    return this.#active
  }

  get files(): readonly OpenFile[] {
    return [...this.#files.values()]
  }

  find(path: string): OpenFile | undefined {
    return this.#files.get(path)
  }

  /** What is selected in the editor. */
  selection(): string {
    const state = this.#active?.state
    return state ? state.sliceDoc(state.selection.main.from, state.selection.main.to) : ''
  }

  /** Puts the editor into the page. Its styles need a tree of their own, since the page's policy refuses them. */
  mount(host: HTMLElement): () => void {
    const root = host.shadowRoot ?? host.attachShadow({ mode: 'open' })
    const parent = document.createElement('div')
    parent.style.height = '100%'
    root.replaceChildren(parent)
    const view = new EditorView({ parent, root, state: this.#active?.state ?? EditorState.create() })
    // A press beside the text, on a line number, leaves the keyboard with it.
    view.scrollDOM.onfocus = () => view.focus()
    view.scrollDOM.onscroll = () => this.#notify()
    this.#view = view
    return () => {
      view.destroy()
      this.#view = null
    }
  }

  /** `then` is for what has to be in sight: the browser scrolls to the cursor that gets the focus. */
  focus(then = () => {}): void {
    // What was pressed takes the focus first.
    setTimeout(() => {
      if (!this.#active) return
      this.#view?.focus()
      then()
    })
  }

  /** Asks in the editor for a line of the file that shows. */
  goToLine(): void {
    if (this.#view && this.#active) goToLine(this.#view)
  }

  /** `version` is the one on the disk; none without a file. */
  add(path: string, text: Text, version: FileVersion | null): OpenFile {
    const state = createEditorState(text, path, {
      ...this.#callbacks,
      onUpdate: update => this.#onUpdate(update),
    })
    const file = new OpenFile(path, state, version)
    this.#files.set(path, file)
    this.#unseen.add(file)
    return file
  }

  async #indentAsOthers(file: OpenFile): Promise<void> {
    const hasOwn = () => indentationIn(file.state.doc, nameOf(file.path)) !== undefined
    if (hasOwn()) return
    const indentation = await indentationBeside(file.path)
    if (indentation && !hasOwn()) this.apply(file, { effects: setIndentation(indentation) })
  }

  activate(file: OpenFile): void {
    this.show(file)
    this.focus()
  }

  /** Leaves the keyboard where it is. */
  show(file: OpenFile): void {
    const view = this.#view
    const before = this.#active
    if (view && before && before !== file) {
      // The editor may first tell what is still new of the file before.
      before.scroll = view.scrollSnapshot()
      before.top = topLine(view)
    }
    this.#active = file
    if (view && before !== file) {
      view.setState(file.state)
      if (file.scroll) view.dispatch({ effects: file.scroll })
      else view.scrollDOM.scrollTo(0, 0)
    }
    if (this.#unseen.delete(file)) void this.#indentAsOthers(file)
    this.publish()
  }

  /** The offset of the first line in sight. */
  topOf(file: OpenFile): number {
    return this.#view && this.#active === file ? topLine(this.#view) : file.top
  }

  /** Closes a file. The last of the others takes its place in the editor, and the keyboard stays where it is. */
  drop(file: OpenFile): void {
    this.#files.delete(file.path)
    if (this.#active === file) {
      this.#active = null
      const last = this.files.at(-1)
      if (last) this.show(last)
      else this.#view?.setState(EditorState.create())
    }
    this.publish()
    // The button that was pressed goes with its tab.
    setTimeout(() => {
      if (this.#view && document.activeElement === document.body) this.focus()
    })
  }

  /** Lets the open files follow an item that was renamed: one of them, or a folder around some. */
  rename(from: string, to: string): void {
    for (const file of this.files.filter(({ path }) => isWithin(path, from))) {
      const path = to + file.path.slice(from.length)
      // A file that was deleted since may still be open by that name.
      if (this.#files.has(path)) continue
      file.path = path
      this.apply(file, { effects: setPath(path) })
    }
    const files = this.files
    this.#files.clear()
    for (const file of files) this.#files.set(file.path, file)
    this.publish()
  }

  /** Changes a file's state, whether or not the editor shows it. */
  apply(file: OpenFile, change: TransactionSpec): void {
    if (this.#view && this.#active === file) {
      this.#view.dispatch(change)
      return
    }
    const { state, changes, docChanged } = file.state.update(change)
    file.state = state
    if (docChanged) this.#changed(file, changes)
  }

  /** Tells what has become of the files. */
  publish(): void {
    const tabs = this.files.map(({ path, dirty, review, changedElsewhere, gone, problem }) => ({
      path,
      dirty,
      review: review?.label ?? null,
      changedElsewhere,
      gone,
      problem,
    }))
    this.#tabs = { tabs, active: this.#active?.path ?? null }
    this.#tell()
  }

  #onUpdate({ state, changes, docChanged, selectionSet }: ViewUpdate): void {
    const file = this.#active
    if (!file) return
    file.state = state
    if (docChanged) this.#changed(file, changes)
    else if (selectionSet) this.#tell()
  }

  #changed(file: OpenFile, changes: ChangeDesc): void {
    const { dirty } = file
    file.follow(changes)
    if (dirty === file.dirty) this.#tell()
    else this.publish()
  }

  #tell(): void {
    const state = this.#active?.state
    const head = state?.selection.main.head ?? 0
    const line = state?.doc.lineAt(head)
    this.#position = line ? { line: line.number, column: head - line.from + 1 } : START
    this.#notify()
  }

  #notify(): void {
    for (const listener of this.#listeners) listener()
  }
}

function topLine(view: EditorView): number {
  return view.lineBlockAtHeight(view.scrollDOM.scrollTop).from
}
