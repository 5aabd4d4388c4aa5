import { type Box, readBox } from './Box.ts'
import { type SnapshotItem, splitItem } from './snapshotItem.ts'

/** An element of the page, as the latest snapshot describes it. */
export interface SnapshotElement {
  readonly ref: string
  readonly role: string
  readonly name: string
  /** What stands directly in it; in a button or link also what stands deeper. */
  readonly text: string
  /** Where a link leads. */
  readonly url: string | null
  readonly flags: readonly string[]
  readonly box: Box | null
  /** Texts and further elements, in reading order. */
  readonly content: readonly (string | SnapshotElement)[]
  readonly parent: SnapshotElement | null
}

/** "e12", or "f1e5" for an element in a frame. */
export const REF_PATTERN = '^(f[0-9]+)?e[0-9]+$'

/** Elements that do something when they are pressed. */
const ACTION_ROLES: ReadonlySet<string> = new Set([
  'button',
  'link',
  'menuitem',
  'menuitemcheckbox',
  'menuitemradio',
  'option',
  'tab',
  'switch',
  'treeitem',
])

/** Elements in which something is entered or chosen. */
export const FIELD_ROLES: ReadonlySet<string> = new Set([
  'textbox',
  'searchbox',
  'combobox',
  'spinbutton',
  'slider',
  'checkbox',
  'radio',
  'listbox',
])

/** Rows and the like, which open when they are pressed. */
const ROW_ROLES: ReadonlySet<string> = new Set(['row', 'cell', 'gridcell', 'article', 'figure'])

/** Whether an element is there to be pressed. Many buttons tell it only by the mouse pointer. */
export function isAction({ role, flags, parent }: SnapshotElement): boolean {
  if (ACTION_ROLES.has(role)) return true
  if (!flags.includes('cursor=pointer') || FIELD_ROLES.has(role) || ROW_ROLES.has(role)) return false
  // All that a button holds shows the same pointer.
  for (let around = parent; around; around = around.parent) {
    if (around === UNSEEN || isAction(around)) return false
  }
  return true
}

/** Stands around a part of a page that was never seen as a whole: what pressing it does is unknown. */
export const UNSEEN: SnapshotElement = {
  ref: '',
  role: '',
  name: '',
  text: '',
  url: null,
  flags: [],
  box: null,
  content: [],
  parent: null,
}

const REF = new RegExp(REF_PATTERN)
const MAX_TEXT = 500

interface Draft extends SnapshotElement {
  text: string
  url: string | null
  readonly content: (string | Draft)[]
}

interface Level {
  readonly indent: number
  readonly element: Draft
  /** The corner of the frame that its content stands in. */
  readonly frame: Pick<Box, 'x' | 'y'>
}

const WINDOW = { x: 0, y: 0 }

/**
 * Reads the server's outline of a page, or of the part of it that stands in `outer`. Elements that share a reference
 * can't be told apart, so none has it.
 */
export function parseAriaSnapshot(
  text: string,
  outer: SnapshotElement | null = null,
): ReadonlyMap<string, SnapshotElement> {
  const elements = new Map<string, Draft>()
  const all: Draft[] = []
  const twice = new Set<string>()
  const levels: Level[] = []
  for (const line of text.split('\n')) {
    const [, spaces = '', content] = /^( *)- (.*)$/s.exec(line) ?? []
    if (content === undefined) continue
    while ((levels.at(-1)?.indent ?? -1) >= spaces.length) levels.pop()
    const { element: parent = null, frame = WINDOW } = levels.at(-1) ?? {}
    const item = splitItem(content)
    if (item?.key.startsWith('/')) {
      if (item.key === '/url' && parent && item.value !== null) parent.url = item.value
    } else if (item?.key === 'text') {
      if (item.value) parent?.content.push(item.value)
    } else {
      const element = parseElement(item, parent ?? outer, frame)
      parent?.content.push(element)
      all.push(element)
      if (elements.has(element.ref)) twice.add(element.ref)
      elements.set(element.ref, element)
      const isFrame = element.role === 'iframe' && element.box
      levels.push({ indent: spaces.length, element, frame: isFrame || frame })
    }
  }
  for (const element of all) element.text ||= ownText(element)
  // Those without a reference were needed only for what they enclose.
  for (const ref of [...twice, '']) elements.delete(ref)
  return elements
}

/** The server leaves out the name of a button or link whose content already shows it. */
function ownText(element: SnapshotElement): string {
  if (isAction(element)) return shownText(element)
  const texts = element.content.filter(part => typeof part === 'string')
  return texts.join(' ').slice(0, MAX_TEXT)
}

/** What an element shows, in reading order. What the name of something in it says already isn't repeated. */
export function shownText(element: SnapshotElement, max = MAX_TEXT): string {
  const shown: string[] = []
  let length = 0
  const add = (given: string, said: string) => {
    const text = withoutIcons(given)
    if (!text || said.includes(text)) return
    shown.push(text)
    length += text.length + 1
  }
  const visit = ({ content }: SnapshotElement, said: string) => {
    for (const part of content) {
      if (length > max) return
      if (typeof part === 'string') add(part, said)
      else {
        add(part.name, said)
        visit(part, part.name || said)
      }
    }
  }
  visit(element, '')
  return shown.join(' ').slice(0, max)
}

/** Some fonts draw icons in place of characters that mean nothing by themselves. */
export function withoutIcons(label: string): string {
  return label.replace(/\p{Co}+/gu, '').trim()
}

/** `button "Send" [disabled] [ref=e5]`. One that can't be read still stands around others. */
function parseElement(
  item: SnapshotItem | null,
  parent: SnapshotElement | null,
  frame: Level['frame'],
): Draft {
  const { key = '', value = null } = item ?? {}
  const [, role = '', quoted, groups = ''] =
    /^([a-z][\w-]*)(?: ("(?:[^"\\]|\\.)*"))?((?: \[[^\]]*\])*)$/is.exec(key) ?? []
  const name = quoted === undefined ? '' : readJsonString(quoted)
  const flags = [...groups.matchAll(/ \[([^\]]*)\]/g)].map(([, flag = '']) => flag)
  const isRef = (flag: string) => flag.startsWith('ref=') && REF.test(flag.slice(4))
  return {
    ref: name === null ? '' : (flags.find(isRef)?.slice(4) ?? ''),
    role,
    name: name ?? '',
    text: value ?? '',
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
