import { type Box, isInMiddle, readBox } from './Box.ts'
import { type SnapshotItem, splitItem } from './snapshotItem.ts'

/** An element of the page, as the latest snapshot describes it. */
export interface SnapshotElement {
  readonly ref: string
  readonly role: string
  readonly name: string
  readonly text: string
  /** Where a link leads. */
  readonly url: string | null
  readonly flags: readonly string[]
}

/** "e12", or "f1e5" for an element in a frame. */
export const REF_PATTERN = '^(f[0-9]+)?e[0-9]+$'

/** Elements that do something when they are pressed. */
export const ACTION_ROLES: ReadonlySet<string> = new Set([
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

/** By element, the nearest one around it that does something when either is pressed. */
const pressedWith = new WeakMap<SnapshotElement, SnapshotElement>()

export function enclosingAction(element: SnapshotElement): SnapshotElement | undefined {
  return pressedWith.get(element)
}

/** By element, what does something when the middle of the element is clicked. */
const inMiddle = new WeakMap<SnapshotElement, Set<SnapshotElement>>()

export function actionsInMiddle(element: SnapshotElement): readonly SnapshotElement[] {
  return [...(inMiddle.get(element) ?? [])]
}

/** Stands around a part of a page that was never seen as a whole: what pressing it does is unknown. */
export const UNSEEN: SnapshotElement = { ref: '', role: '', name: '', text: '', url: null, flags: [] }

const REF = new RegExp(REF_PATTERN)
const MAX_TEXT = 500

interface Draft extends SnapshotElement {
  text: string
  url: string | null
  /** What stands directly in it; in a button or link without a name also what stands deeper. */
  readonly content: string[]
  readonly box: Box | null
}

interface Level {
  readonly indent: number
  readonly element: Draft | null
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
  outer?: SnapshotElement,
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
      addContent(levels, item.value ?? '', parent)
    } else {
      const element = item && parseElement(item, frame)
      if (element) {
        addContent(levels, element.name || element.text, null)
        notePresses(levels, element, outer)
        all.push(element)
        if (elements.has(element.ref)) twice.add(element.ref)
        elements.set(element.ref, element)
      }
      const isFrame = element?.role === 'iframe' && element.box
      levels.push({ indent: spaces.length, element, frame: isFrame || frame })
    }
  }
  for (const element of all) element.text ||= element.content.join(' ').slice(0, MAX_TEXT)
  // Those without a reference were needed only for what they enclose.
  for (const ref of [...twice, '']) elements.delete(ref)
  return elements
}

function notePresses(levels: readonly Level[], element: Draft, outer: SnapshotElement | undefined): void {
  const nearest = levels.findLastIndex(level => isAction(level.element))
  const around = levels[nearest]?.element
  const enclosing = around ?? outer
  if (enclosing) pressedWith.set(element, enclosing)
  const [pressed, containers] = isAction(element) ? [element, levels] : [around, levels.slice(0, nearest)]
  if (!pressed || !element.box) return
  for (const { element: container } of containers) {
    if (!container?.box || !isInMiddle(element.box, container.box)) continue
    inMiddle.set(container, (inMiddle.get(container) ?? new Set()).add(pressed))
  }
}

/** The server leaves out the name of a button or link whose content already shows it. */
function addContent(levels: readonly Level[], text: string, parent: Draft | null): void {
  if (!text) return
  for (const { element } of levels) {
    if (!element) continue
    if (element === parent || (isAction(element) && !element.name)) element.content.push(text)
  }
}

function isAction(element: Draft | null): boolean {
  return element !== null && ACTION_ROLES.has(element.role)
}

/** `button "Send" [disabled] [ref=e5]` */
function parseElement({ key, value }: SnapshotItem, frame: Level['frame']): Draft | null {
  const [, role = '', quoted, groups = ''] =
    /^([a-z][\w-]*)(?: ("(?:[^"\\]|\\.)*"))?((?: \[[^\]]*\])*)$/is.exec(key) ?? []
  const name = quoted === undefined ? '' : readJsonString(quoted)
  if (!role || name === null) return null
  const flags = [...groups.matchAll(/ \[([^\]]*)\]/g)].map(([, flag = '']) => flag)
  const isRef = (flag: string) => flag.startsWith('ref=') && REF.test(flag.slice(4))
  const ref = flags.find(isRef)?.slice(4) ?? ''
  return {
    ref,
    role,
    name,
    text: value ?? '',
    url: null,
    flags: flags.filter(flag => !isRef(flag)),
    content: [],
    box: readBox(flags, frame),
  }
}

function readJsonString(quoted: string): string | null {
  try {
    return String(JSON.parse(quoted))
  } catch {
    return null
  }
}
