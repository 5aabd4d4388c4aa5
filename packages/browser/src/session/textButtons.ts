import { SIZELESS_ENTRY } from './codeEditors.ts'
import type { PageDocument, PageElement } from './inPage.ts'

/** What may be a button without saying so. */
const TEXTS = ['a:not([href])', 'span', 'div', 'b', 'i', 'u', 'font']
  .map(text => `${text}:not([role])`)
  .join()

/** Whatever is pressed as a whole, or written in. */
export const WHOLES = `a[href], button, label, summary, select, [contenteditable], [role=button], [role=link], [role=option],
  [role=tab], [role=treeitem], [role=switch], [role=checkbox], [role=radio], [role=combobox], [role^=menuitem]`

/** What one writes in without its saying so. */
const EDITORS = '[contenteditable]:not([contenteditable=false i], [role], [contenteditable] *)'

/** Beside these, a text is more than a text. */
const PARTS = ':not(b, strong, i, em, u, font, small, img, svg, svg *, span)'

interface TextSearch {
  readonly texts: string
  readonly parts: string
  readonly wholes: string
  readonly tiny: string
  readonly editors: string
  /** Where an outline shows something to press. */
  readonly shown: readonly string[]
}

export function searchForTexts(outline: string): TextSearch {
  const pressed = outline.matchAll(/ \[cursor=pointer\].*? \[box=([-\d,]+)\]/g)
  return {
    texts: TEXTS,
    parts: PARTS,
    wholes: WHOLES,
    tiny: SIZELESS_ENTRY,
    editors: EDITORS,
    shown: [...pressed].map(([, place = '']) => place),
  }
}

declare const document: PageDocument
declare const CSS: { escape(name: string): string }
declare const getComputedStyle: (element: PageElement) => { readonly cursor: string }

/**
 * Many a button is a mere text under which the mouse pointer becomes a hand. Outlines often take it for a part of what
 * stands around it, so nobody could press it, and they leave out an editor in which nothing stands yet, or a single element.
 * They know no option by the elements in it either. Runs in the page, calls such texts buttons there, and such editors text boxes,
 * gives fields without a size one and options a name, and tells whether there were any.
 */
export function nameTextButtons({ texts, parts, wholes, tiny, editors, shown }: TextSearch): boolean {
  const hasHand = (element: PageElement | null) =>
    element !== null && getComputedStyle(element).cursor === 'pointer'
  const isMissing = (element: PageElement) => {
    const { x, y, width, height } = element.getBoundingClientRect()
    return width > 0 && height > 0 && !shown.includes([x, y, width, height].map(Math.round).join())
  }
  // A link without an address is there for the page's code, unless it only marks a place.
  const isPlace = (link: PageElement) =>
    link.getAttribute('name') !== null ||
    (link.id !== '' && document.querySelector(`a[href$="#${CSS.escape(link.id)}"]`) !== null)
  const isPressed = (text: PageElement) =>
    text.matches('a') ? !isPlace(text) : hasHand(text) && !hasHand(text.parentElement)
  const isButton = (text: PageElement) =>
    text.querySelector(parts) === null &&
    /\S/.test(text.textContent) &&
    // The day of a calendar is pressed with its cell.
    !(/^\s*\d+\s*$/.test(text.textContent) && text.closest('td')) &&
    isPressed(text) &&
    // Beside a box, it is what that is called.
    !text.parentElement?.querySelector('[type=checkbox], [type=radio]') &&
    !text.closest(wholes) &&
    isMissing(text)
  const found = [...document.querySelectorAll(texts)].filter(isButton)
  for (const text of found) text.setAttribute('role', 'button')
  const fields = [...document.querySelectorAll(tiny)].filter(({ style }) => !style.cssText.includes('min-'))
  for (const { style } of fields) style.cssText += '; min-width: 1px; min-height: 1px'
  const isEmpty = (editor: PageElement) => !/\S/.test(editor.textContent) && !editor.querySelector('img')
  const holdsOne = ({ children: [only, ...more], textContent }: PageElement) =>
    only !== undefined && more.length === 0 && only.textContent.trim() === textContent.trim()
  const isLeftOut = (editor: PageElement) =>
    (isEmpty(editor) || holdsOne(editor)) && editor.getClientRects().length > 0
  const unnamed = [...document.querySelectorAll(editors)].filter(isLeftOut)
  // Many a box to tick is an empty element that takes the focus. Smaller ones only keep it within a dialog.
  const isBox = (element: PageElement) => {
    const { width, height } = element.getBoundingClientRect()
    return Math.min(width, height) >= 8 && Math.max(width, height) <= 40
  }
  const boxes = [...document.querySelectorAll('div[tabindex="0"]:empty:not([role])')].filter(isBox)
  for (const box of boxes) box.setAttribute('role', 'button')
  const options = [...document.querySelectorAll('option:has(*):not([aria-label])')]
  for (const option of options) option.setAttribute('aria-label', option.textContent.trim())
  for (const editor of unnamed) editor.setAttribute('role', 'textbox')
  return found.length + fields.length + unnamed.length + boxes.length + options.length > 0
}
