import { type Box, readBox } from './Box.ts'
import { NO_FACTS, type PageFacts } from './pageFacts.ts'
import {
  ACTION_ROLES,
  isAction,
  isAtPlaceOf,
  isControl,
  isField,
  isOnOrOff,
  isUnseen,
  MAX_TEXT,
  type SnapshotElement,
  shownText,
} from './SnapshotElement.ts'
import { type SnapshotItem, splitItem } from './snapshotItem.ts'

/** "e12", or "f1e5" for an element in a frame. */
export const REF_PATTERN = '^(f[0-9]+)?e[0-9]+$'

const REF = new RegExp(REF_PATTERN)

interface Draft extends SnapshotElement {
  role: string
  name: string
  text: string
  placeholder: string
  url: string | null
  flags: readonly string[]
  content: (string | Draft)[]
  readonly parent: Draft | null
}

interface Level {
  readonly indent: number
  readonly element: Draft
  /** The corner of the frame that its content stands in. */
  readonly frame: Pick<Box, 'x' | 'y'>
}

const WINDOW = { x: 0, y: 0 }

/** The elements of a page that can be named, by reference. */
export function parseAriaSnapshot(text: string): ReadonlyMap<string, SnapshotElement> {
  return parsePage(text).elements
}

/**
 * Reads the server's outline of a page, with what the page's code says of its elements. Elements that share a reference
 * can't be told apart, so none has it. `boxes` are those that the same page had before, by reference.
 */
export function parsePage(
  text: string,
  {
    elements: told,
    acting,
    posting,
    jumping,
    cells,
    selected,
    addressed,
    tabs,
    dialogs,
    preset,
    boxes: emptyBoxes,
    shown,
    joined,
    drawnRows,
  }: PageFacts = NO_FACTS,
  boxes?: ReadonlyMap<string, SnapshotElement>,
): { readonly root: SnapshotElement; readonly elements: ReadonlyMap<string, SnapshotElement> } {
  const root = parseElement({ key: 'document', value: null }, null, WINDOW)
  const elements = new Map<string, Draft>()
  const all: Draft[] = []
  const twice = new Set<string>()
  const levels: Level[] = []
  for (const line of text.split('\n')) {
    const [, spaces = '', content] = /^( *)- (.*)$/s.exec(line) ?? []
    if (content === undefined) continue
    while ((levels.at(-1)?.indent ?? -1) >= spaces.length) levels.pop()
    const { element: parent = root, frame = WINDOW } = levels.at(-1) ?? {}
    const item = splitItem(content)
    if (item?.key.startsWith('/')) {
      if (item.key === '/url' && item.value !== null) parent.url = item.value
      if (item.key === '/placeholder') parent.placeholder = item.value ?? ''
    } else if (item?.key === 'text') {
      if (item.value) parent.content.push(item.value)
    } else {
      const element = parseElement(item, parent, frame)
      parent.content.push(element)
      all.push(element)
      if (elements.has(element.ref)) twice.add(element.ref)
      elements.set(element.ref, element)
      const isFrame = element.role === 'iframe' && element.box
      levels.push({ indent: spaces.length, element, frame: isFrame || frame })
    }
  }
  if (joined.size > 0) for (const element of [root, ...all]) part(element, joined)
  // What stands in them may take as much room.
  const [rows, drawn] = [selected, dialogs].map(places => new Set(places))
  for (const element of all) {
    const { marks = [], value = null } = told.get(element.ref) ?? {}
    const box = marks.find(mark => mark === 'checkbox' || mark === 'radio')
    const place = element.flags.find(flag => flag.startsWith('box='))?.slice(4) ?? ''
    // Whatever it calls itself, it leads there.
    const address = element.role === 'button' ? addressed.get(place) : undefined
    if (address) [element.role, element.url] = ['link', address]
    element.flags = [
      ...element.flags,
      ...marks.filter(mark => mark !== box),
      ...(element.role === 'link' && acting.includes(place) ? ['acts'] : []),
      ...(element.role === 'link' && posting.includes(place) ? ['posts'] : []),
      ...(jumping.includes(element.url ?? '') ? ['jumps'] : []),
      ...(cells.includes(element.ref) ? ['pressed-alone'] : []),
      ...(rows?.delete(place) ? ['looks-selected'] : []),
      ...(element.role === 'link' && tabs.includes(place) ? ['tab'] : []),
      ...(emptyBoxes.includes(place) ? ['tick-box'] : []),
    ]
    // "19 results available" is only read out to those who can't see the list.
    if (element.role === 'log' && isUnseen(element)) [element.text, element.content] = ['', []]
    if (drawn?.delete(place)) element.role = 'dialog'
    // Many a field for a date calls itself a button, since a click there opens a calendar.
    const isField = marks.includes('editable') || (value !== null && element.role === 'button')
    if (isField) element.role = 'textbox'
    if (box) standFor(element, box)
    if (value !== null) hold(element, value)
    if (isOnOrOff(element)) element.flags = [...element.flags, ...stoodBefore(element, place)]
    if (!element.name && ACTION_ROLES.has(element.role) && !shownText(element)) {
      element.name = shown.get(place) || nameAround(element)
    }
  }
  for (const { first, last } of drawnRows) {
    mark(first, 'rows-before')
    mark(last, 'rows-after')
  }
  function mark(places: readonly string[], flag: string): void {
    const found = places.map(place => all.find(({ ref, flags }) => ref && flags.includes(`box=${place}`)))
    const row = found.find(Boolean)
    if (row) row.flags = [...row.flags, flag]
  }
  /** A frame may show another page in the same document. */
  function isNewFrame(ref: string): boolean {
    const isOther = frameOf(ref) !== frameOf(all[0]?.ref ?? '')
    return !boxes || (isOther && ![...boxes.keys()].some(known => frameOf(known) === frameOf(ref)))
  }

  function stoodBefore(element: Draft, place: string): readonly string[] {
    const { ref, flags } = element
    const before = boxes?.get(ref) ?? [...(boxes?.values() ?? [])].find(box => isAtPlaceOf(box, element))
    const kept = before?.flags.filter(flag => /^(?:was-checked|preset|went-out)$/.test(flag))
    if (kept && !kept.includes('went-out')) return kept
    const others = kept?.filter(flag => flag !== 'was-checked')
    const isPreset = isNewFrame(ref) && preset.includes(place)
    return [
      ...(flags.includes('checked') ? ['was-checked'] : []),
      ...(others ?? (isPreset ? ['preset'] : [])),
    ]
  }
  const fields = all.filter(isField)
  for (const element of all) markHelp(element, fields)
  // A label shows what its field holds, and not the password that the outline has there.
  for (const element of all) element.text ||= ownText(element)
  for (const element of all) if (saysPictureAgain(element)) element.name = element.text
  for (const element of all) if (element.role === 'columnheader') element.name = nameOfHead(element)
  for (const element of all) if (isCalledAsChosen(element)) callByLabel(element)
  // Those without a reference were needed only for what they enclose.
  for (const ref of [...twice, '']) elements.delete(ref)
  return { root, elements }
}

function frameOf(ref: string): string | undefined {
  return /^f\d+/.exec(ref)?.[0]
}

/** Texts that only their looks part count as several, as they do wherever each has a box of its own. */
export function part(element: Draft, joined: PageFacts['joined']): void {
  const apart = (text: string) => joined.get(text)?.join(' ') ?? text
  element.name = apart(element.name)
  element.text = apart(element.text)
  element.content = element.content.flatMap(each =>
    typeof each === 'string' ? (joined.get(each) ?? each) : each,
  )
}

/** Many a picture to press has its name on the box that holds it and nothing else. */
function nameAround({ parent }: Draft): string {
  return parent?.role === 'generic' && parent.content.length === 1 ? parent.name : ''
}

/** Outlines run the lines of a field together, and leave out much of a formatted text. */
function hold(field: Draft, value: string): void {
  const inside = field.content.filter(part => typeof part !== 'string' && isControl(part))
  field.text = value
  field.content = [...(value ? [value] : []), ...inside]
}

/** The label of a box takes its place in the page, since the box itself can't be pressed. */
function standFor(label: Draft, role: string): void {
  const beside = label.parent?.content ?? []
  const parts = [...label.content, ...beside].filter(part => typeof part !== 'string')
  const box = parts.find(part => part.role === role && part.ref === '')
  label.role = role
  label.name ||= box?.name || shownText(label)
  label.content = []
  const at = box ? beside.indexOf(box) : -1
  if (at >= 0) beside.splice(at, 1)
}

const EXPLAINS = /(?:^|[/.]|%2F)(?:docs?|documentation|help|manual|wiki|kb)(?:$|[/.?#]|%2F)/i

/** What such a picture says is no part of what anything is called. */
function markHelp(picture: Draft, fields: readonly Draft[]): void {
  const { role, name, parent: link } = picture
  if (role !== 'img' || link?.role !== 'link' || !EXPLAINS.test(link.url ?? '')) return
  const part = link.content.length === 1 ? link : picture
  const beside = part.parent?.content ?? []
  const text = beside[beside.indexOf(part) - 1]
  if (typeof text !== 'string') return
  part.flags = [...part.flags, 'explains']
  const named = [...fields]
  for (let around = part.parent; around; around = around.parent) named.push(around)
  for (const element of named) element.name = element.name.replace(`${text} ${name}`, () => text)
}

/**
 * Where something is chosen, as a field that nobody sees keeps it, a list that shows nothing but its name is called by that:
 * "common", and not "Folder".
 */
function isCalledAsChosen({ role, name, content, parent }: Draft): boolean {
  const isKept = (part: string | SnapshotElement) =>
    typeof part !== 'string' && part.flags.includes('aria-hidden') && part.text !== ''
  return role === 'combobox' && name !== '' && content.length === 0 && parent?.content.some(isKept) === true
}

function callByLabel(list: Draft): void {
  ;[list.text, list.content, list.name] = [list.name, [list.name], '']
}

/** "Drop Drop" is a picture that is called like the text beside it. */
function saysPictureAgain({ name, text }: SnapshotElement): boolean {
  return text !== '' && name === `${text} ${text}`
}

/** Behind it, "Version: Ascending sort applied" tells how to sort to those who can't see it. */
function nameOfHead(head: SnapshotElement): string {
  const shown = shownText(head)
  return head.name.startsWith(`${shown}: `) ? shown : head.name
}

/** The server leaves out the name of a button or link whose content already shows it. */
function ownText(element: SnapshotElement): string {
  // What its own buttons do, a tile or a row doesn't.
  if (isAction(element)) return shownText(element, MAX_TEXT, isButton) || shownText(element)
  const texts = element.content.filter(part => typeof part === 'string')
  return texts.join(' ').slice(0, MAX_TEXT)
}

function isButton({ role }: SnapshotElement): boolean {
  return role === 'button'
}

/** `button "Send" [disabled] [ref=e5]`. One that can't be read still stands around others. */
function parseElement(item: SnapshotItem | null, parent: Draft | null, frame: Level['frame']): Draft {
  const { key = '', value: shown = null } = item ?? {}
  const [, role = '', quoted, groups = ''] =
    /^([a-z][\w-]*)(?: ("(?:[^"\\]|\\.)*"))?((?: \[[^\]]*\])*)$/is.exec(key) ?? []
  // Where a button is called what it does, a single "x" only draws its cross.
  const value = role === 'button' && quoted && shown === 'x' ? null : shown
  const name = quoted === undefined ? '' : readJsonString(quoted)
  const flags = [...groups.matchAll(/ \[([^\]]*)\]/g)].map(([, flag = '']) => flag)
  const isRef = (flag: string) => flag.startsWith('ref=') && REF.test(flag.slice(4))
  return {
    ref: name === null ? '' : (flags.find(isRef)?.slice(4) ?? ''),
    role,
    name: name ?? '',
    text: value ?? '',
    placeholder: '',
    url: null,
    flags: flags.filter(flag => !isRef(flag)),
    box: readBox(flags, frame),
    content: value ? [value] : [],
    parent,
  }
}

function readJsonString(quoted: string): string | null {
  try {
    return String(JSON.parse(quoted))
  } catch {
    return null
  }
}
