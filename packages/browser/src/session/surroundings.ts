import { ACTION_ROLES, type SnapshotElement, UNSEEN } from './ariaSnapshot.ts'
import { isInMiddle } from './Box.ts'

/** The elements around one, from the nearest outward. */
export function* elementsAround({ parent }: SnapshotElement): Generator<SnapshotElement> {
  for (let each = parent; each; each = each.parent) yield each
}

/** Everything in an element, in reading order. */
export function* elementsIn({ content }: SnapshotElement): Generator<SnapshotElement> {
  for (const part of content) {
    if (typeof part === 'string') continue
    yield part
    yield* elementsIn(part)
  }
}

/** The nearest element around one that does something when either is pressed. */
export function enclosingAction(element: SnapshotElement): SnapshotElement | undefined {
  for (const each of elementsAround(element)) if (ACTION_ROLES.has(each.role) || each === UNSEEN) return each
  return undefined
}

/** What does something when the middle of an element is clicked. */
export function actionsInMiddle({ box, content }: SnapshotElement): readonly SnapshotElement[] {
  if (!box) return []
  const found = new Set<SnapshotElement>()
  const visit = (parts: SnapshotElement['content'], around?: SnapshotElement) => {
    for (const part of parts) {
      if (typeof part === 'string') continue
      const pressed = ACTION_ROLES.has(part.role) ? part : around
      if (pressed && part.box && isInMiddle(part.box, box)) found.add(pressed)
      visit(part.content, pressed)
    }
  }
  visit(content)
  return [...found]
}

/** A part of the page that says or asks something, or that holds a form, with the buttons that belong to it. */
export interface PagePart {
  readonly element: SnapshotElement
  /** What it says beside what its buttons, links and fields do. */
  readonly text: string
  readonly fields: readonly SnapshotElement[]
  readonly actions: readonly SnapshotElement[]
}

const FIELD_ROLES: ReadonlySet<string> = new Set([
  'textbox',
  'searchbox',
  'combobox',
  'spinbutton',
  'slider',
  'checkbox',
  'radio',
  'listbox',
])
const DIALOG_ROLES: ReadonlySet<string> = new Set(['dialog', 'alertdialog'])

/** With more buttons and links it is the page itself, unless it calls itself a dialog. */
const MAX_ACTIONS = 10

/**
 * The parts of the page that an element stands in, from the nearest outward: the row of a list, a dialog with its
 * question, a banner, a form.
 */
export function* partsAround(element: SnapshotElement): Generator<PagePart> {
  for (const each of elementsAround(element)) {
    const part = partOf(each)
    if (part.actions.length > MAX_ACTIONS && !isDialog(each)) return
    yield part
    if (isDialog(each)) return
  }
}

export function isDialog({ role }: SnapshotElement): boolean {
  return DIALOG_ROLES.has(role)
}

function partOf(element: SnapshotElement): PagePart {
  const texts: string[] = []
  const fields: SnapshotElement[] = []
  const actions: SnapshotElement[] = []
  const add = (text: string) => {
    if (text.trim() && !texts.at(-1)?.includes(text)) texts.push(text)
  }
  const visit = (each: SnapshotElement) => {
    if (ACTION_ROLES.has(each.role)) return void actions.push(each)
    if (FIELD_ROLES.has(each.role)) return void fields.push(each)
    add(each.name)
    for (const part of each.content) {
      if (typeof part === 'string') add(part)
      else visit(part)
    }
  }
  visit(element)
  return { element, text: texts.join(' '), fields, actions }
}
