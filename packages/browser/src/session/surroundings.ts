import { oncePerElement } from './oncePerElement.ts'
import { isAction, type SnapshotElement } from './SnapshotElement.ts'

/** The elements around one, from the nearest outward. */
export function elementsAround({ parent }: SnapshotElement): readonly SnapshotElement[] {
  const found: SnapshotElement[] = []
  for (let each = parent; each; each = each.parent) found.push(each)
  return found
}

/** The whole page that an element stands in. */
export function pageAround(element: SnapshotElement): SnapshotElement {
  return element.parent ? pageAround(element.parent) : element
}

/** The elements right in one, without its own texts. */
export function partsIn(
  element: Pick<SnapshotElement, 'content'> | null | undefined,
): readonly SnapshotElement[] {
  return (element?.content ?? []).filter(part => typeof part !== 'string')
}

/** Everything in an element, in reading order. */
export const elementsIn = oncePerElement((element): readonly SnapshotElement[] =>
  partsIn(element).flatMap(part => [part, ...elementsIn(part)]),
)

/** The nearest element around one that does something when either is pressed. */
export function enclosingAction(element: SnapshotElement): SnapshotElement | undefined {
  return elementsAround(element).find(isAction)
}

/** Whether a heading is a button that opens one of several parts, and another element stands in none or another of them. */
export function isFoldBeside(heading: SnapshotElement, element: SnapshotElement): boolean {
  const part = enclosingAction(heading)?.parent
  return part ? !elementsAround(element).includes(part) : false
}

const DIALOG_ROLES: ReadonlySet<string> = new Set(['dialog', 'alertdialog'])

export function isDialog({ role }: SnapshotElement): boolean {
  return DIALOG_ROLES.has(role)
}

export function hasDialog({ root }: { readonly root: SnapshotElement }): boolean {
  return elementsIn(root).some(isDialog)
}

/** How deep a heading stands among others. */
export function levelOf(heading: SnapshotElement | undefined): number {
  if (!heading) return Number.POSITIVE_INFINITY
  return Number(heading.flags.find(flag => flag.startsWith('level='))?.slice(6) ?? 2)
}

const MENUS: ReadonlySet<string> = new Set(['menu', 'listbox', 'tooltip'])

/** Whether an element stands in what lies over the page. Many a page hides all that is below from readers. */
export function isInMenu(element: SnapshotElement): boolean {
  return elementsAround(element).some(each => MENUS.has(each.role) || isDialog(each))
}
