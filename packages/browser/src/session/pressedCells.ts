import type { PageDocument, PageElement } from './inPage.ts'
import { WHOLES } from './textButtons.ts'

export interface CellSearch {
  readonly cells: string
  /** Whatever is pressed as a whole. */
  readonly wholes: string
  /** What has a reference of its own. */
  readonly controls: string
}

export const CELL_SEARCH: CellSearch = {
  cells: 'td, [role=cell], [role=gridcell], div:not([role]), span:not([role])',
  wholes: WHOLES,
  controls: `${WHOLES}, a, input, textarea, [tabindex]`,
}

declare const document: PageDocument
declare const getComputedStyle: (element: PageElement) => { readonly cursor: string }

/**
 * Tables that a page draws itself have cells to press that look like mere text, and outlines take them for it. Frameworks
 * keep with an element what a click on it does. Runs in the page, calls such cells cells there, and tells whether there were
 * new ones.
 */
export function markPressedCells({ cells, wholes, controls }: CellSearch): boolean {
  const doesSomething = (kept: unknown) =>
    typeof kept === 'object' && kept !== null && 'onClick' in kept && typeof kept.onClick === 'function'
  const isPressed = (element: PageElement) =>
    Reflect.ownKeys(element).some(key => doesSomething(Reflect.get(element, key)))
  const hasHand = (element: PageElement | null) =>
    element !== null && getComputedStyle(element).cursor === 'pointer'
  // The outline has a reference for those with a hand or a hint.
  const isShown = (element: PageElement) =>
    (hasHand(element) && !hasHand(element.parentElement)) || element.parentElement?.matches('[title]')
  const isCell = (element: PageElement) =>
    /\S/.test(element.textContent) &&
    isPressed(element) &&
    !element.closest(wholes) &&
    !element.querySelector(controls) &&
    !isShown(element)
  const pressed = [...document.querySelectorAll(cells)].filter(isCell)
  const around = new Set<PageElement>()
  for (const { parentElement } of pressed) {
    for (let each = parentElement; each && !around.has(each); each = each.parentElement) around.add(each)
  }
  // A cell has others above it or below it.
  const columns = new Map<string, PageElement[]>()
  for (const cell of pressed) {
    const { x, width, height } = cell.getBoundingClientRect()
    if (around.has(cell) || width === 0 || height === 0) continue
    const column = [x, width].map(Math.round).join()
    columns.set(column, [...(columns.get(column) ?? []), cell])
  }
  const found = [...columns.values()].filter(({ length }) => length > 1).flat()
  const marked = found.filter(cell => cell.getAttribute('data-pressed') === null)
  for (const cell of marked) {
    cell.setAttribute('data-pressed', '')
    if (!cell.matches('td, [role]')) cell.setAttribute('role', 'gridcell')
  }
  return marked.length > 0
}
