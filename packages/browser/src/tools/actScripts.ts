import type { Limit, PageDocument, PageElement, ServerPage } from '../session/inPage.ts'

// What steps do to a page, as scripts for the automation server. None waits for the page that it may lead to: during a
// trial, that is kept back.

export interface Click {
  readonly target: string
  readonly isDouble: boolean
  /** It goes to the text of the element, and to no button there. */
  readonly isAtText: boolean
  readonly wish: object
}

export const NO_TEXT = 'No text of it can be clicked'

export function clickScript(click: Click): string {
  return `page => (${clickOn})(page, ...${JSON.stringify([click, NO_TEXT])}, ${placeOfText})`
}

declare const document: PageDocument

/** Where in an element a text shows that is no part of a button. */
function placeOfText(element: PageElement): { readonly x: number; readonly y: number } | undefined {
  const controls = 'a, button, input, select, textarea, [role=button], [role=link], [role=checkbox]'
  const outer = element.getBoundingClientRect()
  const texts = document.createTreeWalker(element, 4)
  for (let text = texts.nextNode(); text; text = texts.nextNode()) {
    const control = text.parentElement.closest(controls)
    if (!/[\p{L}\p{N}]/u.test(text.data) || (control && control !== element && element.contains(control)))
      continue
    const range = document.createRange()
    range.setStart(text, 0)
    range.setEnd(text, text.data.length)
    const { x, y, width, height } = range.getBoundingClientRect()
    // Where there is little room, only its first letter may show.
    for (const from of [width / 2, 4, width - 4]) {
      const place = { x: x + from, y: y + height / 2 }
      const hit = document.elementFromPoint(place.x, place.y)
      if (hit?.contains(text.parentElement) && element.contains(hit))
        return { x: place.x - outer.x, y: place.y - outer.y }
    }
  }
  return undefined
}

async function clickOn(
  page: ServerPage,
  { target, isDouble, isAtText, wish }: Click,
  noText: string,
  placeOfText: (element: PageElement) => object | undefined,
): Promise<void> {
  const limit = { timeout: 1000 }
  const isBeside = (element: PageElement) => {
    const { x, width } = element.getBoundingClientRect()
    return x + width < 0
  }
  const takesFiles = (element: PageElement) => element.matches('input[type=file]')
  // Many a row keeps its buttons beside the window until the mouse is on it.
  if (await page.locator(target).evaluate(isBeside, undefined, limit)) {
    const row = 'xpath=ancestor::*[self::tr or self::li or @role="row" or @role="listitem"][1]'
    await page
      .locator(`${target} >> ${row}`)
      .hover(limit)
      .catch(() => {})
  }
  if (isAtText) await page.locator(target).scrollIntoViewIfNeeded(limit)
  const position = isAtText ? await page.locator(target).evaluate(placeOfText, undefined, limit) : undefined
  if (isAtText && !position) throw new Error(noText)
  const place = position && { position }
  // Where one can also drop files, that part of the page may lie over the button to choose them, and opens the same window.
  const force = await page.locator(target).evaluate(takesFiles, undefined, limit)
  await page.locator(target)[isDouble ? 'dblclick' : 'click']({ ...wish, ...place, force, noWaitAfter: true })
}

interface Hover extends Limit {
  readonly target: string
  /** It goes to the text of the element: many a row shows a button only while the mouse is on its name. */
  readonly isAtText: boolean
  /** Where the element is scrolled to then, so that a list draws what comes behind or before it. */
  readonly moved: 'start' | 'end' | null
}

export function hoverScript(hover: Hover): string {
  return `page => (${hoverOver})(page, ${JSON.stringify(hover)}, ${placeOfText})`
}

async function hoverOver(
  page: ServerPage,
  { target, timeout, isAtText, moved }: Hover,
  placeOfText: (element: PageElement) => object | undefined,
): Promise<void> {
  const element = page.locator(target)
  const limit = { timeout: 1000 }
  if (!moved) {
    if (isAtText) await element.scrollIntoViewIfNeeded(limit).catch(() => {})
    const position = isAtText ? await element.evaluate(placeOfText, undefined, limit) : undefined
    return element.hover({ timeout, ...(position && { position }) })
  }
  const scroll = (row: PageElement, block: 'start' | 'end') =>
    row.scrollIntoView({ block, behavior: 'instant' })
  // Once others have come, it may be gone, or lie below the head of its table.
  await element
    .evaluate(scroll, moved, limit)
    .then(() => element.hover({ ...limit, force: true }))
    .catch(() => {})
}

export function keyScript(key: string): string {
  return `page => page.keyboard.press(${JSON.stringify(key)})`
}

interface Typing extends Limit {
  readonly target: string
  readonly text: string
  readonly submit: boolean
}

/** Types a text key by key, behind what is there. */
export function typingScript(typing: Typing): string {
  return `page => (${typeInto})(page, ${JSON.stringify(typing)})`
}

async function typeInto(page: ServerPage, { target, text, submit, timeout }: Typing): Promise<void> {
  const field = page.locator(target)
  if (text) await field.pressSequentially(text, { timeout })
  if (submit) await field.press('Enter', { timeout, noWaitAfter: true })
}

interface Choice extends Limit {
  readonly target: string
  readonly values: readonly string[]
}

export const NO_OPTION = 'The list has no such option'

export function choiceScript(choice: Choice): string {
  return `page => (${choose})(page, ...${JSON.stringify([choice, NO_OPTION])})`
}

async function choose(
  page: ServerPage,
  { target, values, timeout }: Choice,
  noOption: string,
): Promise<void> {
  const list = page.locator(target)
  const chosenIn = ({ selectedOptions = [] }: PageElement) =>
    [...selectedOptions].map(({ value, textContent }) => [value, textContent.trim()])
  const chosen = await list.evaluate(chosenIn, undefined, { timeout })
  const isChosen = (value: string) => chosen.some(names => names.includes(value))
  // Whoever chooses by hand what is chosen changes nothing.
  if (chosen.length === values.length && values.every(isChosen)) return
  const lacksAny = ({ options }: PageElement, wanted: readonly string[]) => {
    const plain = (text: string) => text.replace(/\s+/g, ' ').trim()
    const names = options && [...options].flatMap(({ value, label = '' }) => [value, plain(label)])
    return names !== undefined && wanted.some(name => !names.includes(name) && !names.includes(plain(name)))
  }
  // Some lists get their options only when they are used.
  for (let look = 0; await list.evaluate(lacksAny, values, { timeout }); look++) {
    if (look === 3) throw new Error(noOption)
    await page.waitForTimeout(250)
  }
  await list.selectOption(values, { timeout })
}

/** Many pages take a press for a drag only once the pointer has moved a few times. */
const STEPS = 20

interface Ends {
  readonly startTarget: string
  readonly endTarget: string
}

/** Drags one element onto another as a hand does. */
export function dragScript(ends: Ends): string {
  return `page => (${drag})(page, ...${JSON.stringify([ends, STEPS])})`
}

function drag(page: ServerPage, { startTarget, endTarget }: Ends, steps: number): Promise<void> {
  return page.locator(startTarget).dragTo(page.locator(endTarget), { steps })
}
