import { type ChangeDesc, EditorState, type Text, Transaction, type TransactionSpec } from '@codemirror/state'
import { EditorView, type ViewUpdate } from '@codemirror/view'
import { thrownMessage } from '../../text/index.ts'
import { createEditorState, type EditorCallbacks } from '../editor/createEditorState.ts'
import { changesBetween, endReview, startReview } from '../editor/review.ts'
import { contentOf, type DiskText, parseText, readText } from './diskText.ts'
import { OpenFile } from './OpenFile.ts'

export interface EditorTab {
  readonly path: string
  readonly dirty: boolean
  /** The label of the review that the file is in. */
  readonly review: string | null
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

interface Collaborators {
  /** Asks the user, who may decline. */
  readonly ask: (question: string, action: string) => Promise<boolean>
  readonly notify: (text: string) => void
  readonly callbacks: (path: string) => Omit<EditorCallbacks, 'onUpdate' | 'onSave'>
  /** Text came from the disk that another program wrote. */
  readonly onReloaded: () => void
}

const START: CursorPosition = { line: 1, column: 1 }

/**
 * The files open in the workbench. One editor shows them in turn; meanwhile each keeps its own state. Nothing that
 * wasn't saved is replaced without a question.
 */
export class OpenFiles {
  readonly #with: Collaborators
  readonly #files = new Map<string, OpenFile>()
  readonly #listeners = new Set<() => void>()
  #view: EditorView | null = null
  #active: OpenFile | null = null
  #tabs: OpenTabs = { tabs: [], active: null }
  #position = START
  /** Counts what the user wanted to see: the last wish wins, not the last answer. */
  #wish = 0

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  readonly getTabs = (): OpenTabs => this.#tabs
  readonly getPosition = (): CursorPosition => this.#position

  activePath(): string | null {
    return this.#active?.path ?? null
  }

  selection(): string {
    const state = this.#active?.state
    return state ? state.sliceDoc(state.selection.main.from, state.selection.main.to) : ''
  }

  hasUnsaved(): boolean {
    return this.#tabs.tabs.some(tab => tab.dirty)
  }

  /** Puts the editor into the page. Its styles need a tree of their own, since the page's policy refuses them. */
  mount(host: HTMLElement): () => void {
    const root = host.shadowRoot ?? host.attachShadow({ mode: 'open' })
    const parent = document.createElement('div')
    parent.style.height = '100%'
    root.replaceChildren(parent)
    const view = new EditorView({ parent, root, state: this.#active?.state ?? EditorState.create() })
    this.#view = view
    return () => {
      view.destroy()
      this.#view = null
    }
  }

  focus(): void {
    // What was pressed takes the focus first.
    setTimeout(() => this.#active && this.#view?.focus())
  }

  async open(path: string, line?: number): Promise<void> {
    const wish = ++this.#wish
    if (!this.#files.has(path)) {
      const { content, binary } = await velmora.code('read', { path })
      if (content === null) {
        const why = binary ? 'is not a text file.' : 'is too large to open here.'
        return this.#with.notify(`${path} ${why}`)
      }
      // Two quick presses read twice.
      if (!this.#files.has(path)) {
        const disk = parseText(content)
        this.#add(path, disk, disk.text)
      }
    }
    const file = this.#files.get(path)
    if (!file || wish !== this.#wish) return this.#publish()
    this.#activate(file)
    if (line !== undefined) this.#goToLine(file, line)
  }

  activate(path: string): void {
    const file = this.#files.get(path)
    this.#wish += 1
    if (file) this.#activate(file)
  }

  async close(path: string): Promise<void> {
    const file = this.#files.get(path)
    if (!file) return
    const question = `${path} has unsaved changes. Close it anyway?`
    if (file.dirty && !(await this.#with.ask(question, 'Close'))) return
    this.#drop(file)
  }

  /** Whether every open file may go. */
  async mayCloseAll(): Promise<boolean> {
    const [first, ...more] = this.#tabs.tabs.filter(tab => tab.dirty)
    if (!first) return true
    const question =
      more.length === 0
        ? `${first.path} has unsaved changes. Close it anyway?`
        : `${more.length + 1} files have unsaved changes. Close them anyway?`
    return this.#with.ask(question, 'Close')
  }

  async save(path: string): Promise<void> {
    const file = this.#files.get(path)
    if (file) await this.#write(file, () => file.state.doc)
  }

  /** Takes in what another program wrote, where the user has changed nothing. */
  async reloadIfClean(path: string): Promise<void> {
    const file = this.#files.get(path)
    if (!file?.clean) return
    const { saved } = file
    const disk = await readText(path)
    // Typed in or saved meanwhile.
    if (!disk || !file.clean || file.saved !== saved) return
    if (disk.text.eq(saved)) {
      file.formatting = false
      return
    }
    this.#takeDisk(file, disk)
    this.#apply(file, {
      changes: changesBetween(file.state.doc, disk.text),
      annotations: Transaction.addToHistory.of(false),
    })
    this.#with.onReloaded()
  }

  async reloadClean(): Promise<void> {
    await Promise.all([...this.#files.keys()].map(path => this.reloadIfClean(path)))
  }

  /**
   * Shows a proposed text against an earlier one: none when the file has no earlier version, and what is on the
   * disk when it is left out.
   */
  async review(
    path: string,
    proposed: string,
    original: string | null | undefined,
    label: string,
  ): Promise<void> {
    const disk = await readText(path)
    const base = original === undefined ? disk?.text : original === null ? null : parseText(original).text
    await this.#review(path, parseText(proposed), base ?? null, label, disk)
  }

  /** Puts the text back with which the review compares. */
  async rejectAll(): Promise<void> {
    const file = this.#active
    if (!file?.review) return
    const { original } = file.review
    if (original) {
      if (!(await this.#write(file, () => original))) return
      this.#apply(file, { changes: changesBetween(file.state.doc, original) })
      return
    }
    if (file.disk) {
      const question = `${file.path} has no earlier version. Delete the file?`
      if (!(await this.#with.ask(question, 'Delete'))) return
      try {
        await velmora.code('remove', { path: file.path })
      } catch (error) {
        return this.#with.notify(thrownMessage(error))
      }
    }
    this.#drop(file)
  }

  /** Begins an inline edit of what is selected, or at the cursor. */
  startEdit(): { readonly path: string; readonly from: number; readonly text: string } | null {
    const file = this.#active
    if (!file) return null
    const { from, to } = file.state.selection.main
    file.edited = { from, to, text: file.state.sliceDoc(from, to) }
    return { path: file.path, from, text: file.edited.text }
  }

  /** What stands before and after the code that is being edited. */
  aroundEdit(path: string): { readonly before: string; readonly after: string } {
    const file = this.#files.get(path)
    if (!file?.edited) return { before: '', after: '' }
    const { from, to } = file.edited
    return { before: file.state.sliceDoc(0, from), after: file.state.sliceDoc(to) }
  }

  /** Opens the result of an inline edit as a review. Gives the reason when it can't be used any more. */
  finishEdit(path: string, replacement: string): string | null {
    const file = this.#files.get(path)
    if (!file?.edited) return null
    const { doc } = file.state
    const { from, to, text } = file.edited
    if (doc.sliceString(from, to) !== text)
      return 'This code changed while the AI was writing. Select it again to edit it.'
    file.edited = null
    // Whole lines are replaced by whole lines.
    const end = text.endsWith('\n') && !replacement.endsWith('\n') ? '\n' : ''
    const proposed = doc.replace(from, to, file.state.toText(replacement + end))
    void this.#review(path, { text: proposed, crlf: file.crlf }, doc, 'AI edit (Ctrl+K)', null)
    return null
  }

  async #review(
    path: string,
    proposed: DiskText,
    original: Text | null,
    label: string,
    disk: DiskText | null,
  ): Promise<void> {
    const { text } = proposed
    let file = this.#files.get(path)
    if (file) {
      const { doc } = file.state
      const known = [file.saved, original, text].some(each => each?.eq(doc))
      const question = `${path} has unsaved changes. Replace them by the proposed text?`
      if (!known && !(await this.#with.ask(question, 'Replace'))) return
      if (disk) file.disk = disk.text
    } else {
      file = this.#add(path, { text, crlf: disk?.crlf ?? proposed.crlf }, disk?.text ?? null)
      if (original) file.saved = original
    }
    const isNew = !this.#tabs.tabs.some(tab => tab.path === path)
    file.review = { original, label }
    this.#apply(file, {
      changes: changesBetween(file.state.doc, text),
      effects: startReview(original ?? file.state.toText('')),
    })
    if (isNew) file.dirty = true
    this.#wish += 1
    this.#activate(file)
  }

  /** Writes one text after another. A failure is told, and leaves the file as unsaved as it was. */
  #write(file: OpenFile, textNow: () => Text): Promise<boolean> {
    const write = async () => {
      const text = textNow()
      try {
        if (!(await this.#mayReplace(file, text))) return false
        const content = contentOf({ text, crlf: file.crlf })
        const { ranOnSave } = await velmora.code('write', { path: file.path, content })
        this.#takeDisk(file, { text, crlf: file.crlf })
        file.formatting = ranOnSave !== null
        this.#with.notify(ranOnSave ? `Saved · ${ranOnSave} ran` : 'Saved')
      } catch (error) {
        this.#with.notify(thrownMessage(error))
        return false
      }
      if (file.review) {
        file.review = null
        this.#apply(file, { effects: endReview() })
      }
      file.dirty = !file.state.doc.eq(text)
      this.#publish()
      return true
    }
    const done = file.writing.then(write)
    file.writing = done
    return done
  }

  /** Asks when somebody else has changed the file since we last saw it. */
  async #mayReplace(file: OpenFile, text: Text): Promise<boolean> {
    if (file.formatting) return true
    const disk = await readText(file.path)
    if (!disk || file.disk?.eq(disk.text) || text.eq(disk.text)) return true
    const question = `Something else has changed ${file.path} since you opened it. Save your text over it?`
    return this.#with.ask(question, 'Save over it')
  }

  #takeDisk(file: OpenFile, { text, crlf }: DiskText): void {
    file.saved = text
    file.disk = text
    file.crlf = crlf
    file.formatting = false
  }

  #add(path: string, text: DiskText, disk: Text | null): OpenFile {
    const state = createEditorState(text.text, path, {
      ...this.#with.callbacks(path),
      onSave: () => void this.save(path),
      onUpdate: update => this.#onUpdate(path, update),
    })
    const file = new OpenFile(path, state, text, disk)
    this.#files.set(path, file)
    return file
  }

  #drop(file: OpenFile): void {
    this.#files.delete(file.path)
    if (this.#active === file) {
      this.#active = null
      const last = [...this.#files.values()].at(-1)
      if (last) this.#activate(last)
      else this.#view?.setState(EditorState.create())
    }
    this.#publish()
  }

  #activate(file: OpenFile): void {
    const view = this.#view
    if (view && this.#active !== file) {
      if (this.#active) this.#active.scroll = view.scrollSnapshot()
      this.#active = file
      view.setState(file.state)
      if (file.scroll) view.dispatch({ effects: file.scroll })
    }
    this.#active = file
    this.#publish()
    this.focus()
  }

  #goToLine(file: OpenFile, line: number): void {
    const { doc } = file.state
    const { from } = doc.line(Math.min(Math.max(1, line), doc.lines))
    this.#apply(file, {
      selection: { anchor: from },
      effects: EditorView.scrollIntoView(from, { y: 'center' }),
    })
  }

  /** Changes a file's state, whether or not the editor shows it. */
  #apply(file: OpenFile, change: TransactionSpec): void {
    if (this.#view && this.#active === file) {
      this.#view.dispatch(change)
      return
    }
    const { state, changes, docChanged } = file.state.update(change)
    file.state = state
    if (docChanged) this.#changed(file, changes)
  }

  #onUpdate(path: string, { state, changes, docChanged, selectionSet }: ViewUpdate): void {
    const file = this.#files.get(path)
    if (!file) return
    file.state = state
    if (docChanged) this.#changed(file, changes)
    else if (selectionSet) this.#tell()
  }

  #changed(file: OpenFile, changes: ChangeDesc): void {
    const { dirty } = file
    file.follow(changes)
    if (dirty === file.dirty) this.#tell()
    else this.#publish()
  }

  #publish(): void {
    const tabs = [...this.#files.values()].map(({ path, dirty, review }) => ({
      path,
      dirty,
      review: review?.label ?? null,
    }))
    this.#tabs = { tabs, active: this.activePath() }
    this.#tell()
  }

  #tell(): void {
    const state = this.#active?.state
    const line = state?.doc.lineAt(state.selection.main.head)
    this.#position =
      state && line ? { line: line.number, column: state.selection.main.head - line.from + 1 } : START
    for (const listener of this.#listeners) listener()
  }
}
