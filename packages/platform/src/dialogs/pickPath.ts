import { dirname } from 'node:path'
import upIcon from 'lucide-static/icons/arrow-up.svg?raw'
import fileIcon from 'lucide-static/icons/file.svg?raw'
import folderIcon from 'lucide-static/icons/folder.svg?raw'
import type { AppWindow } from '../platform.ts'
import { DialogBox, type DialogSurroundings, type Typed } from './DialogBox.ts'
import { type Entry, listPlaces } from './folders.ts'
import { html, Markup } from './markup.ts'
import { PathSearch, type Wanted } from './PathSearch.ts'

const WIDTH = 680
const HEIGHT = 480

/** Lets the user look for a folder or a file and gives its absolute path; null when the user gives up. */
export async function pickPath(
  title: string,
  wanted: Wanted,
  over: AppWindow | undefined,
  surroundings: DialogSurroundings,
): Promise<string | null> {
  const search = new PathSearch(wanted)
  await search.open('~')
  // Asked once: a drive that is gone can take seconds to say so.
  const places = listPlaces()
  return new Promise((resolve, reject) => {
    const end = (path: string | null): void => {
      resolve(path)
      box.close()
    }
    const act = async (action: string, value: string, typed: Typed): Promise<void> => {
      if (action === 'cancel') return end(null)
      // Who types a folder and presses a button below, without Enter, means that folder.
      const meant = typed ?? (search.failed === null ? null : { field: 'open', text: search.failed })
      const [step, text] = meant && action !== 'open' ? [meant.field, meant.text] : [action, value]
      if (step === 'create') await search.createFolder(text)
      const chosen = step === 'open' ? await search.open(text) : null
      if (chosen) end(chosen)
      else if (action === 'choose' && !(meant && search.problem)) end(search.folder)
      else box.show(draw(search, places, action === 'name' && step !== 'create' ? 'create' : null))
    }
    const box = new DialogBox(
      {
        title,
        content: draw(search, places, 'open'),
        width: WIDTH,
        height: HEIGHT,
        over,
        onAction: (...news) => void act(...news).catch(reject),
        onFailure: reject,
      },
      surroundings,
    )
  })
}

function draw(
  { wanted, folder, failed, entries, more, problem }: PathSearch,
  places: readonly Entry[],
  /** The field that takes the focus. */
  field: 'open' | 'create' | null,
): Markup {
  const forFolder = wanted.kind === 'folder'
  const nothing = forFolder ? 'No folders in here.' : 'Nothing to choose in here.'
  return html`
    <main class="picker">
      <header>
        <button class="icon" data-action="open" value="${dirname(folder)}" aria-label="Up" title="Up">${UP}</button>
        <input name="open" value="${failed ?? folder}" aria-label="Path" spellcheck="false" ${field === 'open' && AUTOFOCUS}>
      </header>
      <ul aria-label="Places">${places.map(place => row(place, place.path === folder))}</ul>
      <ul aria-label="Contents">
        ${field === 'create' && html`<li><input name="create" placeholder="Name of the new folder, then Enter" autofocus></li>`}
        ${entries.map(entry => row(entry, false))}
        ${entries.length === 0 && html`<li class="note">${nothing}</li>`}
        ${more > 0 && html`<li class="note">${more} more. Type a path above to reach them.</li>`}
      </ul>
      <footer>
        ${forFolder && wanted.mayCreate && html`<button data-action="name">New folder</button>`}
        <p role="alert">${problem}</p>
        <button data-action="cancel">Cancel</button>
        ${forFolder && html`<button class="primary" data-action="choose">Choose this folder</button>`}
      </footer>
    </main>`
}

function row({ name, path, isFolder }: Entry, current: boolean): Markup {
  const picture = isFolder ? FOLDER : FILE
  return html`
    <li>
      <button data-action="open" value="${path}" title="${name}" aria-current="${String(current)}">
        ${picture}<span>${name}</span>
      </button>
    </li>`
}

const AUTOFOCUS = html`autofocus`
const UP = new Markup(upIcon)
const FOLDER = new Markup(folderIcon)
const FILE = new Markup(fileIcon)
