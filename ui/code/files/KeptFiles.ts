import type { Text } from '@codemirror/state'
import { EditorView } from '@codemirror/view'
import { drafts } from '../../store/drafts.ts'
import { inPlaceOf } from '../../store/inPlaceOf.ts'
import { changesBetween, startReview } from '../editor/review.ts'
import { readText, textOf } from './diskFile.ts'
import type { EditorTabs } from './EditorTabs.ts'
import type { OpenFile, Review } from './OpenFile.ts'
import { pieceOf, type TextPiece, withPiece } from './textPiece.ts'

/** Where the user was, as offsets in the text. */
interface Place {
  readonly path: string
  readonly cursor: number
  readonly top: number
}

interface Layout {
  readonly tabs: readonly Place[]
  /** Empty when no file shows. */
  readonly active: string
}

/** The text from which an unsaved one was made. It goes to the application once, and then only what has changed. */
interface Base {
  readonly id: number
  readonly text: string
}

interface Unsaved {
  readonly base: number
  readonly typed: TextPiece
  /** What it was to replace; none for a new file. */
  readonly version: string | null
  readonly review: (Omit<Review, 'original'> & { readonly original: TextPiece | null }) | null
}

const NO_LAYOUT: Layout = { tabs: [{ path: '', cursor: 0, top: 0 }], active: '' }
const NO_BASE: Base = { id: 0, text: '' }
const NO_TEXT: Unsaved = { base: 0, typed: { start: 0, end: 0, text: '' }, version: null, review: null }

/** No path of a project begins so: there stands the base of an unsaved text. */
const BASE = '/'

/** The open files of a project, as the application keeps them for the next page: their tabs, and what isn't saved. */
export class KeptFiles {
  readonly #tabs: EditorTabs
  readonly #start: string
  /** What the application knows of the unsaved ones, by path. */
  readonly #told = new Map<
    string,
    Pick<OpenFile, 'state' | 'version' | 'saved'> & { readonly base: number }
  >()

  /** Ends when `restore` does, whether or not that succeeded. */
  readonly restored: Promise<void>
  #tellRestored = () => {}

  constructor(root: string, tabs: EditorTabs) {
    this.#tabs = tabs
    this.#start = `code/${root}//`
    this.restored = new Promise(resolve => {
      this.#tellRestored = resolve
    })
  }

  /** Opens what was open, with all that wasn't saved. */
  restore(): Promise<void> {
    return this.#restore().finally(this.#tellRestored)
  }

  async #restore(): Promise<void> {
    const tabs = this.#tabs
    const kept = new Map(Object.entries(await velmora.listDrafts(this.#start)))
    const at = (path: string) => kept.get(this.#start + path)
    const { tabs: places, active } = inPlaceOf(NO_LAYOUT, at('')) ?? NO_LAYOUT
    const unsaved = [...kept.keys()].map(place => place.slice(this.#start.length))
    const paths = new Set([...places.map(({ path }) => path), ...unsaved])
    const found = [...paths]
      .filter(path => path !== '' && !path.startsWith(BASE))
      .map(async path => ({ path, disk: await readText(path) }))
    for (const { path, disk } of await Promise.all(found)) {
      const typed = inPlaceOf(NO_TEXT, at(path))
      // Proposed meanwhile, or deleted with nothing left to save.
      if (tabs.find(path) || (!disk && !typed)) continue
      const file = tabs.add(path, disk?.text ?? textOf(''), disk?.version ?? null)
      if (typed) this.#putBack(file, typed, at(BASE + path))
      const { cursor = 0, top = 0 } = places.find(place => place.path === path) ?? {}
      const within = (offset: number) => Math.min(offset, file.state.doc.length)
      tabs.apply(file, { selection: { anchor: within(cursor) } })
      file.scroll = EditorView.scrollIntoView(within(top), { y: 'start', yMargin: 0 })
    }
    const shown = tabs.find(active) ?? tabs.files.at(-1)
    if (shown && !tabs.active) tabs.show(shown)
    tabs.publish()
  }

  #putBack(file: OpenFile, { base, typed, version, review }: Unsaved, saved: unknown): void {
    // Whatever else has changed the file meanwhile, saving asks before it goes.
    file.changedElsewhere = file.version !== null && file.version !== version
    const { id, text } = inPlaceOf(NO_BASE, saved) ?? NO_BASE
    const known = id === base ? textOf(text) : undefined
    // Written, but never told before the end came: then nothing of the disk's may give way.
    const from = known ?? file.state.doc
    const piece = known || !file.changedElsewhere ? typed : { ...typed, end: from.length - typed.start }
    if (file.changedElsewhere) file.saved = from
    file.version = version
    if (review) {
      const original = review.original && withPiece(from, review.original)
      file.review = { ...review, original }
      this.#tabs.apply(file, { effects: startReview(original ?? textOf('')) })
    }
    this.#tabs.apply(file, { changes: changesBetween(file.state.doc, withPiece(from, piece)) })
    // A proposal may change nothing.
    file.dirty = true
  }

  /** Hands over how things are, and whatever changes from now on. Gives the function that ends it. */
  follow(): () => void {
    this.#tell()
    return this.#tabs.subscribe(() => this.#tell())
  }

  /** The user has thrown away what isn't saved. */
  forgetUnsaved(): void {
    for (const path of this.#told.keys()) this.#end(path)
  }

  #tell(): void {
    const tabs = this.#tabs
    drafts.follow(this.#start, () => this.#layout())
    for (const path of this.#told.keys()) if (tabs.find(path)?.clean !== false) this.#end(path)
    for (const file of tabs.files) {
      const { path, state, version, saved, clean } = file
      const told = this.#told.get(path)
      const isKnown = told?.state.doc === state.doc && told.version === version && told.saved === saved
      if (clean || isKnown) continue
      const base = told?.saved === saved ? told.base : Date.now()
      this.#told.set(path, { state, version, saved, base })
      if (told?.base !== base)
        drafts.follow(this.#start + BASE + path, () => ({ id: base, text: saved.toString() }))
      drafts.follow(this.#start + path, () => unsavedIn(file, saved, base))
    }
  }

  #end(path: string): void {
    this.#told.delete(path)
    for (const place of [path, BASE + path]) drafts.follow(this.#start + place, () => null)
  }

  #layout(): Layout {
    const tabs = this.#tabs
    return {
      tabs: tabs.files.map(file => ({
        path: file.path,
        cursor: file.state.selection.main.head,
        top: tabs.topOf(file),
      })),
      active: tabs.active?.path ?? '',
    }
  }
}

function unsavedIn({ state, version, review }: OpenFile, saved: Text, base: number): Unsaved {
  const original = review?.original ? pieceOf(saved, review.original) : null
  return { base, typed: pieceOf(saved, state.doc), version, review: review && { ...review, original } }
}
