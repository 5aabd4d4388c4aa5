import { isolateHistory } from '@codemirror/commands'
import { ChangeSet, type Text, Transaction } from '@codemirror/state'
import { EditorView } from '@codemirror/view'
import type { CodeAiEvent, FileSaved, FileVersion } from '../../../src/shared/bridge/index.ts'
import { thrownMessage } from '../../text/index.ts'
import { changesBetween, endReview, showFirstChange, startReview, withBoth } from '../editor/review.ts'
import { ignoreFailure } from '../ignoreFailure.ts'
import type { Ask, Choose } from '../useQuestion.tsx'
import { type DiskFile, readDisk, readText, textOf } from './diskFile.ts'
import type { EditorTabs } from './EditorTabs.ts'
import type { OpenFile } from './OpenFile.ts'

interface Collaborators {
  readonly tabs: EditorTabs
  /** Asks the user, who may decline. */
  readonly ask: Ask
  /** Asks which of several ways to go, and gives its name; none when they decline. */
  readonly choose: Choose
  readonly notify: (text: string) => void
  /** Text came from the disk that another program wrote. */
  readonly onReloaded: () => void
  /** What the last page had open. A file that opened before would be without its unsaved text. */
  readonly restored: Promise<unknown>
}

export type AgentEdit = Pick<CodeAiEvent & { t: 'edit' }, 'path' | 'before' | 'after' | 'version'>

/** What happens between the editor and the disk. Nothing that wasn't saved is replaced without a question. */
export class OpenFiles {
  readonly #with: Collaborators
  /** Counts what the user wanted to see: the last wish wins, not the last answer. */
  #wish = 0

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  async open(path: string, line?: number): Promise<void> {
    const { tabs, notify, restored } = this.#with
    this.#wish += 1
    const wish = this.#wish
    await restored
    if (!tabs.find(path)) {
      const { content, binary, version } = await velmora.code('read', { path })
      if (content === null)
        return notify(`${path} ${binary ? 'is not a text file.' : 'is too large to open here.'}`)
      // Two quick presses read twice.
      if (!tabs.find(path)) tabs.add(path, textOf(content), version)
    }
    const file = tabs.find(path)
    if (!file || wish !== this.#wish) return tabs.publish()
    tabs.activate(file)
    if (line === undefined) return
    const { doc } = file.state
    const { from } = doc.line(Math.min(Math.max(1, line), doc.lines))
    tabs.apply(file, {
      selection: { anchor: from },
      effects: EditorView.scrollIntoView(from, { y: 'center' }),
    })
  }

  activate(path: string): void {
    const file = this.#with.tabs.find(path)
    if (!file) return
    this.#activate(file)
    void this.#reload(file)
  }

  async close(path: string): Promise<void> {
    const { tabs } = this.#with
    const file = tabs.find(path)
    if (file && (await this.#mayClose([file]))) tabs.drop(file)
  }

  /** Whether every open file may go. */
  mayCloseAll(): Promise<boolean> {
    return this.#mayClose(this.#with.tabs.files)
  }

  async #mayClose(files: readonly OpenFile[]): Promise<boolean> {
    const unsaved = files.filter(file => file.dirty)
    if (unsaved.length === 0) return true
    const choice = await this.#with.choose(closeQuestion(unsaved.map(({ path }) => path)), ['Save', 'Close'])
    if (choice !== 'Save') return choice === 'Close'
    const saved = await Promise.all(unsaved.map(({ path }) => this.save(path)))
    // What was typed meanwhile, or could not be saved, is still here.
    return !saved.includes(false) && !unsaved.some(file => file.dirty)
  }

  /** Gives false when the text is still unsaved. */
  async save(path: string): Promise<boolean> {
    const file = this.#with.tabs.find(path)
    if (!file) return true
    if (!file.review || !file.clean) return this.#write(file, () => file.state.doc)
    // Who only looked has nothing to save.
    this.#endReview(file)
    return true
  }

  /** Saves what the user has typed in all files. A proposal waits until they accept it. */
  async saveAll(): Promise<boolean> {
    const typed = this.#with.tabs.files.filter(file => file.dirty && file.review?.isOwn !== false)
    const saved = await Promise.all(typed.map(({ path }) => this.save(path)))
    return !saved.includes(false)
  }

  /** Takes in what the assistant did to a file, where the user has changed nothing. */
  async reloadIfClean(path: string): Promise<void> {
    const file = this.#with.tabs.find(path)
    if (file) await this.#reload(file)
  }

  /**
   * Takes in what the agent did to a file. What the user has typed there and not saved stays beside it, unless both
   * changed the same place: then saving asks.
   */
  async followEdit({ path, before, after, version }: AgentEdit): Promise<void> {
    const file = this.#with.tabs.find(path)
    if (!file || after === null || version === null || (file.review && !file.clean)) return
    // At once, since the user may type while the disk is read.
    if (file.saved.eq(textOf(before ?? ''))) this.#takeIn(file, { text: textOf(after), version })
    else if (file.clean) await this.#reload(file, true)
  }

  /** Puts what was written to the disk beside what the user has typed, unless both changed the same place. */
  #takeIn(file: OpenFile, disk: DiskFile): boolean {
    const { saved, clean, state } = file
    const made = ChangeSet.of(changesBetween(saved, disk.text), saved.length)
    const typed = ChangeSet.of(changesBetween(saved, state.doc), saved.length)
    if (meet(made, typed)) return false
    file.tookDisk(disk)
    if (made.empty) return true
    const { tabs, onReloaded } = this.#with
    tabs.apply(file, {
      changes: made.map(typed),
      // Who has typed nothing can go back to the text that was here, whatever the other program did.
      annotations: clean ? isolateHistory.of('full') : Transaction.addToHistory.of(false),
    })
    // What stood there of the disk is no longer so.
    tabs.publish()
    onReloaded()
    return true
  }

  /** The same for whatever other programs did. */
  async reloadClean(): Promise<void> {
    await Promise.all(this.#with.tabs.files.map(file => this.#reload(file)))
  }

  /** The same for the file that shows. */
  async reloadActive(): Promise<void> {
    const { active } = this.#with.tabs
    if (active) await this.#reload(active)
  }

  /** `joins`: what is typed meanwhile goes together with what is on the disk. */
  async #reload(file: OpenFile, joins = file.formatted): Promise<void> {
    const { tabs } = this.#with
    const { saved } = file
    const disk = await readDisk(file.path, file.readAt)
    // Saved meanwhile.
    if (file.saved !== saved) return
    // A proposal may have no file yet.
    const isGone = disk === 'gone' && file.version !== null
    if (isGone !== file.gone) {
      file.gone = isGone
      tabs.publish()
    }
    if (typeof disk === 'string') return
    if (file.clean) {
      this.#takeIn(file, disk)
      return
    }
    const isChanged = disk.version !== file.version && !disk.text.eq(file.state.doc)
    if (isChanged && joins && !file.review && this.#takeIn(file, disk)) return
    file.readAt = disk.mtime
    if (isChanged === file.changedElsewhere) return
    file.changedElsewhere = isChanged
    tabs.publish()
  }

  /** Shows a proposed text against an earlier one; null when the file has no earlier version. */
  async review(path: string, proposed: string, original: string | null, label: string): Promise<void> {
    const disk = await readText(path)
    const base = original === null ? null : textOf(original)
    await this.reviewText(path, textOf(proposed), base, label, disk?.version)
  }

  /** Shows the user's own text against an earlier one: null when the file has none. */
  async look(path: string, original: string | null, label: string): Promise<void> {
    const { tabs } = this.#with
    await this.reloadIfClean(path)
    await this.open(path)
    const file = tabs.find(path)
    // A proposal waits for the user's word.
    if (file && file.review?.isOwn !== false)
      this.#startLook(file, original === null ? null : textOf(original), label)
  }

  /** Puts what something else has written into the user's text, which then holds both, and shows it against the disk's. */
  async compare(path: string): Promise<void> {
    const { tabs } = this.#with
    const file = tabs.find(path)
    const disk = file && (await readText(path))
    if (!disk) return
    const both = withBoth(file.saved, file.state.doc, disk.text)
    file.tookDisk(disk)
    tabs.apply(file, {
      changes: changesBetween(file.state.doc, both),
      annotations: isolateHistory.of('full'),
    })
    file.dirty = !file.state.doc.eq(disk.text)
    this.#startLook(file, disk.text, 'Your changes beside those of others')
  }

  #startLook(file: OpenFile, original: Text | null, label: string): void {
    const { tabs } = this.#with
    file.review = { original, label, isOwn: true }
    tabs.apply(file, { effects: startReview(original ?? file.state.toText('')) })
    this.#activateReview(file)
  }

  /** Shows what a change makes of the text as the user sees it, so that nothing they have typed gets lost. */
  async propose(path: string, change: (present: string | null) => string, label: string): Promise<void> {
    const open = this.#with.tabs.find(path)
    const disk = open ? null : await readText(path)
    const present = open?.state.doc ?? disk?.text ?? null
    const text = textOf(change(present?.toString() ?? null))
    // A further change joins those that are still looked through.
    const original = open?.review?.isOwn === false ? open.review.original : present
    this.#startReview(path, text, original, label, disk?.version)
  }

  async reviewText(
    path: string,
    text: Text,
    original: Text | null,
    label: string,
    version: FileVersion | null = null,
  ): Promise<void> {
    const { tabs, ask } = this.#with
    const open = tabs.find(path)
    if (open) {
      const { doc } = open.state
      const isKnown = [open.saved, original, text].some(each => each?.eq(doc))
      const question = `${path} has unsaved changes. Replace them by the proposed text?`
      if (!isKnown && !(await ask(question, 'Replace'))) return
    }
    this.#startReview(path, text, original, label, version)
  }

  #startReview(
    path: string,
    text: Text,
    original: Text | null,
    label: string,
    version: FileVersion | null = null,
  ): void {
    const { tabs } = this.#with
    const open = tabs.find(path)
    const file = open ?? tabs.add(path, text, version)
    if (version) file.version = version
    if (!open && original) file.saved = original
    file.review = { original, label, isOwn: false }
    tabs.apply(file, {
      changes: changesBetween(file.state.doc, text),
      effects: startReview(original ?? file.state.toText('')),
    })
    // A proposal that nobody has saved yet, even if it changes nothing.
    if (!open) file.dirty = true
    this.#activateReview(file)
  }

  /** Puts the text back with which the review compares. */
  async rejectAll(): Promise<void> {
    const { tabs, ask, notify } = this.#with
    const file = tabs.active
    if (!file?.review) return
    const { original, isOwn } = file.review
    if (original) {
      const question = `Put ${file.path} back to the earlier text? What you have changed since then is lost.`
      if (isOwn && !file.state.doc.eq(original) && !(await ask(question, 'Put back'))) return
      if (await this.#write(file, () => original))
        tabs.apply(file, { changes: changesBetween(file.state.doc, original) })
      return
    }
    if (file.version) {
      if (!(await ask(`${file.path} has no earlier version. Delete the file?`, 'Delete'))) return
      try {
        await velmora.code('remove', { path: file.path })
      } catch (error) {
        return notify(thrownMessage(error))
      }
    }
    tabs.drop(file)
  }

  #activate(file: OpenFile): void {
    this.#wish += 1
    this.#with.tabs.activate(file)
  }

  #activateReview(file: OpenFile): void {
    const { tabs } = this.#with
    const show = () => {
      if (tabs.active === file) tabs.apply(file, showFirstChange(file.state))
    }
    this.#activate(file)
    show()
    tabs.focus(show)
  }

  /** Writes one text after another. A failure is told, and leaves the file as unsaved as it was. */
  #write(file: OpenFile, textNow: () => Text): Promise<boolean> {
    const { tabs, notify } = this.#with
    const write = async () => {
      // Its result may have come just now.
      if (file.formatted) await this.#reload(file)
      let text: Text
      try {
        const saved = await this.#replace(file, textNow)
        if (!saved) return false
        const { version, ranOnSave, heldBack } = saved
        text = saved.text
        file.tookDisk({ text, version })
        file.formatted = ranOnSave !== null
        if (heldBack) notify(`Saved · ${heldBack}`)
        else notify(ranOnSave ? `Saved · ${ranOnSave} ran` : 'Saved')
      } catch (error) {
        file.problem = thrownMessage(error)
        tabs.publish()
        return false
      }
      if (file.review) this.#endReview(file)
      // What was typed meanwhile is still unsaved.
      file.dirty = !file.state.doc.eq(text)
      tabs.publish()
      return true
    }
    const written = file.writing.then(write)
    file.writing = written
    return written
  }

  #endReview(file: OpenFile): void {
    const { path, version, review } = file
    const original = review?.original?.toString() ?? null
    // At worst the next commit asks once more.
    if (version) ignoreFailure(velmora.code('reviewed', { path, version, original }))
    file.review = null
    this.#with.tabs.apply(file, { effects: endReview() })
    this.#with.tabs.publish()
  }

  /** Asks when somebody else has changed the file, or taken it away, since we last saw it. Gives the text that was written. */
  async #replace(file: OpenFile, textNow: () => Text): Promise<(FileSaved & { readonly text: Text }) | null> {
    const { path } = file
    let replaces = file.version
    while (true) {
      const { version } = file
      const text = textNow()
      const answer = await velmora.code('write', { path, content: text.toString(), replaces })
      if (!('present' in answer)) return { ...answer, text }
      // What the agent did has come into the text just now.
      if (file.version !== version && !textNow().eq(text)) {
        replaces = file.version
        continue
      }
      if (answer.present === null) {
        const question = `${path} is no longer in the project. Save it there again?`
        if (!(await this.#with.ask(question, 'Save'))) return null
        replaces = null
        continue
      }
      const question = `Something else has changed ${path} since you opened it.`
      const choice = await this.#with.choose(question, ['Keep both', 'Save over it'])
      if (choice === 'Keep both') await this.compare(path)
      if (choice !== 'Save over it') return null
      replaces = answer.present
    }
  }
}

const MOST_NAMED = 5

function closeQuestion(paths: readonly string[]): string {
  if (paths.length === 1) return `${paths[0]} has unsaved changes. Close it anyway?`
  const named = paths.slice(0, paths.length > MOST_NAMED ? MOST_NAMED - 1 : -1)
  const last = paths.length > MOST_NAMED ? `${paths.length - named.length} more` : paths.at(-1)
  return `${named.join(', ')} and ${last} have unsaved changes. Close them anyway?`
}

/** Whether two changes of one text touch the same place. */
function meet(one: ChangeSet, other: ChangeSet): boolean {
  let isMet = false
  other.iterChangedRanges((from, to) => {
    isMet ||= one.touchesRange(from, to) !== false
  })
  return isMet
}
