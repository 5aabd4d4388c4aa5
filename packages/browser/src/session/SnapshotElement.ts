import type { Box } from './Box.ts'

/**
 * An element of the page as it was read. The rules, the question and the last look before a step all get it in this form,
 * and reach its row, its form and the rest of the page through `parent`.
 */
export interface SnapshotElement {
  readonly ref: string
  readonly role: string
  readonly name: string
  /**
   * In a field what it holds now, with its line breaks. Elsewhere what stands directly in it; in a button or link also
   * what stands deeper.
   */
  readonly text: string
  /** What an empty field shows. */
  readonly placeholder: string
  /** Where a link leads, as short as its page allows: "/cart", "?page=2". */
  readonly url: string | null
  /**
   * The outline's marks, such as "checked" and "cursor=pointer", those of `ElementFacts`, "acts", "posts" and "jumps" of links,
   * "pressed-alone" of cells, "looks-selected" of rows, "tab" of links, and "explains" of what `isHelp` knows. "rows-before" and
   * "rows-after" stand at the ends of what a list has drawn that draws only the rows in sight. Of boxes: "was-checked" where
   * they were ticked when the page first showed them, "preset" where they came so with the page, and "went-out" where their own
   * press was sent.
   */
  readonly flags: readonly string[]
  readonly box: Box | null
  /** Texts and further elements, in reading order. */
  readonly content: readonly (string | SnapshotElement)[]
  readonly parent: SnapshotElement | null
}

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

/** Whether one writes, chooses or ticks something in an element. */
export function isField({ role }: Pick<SnapshotElement, 'role'>): boolean {
  return FIELD_ROLES.has(role)
}

/** Rows and the like, which open when they are pressed. */
const ROW_ROLES: ReadonlySet<string> = new Set(['row', 'cell', 'gridcell', 'article', 'figure'])

/** Whether an element is there to be pressed. Many buttons tell it only by the mouse pointer. */
export function isAction({ role, flags, parent }: SnapshotElement): boolean {
  if (ACTION_ROLES.has(role)) return true
  if (!flags.includes('cursor=pointer') || FIELD_ROLES.has(role) || ROW_ROLES.has(role)) return false
  // All that a button holds shows the same pointer.
  for (let around = parent; around; around = around.parent) {
    if (isAction(around)) return false
  }
  return true
}

export function isTab({ role, flags }: SnapshotElement): boolean {
  return role === 'tab' || flags.includes('tab')
}

/** Whether an element is on or off. */
export function isOnOrOff({ role }: Pick<SnapshotElement, 'role'>): boolean {
  return role === 'checkbox' || role === 'radio' || role === 'switch'
}

/** Whether a box was ticked, or its tick taken away, since the page first showed it. Of radio buttons, the chosen one tells. */
export function isChanged(box: SnapshotElement): boolean {
  const wasOn = box.flags.includes('was-checked')
  return isOn(box) ? !wasOn : wasOn && box.role !== 'radio'
}

export function isOn({ flags }: SnapshotElement): boolean {
  return flags.includes('checked')
}

/** Under another name, as a hint gives it, an element has another reference. */
export function isAtPlaceOf(one: SnapshotElement, other: SnapshotElement): boolean {
  // What is remembered of one may be a copy.
  const placeOf = (each: SnapshotElement) =>
    each.parent?.content.findIndex(
      part => part === each || (typeof part !== 'string' && part.ref !== '' && part.ref === each.ref),
    )
  return one.role === other.role && one.parent?.ref === other.parent?.ref && placeOf(one) === placeOf(other)
}

/** With its name, the reference of a button changes, too. */
export function thereNow(
  pressed: SnapshotElement,
  { elements }: { readonly elements: ReadonlyMap<string, SnapshotElement> },
): SnapshotElement | undefined {
  return elements.get(pressed.ref) ?? [...elements.values()].find(each => isAtPlaceOf(each, pressed))
}

/** Whether a picture, or the link around it, only leads to an explanation of the text before it: "Collation Documentation". */
export function isHelp({ flags }: SnapshotElement): boolean {
  return flags.includes('explains')
}

export function isControl(element: SnapshotElement): boolean {
  return isField(element) || isAction(element)
}

/** More of a text isn't read. */
export const MAX_TEXT = 500

/** What an element shows, in reading order. What the name of something in it says already isn't repeated. */
export function shownText(
  element: SnapshotElement,
  max = MAX_TEXT,
  isOut: (part: SnapshotElement) => boolean = () => false,
): string {
  const shown: string[] = []
  let length = 0
  const add = (given: string, said: string) => {
    const text = withoutIcons(given)
    if (!text || said.includes(text)) return
    shown.push(text)
    length += text.length + 1
  }
  const visit = ({ content }: SnapshotElement, said: string) => {
    const texts = content.filter(part => typeof part === 'string').map(withoutIcons)
    for (const part of content) {
      if (length > max) return
      if (typeof part === 'string') add(part, said)
      else if (!isOut(part) && !isHelp(part) && (part.role !== 'img' || !texts.includes(part.name))) {
        add(part.name, said)
        visit(part, part.name || said)
      }
    }
  }
  visit(element, '')
  return shown.join(' ').slice(0, max)
}

/** Texts for those who can't see the page have no room on it. */
export function isUnseen({ box, content }: SnapshotElement): boolean {
  return (
    box !== null && Math.min(box.width, box.height) <= 1 && content.every(part => typeof part === 'string')
  )
}

/** What a neighbour explains while the mouse rests on it, which many a page shows beside it. A question may look the same. */
export function isHintShown({ role, content }: SnapshotElement): boolean {
  const isText = (part: string | SnapshotElement): boolean =>
    typeof part === 'string' || (!isControl(part) && part.content.every(isText))
  return role === 'tooltip' && content.every(isText)
}

/** Some fonts draw icons in place of characters that mean nothing by themselves. */
export function withoutIcons(label: string): string {
  return label.replace(/\p{Co}+/gu, '').trim()
}

/** The form that an element sends, or is sent with. They are counted anew in each frame. */
export function formOf({ flags, ref }: SnapshotElement): string | undefined {
  const form = flags.find(flag => flag.startsWith('form='))
  return form && `${/^f\d+/.exec(ref)?.[0]} ${form}`
}
