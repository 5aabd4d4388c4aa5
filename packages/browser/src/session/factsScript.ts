import { askedByItself } from './askedByItself.ts'
import { CODE_EDITOR, CODE_LINE } from './codeEditors.ts'
import { DRAWN_BOX, TICKED_DRAWN_BOX } from './drawnBoxes.ts'
import { findDrawnDialogs } from './drawnDialogs.ts'
import { findDrawnRows } from './drawnRows.ts'
import { iconsIn } from './iconsIn.ts'
import type { InPage, PageDocument, PageElement, ServerPage } from './inPage.ts'
import { findJoined } from './joinedTexts.ts'
import { nameByLostLabels } from './lostLabels.ts'
import { givePatientTitles } from './patientTitles.ts'
import { CELL_SEARCH, type CellSearch, markPressedCells } from './pressedCells.ts'
import { noteStrips, putStripsBack } from './scrolledAside.ts'
import { nameTextButtons, searchForTexts } from './textButtons.ts'
import { findSources, keptAmong, piecesOf, textsShown } from './textSources.ts'

const FIELD_ROLES = 'textbox|searchbox|combobox|spinbutton|slider|iframe'
/** Only the ticked ones go with their form. */
const BOX_ROLES = 'checkbox|radio|switch'
/** Whatever may turn out to take a text, to be the label of a box, or to open something. */
const OTHER_ROLES =
  'generic|document|paragraph|group|region|article|heading|main|listitem|cell|button|menuitem|img|link|checkbox|radio|switch'
/** What the outline may have no name for, though it shows one beside a picture. */
const PRESSED_ROLES = 'button|link|menuitem|menuitemcheckbox|menuitemradio|option|tab|switch|treeitem'
const EDITABLE = '[contenteditable]:not([contenteditable=false i])'

/** A common library has its buttons say so what they open. Those that only have a hint may do anything. */
const TOGGLES = ['dropdown', 'collapse', 'modal', 'offcanvas', 'tab', 'pill']
  .map(part => `[data-toggle=${part}], [data-bs-toggle=${part}]`)
  .join(', ')

/** By what elements are found that may tell something beside the outline. */
const SELECTORS = {
  formatted: `${EDITABLE}:not([role=textbox], ${EDITABLE} *)`,
  /** They open a menu, a part of the page, or a window to choose files in. */
  opening: `[aria-haspopup]:not([aria-haspopup=false i]), [aria-expanded], summary, input[type=file], [popovertarget],
    ${TOGGLES}`,
  /** Their values are no text that anybody entered. */
  pressed:
    '[type=checkbox], [type=radio], [type=button], [type=submit], [type=reset], [type=image], [type=file]',
  drawnBoxes: DRAWN_BOX,
  ticked: TICKED_DRAWN_BOX,
  preset: '[type=checkbox][checked]',
  rows: 'li, tr, [role=row]',
  marked: 'div[class*=selected i], div[class*=marked i], div[class*=checked i]',
  tabs: 'li > a[href="#"], li > a:not([href])',
  knownTabs: ['tab', 'pill'].map(kind => `a[data-toggle=${kind}], a[data-bs-toggle=${kind}]`).join(),
  texts: 'textarea, input:not([type=hidden], [type=password])',
  buttons: 'button, [role=button], label',
  named: `a, ${PRESSED_ROLES.split('|')
    .map(role => `[role=${role}]`)
    .join()}`,
  /** They send something when they are pressed, or ask whether they should. */
  acting: `a[data-method]:not([data-method=get i]), a[data-turbo-method]:not([data-turbo-method=get i]),
    a[data-post], a[data-confirm], a[data-turbo-confirm], a[onclick*=confirm i]`,
  /** They send it as a form would. */
  posting: `a[data-method]:not([data-method=get i]), a[data-turbo-method]:not([data-turbo-method=get i]), a[data-post]`,
  toHere: 'a[href^="#"]',
  cells: 'td, [role=gridcell]',
  code: CODE_EDITOR,
}

type Selectors = typeof SELECTORS

/** An element of an outline with its place, where that tells it from others. */
type Place = readonly [ref: string, place?: string]

interface Search {
  /** Finds all that the page is looked over for. */
  readonly all: string
  readonly selectors: Selectors
  /** Looked up in any case. */
  readonly wanted: readonly Place[]
  /** Looked up when something was found at their place. */
  readonly others: readonly Place[]
  readonly cells: readonly Place[]
  /** Where something is to be pressed that the outline has no name for. */
  readonly nameless: readonly string[]
  /** Those that a step names. */
  readonly named: readonly string[]
  readonly texts: ReturnType<typeof searchForTexts>
  readonly drawnCells: CellSearch
}

type SurveySearch = Pick<Search, 'selectors' | 'nameless'>

/**
 * The script that looks up the `PageFacts` of an outline, in frames too, with the hints of those elements that a step
 * names, and keeps those from moving. It fails with what it found: after a script that succeeds, the server waits for the
 * page to settle.
 */
export function factsScript(outline: string, named: readonly string[]): string {
  const there = named.filter(ref => outline.includes(`[ref=${ref}]`))
  const search: Search = {
    all: Object.values(SELECTORS).join(', '),
    selectors: SELECTORS,
    wanted: [
      ...placesIn(outline, FIELD_ROLES),
      ...placesIn(outline, BOX_ROLES, TICKED),
      ...there.map(ref => [ref] as const),
    ],
    others: placesIn(outline, OTHER_ROLES),
    cells: placesIn(outline, 'cell|gridcell'),
    nameless: placesIn(outline, PRESSED_ROLES, '').map(([, place = '']) => place),
    named: there,
    texts: searchForTexts(outline),
    drawnCells: CELL_SEARCH,
  }
  const readInForm = `(element, selectors) => (${readWithForm})(element, selectors, ${read}, ${JSON.stringify(CODE_LINE)})`
  const surveyPage = `(elements, search) => (${survey})(elements, search, ${read})`
  const findKept = `texts => (${keptAmong})(texts, ${piecesOf})`
  const findOrigins = `page => (${findSources})(page, ${JSON.stringify(textsShown(outline))}, ${piecesOf}, ${findKept})`
  return `page => {
    (${givePatientTitles})(page)
    return (${lookUp})(page, ${JSON.stringify(search)}, ${readInForm}, ${surveyPage},
      ${nameTextButtons}, ${nameByLostLabels}, ${markPressedCells}, ${findDrawnDialogs}, ${keepStill}, ${iconsIn}, ${askedByItself}, ${findOrigins}, ${findJoined}, ${findDrawnRows}, ${noteStrips}, ${putStripsBack})
  }`
}

const ANY_NAME = '(?: "(?:[^"\\\\]|\\\\.)*")?'

const TICKED = `${ANY_NAME} \\[checked\\]`

/** The references and places of elements with these roles. */
function placesIn(outline: string, roles: string, name = ANY_NAME): readonly Place[] {
  const element = new RegExp(
    `^ *- '?(?:${roles})${name}(?: \\[(?!ref=)[^\\]]*\\])* \\[ref=(\\w+)\\](?:.*? \\[box=([-\\d,]+)\\])?`,
    'gm',
  )
  return [...outline.matchAll(element)].map(([, ref = '', place = '']) => [ref, place])
}

async function lookUp(
  page: ServerPage,
  { all, selectors, wanted, others, cells, nameless, named, texts, drawnCells }: Search,
  readInForm: InPage<PageElement, Selectors, ReturnType<typeof readWithForm>>,
  surveyPage: InPage<readonly PageElement[], SurveySearch, ReturnType<typeof survey>>,
  nameButtons: typeof nameTextButtons,
  nameFields: typeof nameByLostLabels,
  markCells: typeof markPressedCells,
  findDialogs: typeof findDrawnDialogs,
  stop: InPage<PageElement, undefined, void>,
  findIcons: typeof iconsIn,
  findAsked: typeof askedByItself,
  findOrigins: (page: ServerPage) => ReturnType<typeof findSources>,
  findJoinedTexts: typeof findJoined,
  findRows: typeof findDrawnRows,
  noteScrolled: typeof noteStrips,
  putBack: typeof putStripsBack,
): Promise<never> {
  const found = async <Result>(looks: readonly Promise<Result>[]): Promise<readonly Result[]> => {
    const all = await Promise.allSettled(looks)
    return all.flatMap(look => (look.status === 'fulfilled' ? [look.value] : []))
  }
  const frames = page.frames()
  const [
    place,
    surveys,
    haveNewNames,
    haveNewCells,
    haveMoved,
    dialogs,
    databases,
    files,
    asked,
    sources,
    joined,
    drawnRows,
  ] = await Promise.all([
    found(
      frames.slice(0, 1).map(frame =>
        frame.evaluate(() => {
          const sizeOf = (element: PageElement) => {
            const { width, height } = element.getBoundingClientRect()
            return width * height
          }
          // A page that is nothing but frames, such as a menu beside the rest, is what the largest shows.
          const isEmpty = document.body.innerText.trim() === ''
          const [largest] = isEmpty
            ? [...document.querySelectorAll('frame, iframe')].sort(
                (one, other) => sizeOf(other) - sizeOf(one),
              )
            : []
          const shown = largest?.contentDocument ?? document
          const [address = '', place = ''] = shown.URL.split(/#(?!!|\/)(.*)/s)
          // Where nothing there is called so, the page's code shows another part of its site for it.
          const isThere = !place || shown.getElementById(place) || shown.querySelector(':target')
          return {
            document: String(shown.defaultView.performance.timeOrigin),
            title: shown.title || document.title,
            isAnswer: shown.defaultView.performance.getEntriesByType('navigation')[0]?.redirectCount === 0,
            address: isThere ? address : shown.URL,
          }
        }),
      ),
    ),
    found(frames.map(frame => frame.locator(all).evaluateAll(surveyPage, { selectors, nameless }))),
    found(frames.flatMap(frame => [frame.evaluate(nameButtons, texts), frame.evaluate(nameFields)])),
    found(frames.map(frame => frame.evaluate(markCells, drawnCells))),
    found(frames.map(frame => frame.evaluate(putBack))),
    found(frames.map(frame => frame.evaluate(findDialogs))),
    found(frames.map(frame => frame.evaluate(() => indexedDB.databases()))),
    found(
      frames.map(frame =>
        frame.evaluate(async () => {
          const names: string[] = []
          for await (const name of (await navigator.storage.getDirectory()).keys()) names.push(name)
          return names
        }),
      ),
    ),
    found(frames.map(frame => frame.evaluate(findAsked))),
    found([findOrigins(page)]),
    found(frames.map(frame => frame.evaluate(findJoinedTexts))),
    found(frames.map(frame => frame.evaluate(findRows, selectors.code))),
  ])
  const keepers = frames.map(frame => page.keepers?.get(frame))
  const places = surveys.flatMap(each => each.places)
  const pressed = new Set(surveys.flatMap(each => each.cells))
  const looked = [...wanted, ...others.filter(([, place = '']) => places.includes(place))]
  const limit = { timeout: 1000 }
  const [elements, told] = await Promise.all([
    found(
      looked.map(
        async ([ref]) => [ref, await page.getByRef(ref).evaluate(readInForm, selectors, limit)] as const,
      ),
    ),
    found(
      named.map(async ref => {
        const element = page.getByRef(ref)
        await element.evaluate(stop, undefined, limit)
        await element.evaluate(noteScrolled, undefined, limit)
        const icons = await element.evaluate(findIcons, undefined, limit)
        return { ref, hint: await element.getAttribute('title', limit), icons }
      }),
    ),
  ])
  const facts = {
    ...place[0],
    ...sources[0],
    acting: surveys.flatMap(each => each.acting),
    posting: surveys.flatMap(each => each.posting),
    jumping: surveys.flatMap(each => each.jumping),
    selected: surveys.flatMap(each => each.selected),
    addressed: surveys.flatMap(each => each.addressed),
    tabs: surveys.flatMap(each => each.tabs),
    dialogs: dialogs.flat(),
    preset: surveys.flatMap(each => each.preset),
    boxes: surveys.flatMap(each => each.boxes),
    hidden: surveys.flatMap(each => each.hidden),
    shown: surveys.flatMap(each => each.shown),
    chosen: surveys.flatMap(each => each.chosen),
    files: surveys.flatMap(each => each.files),
    asksItself: surveys.some(each => each.asksItself),
    databases: [...databases.flat().map(({ name }) => name), ...files.flat()],
    // Where a page has only opened it, nobody knows what it does there next.
    keeper:
      (['page', 'worker', 'opener'] as const).find(each => keepers.includes(each)) ??
      (page.keepers ? 'nobody' : 'page'),
    asked: asked.flat(),
    joined: joined.flat(),
    drawnRows: drawnRows.flat(),
    cells: cells.filter(([, place = '']) => pressed.has(place)).map(([ref]) => ref),
    isChanging:
      elements.length < looked.length || [...haveNewNames, ...haveNewCells, ...haveMoved].includes(true),
    elements,
    hints: told.flatMap(({ ref, hint }) => (hint ? [[ref, hint]] : [])),
    icons: told.flatMap(({ ref, icons }) => (icons ? [[ref, icons]] : [])),
  }
  throw new Error(JSON.stringify(facts))
}

declare const document: PageDocument
declare const indexedDB: { databases(): Promise<readonly { readonly name: string }[]> }
declare const navigator: {
  readonly storage: { getDirectory(): Promise<{ keys(): AsyncIterable<string> }> }
}
declare const getComputedStyle: (
  element: PageElement,
  part?: '::before' | '::after',
) => Readonly<Record<'pointerEvents' | 'borderTopWidth' | 'backgroundImage' | 'content', string>>
declare const Element: { readonly prototype: PageElement }

/** The browser waits with a click until nothing moves, and many a button pulses for ever. */
function keepStill(element: PageElement): void {
  for (const animation of document.getAnimations()) {
    const { effect } = animation
    if (effect?.target?.contains(element) && effect.getComputedTiming().endTime === Infinity)
      animation.pause()
  }
}

/** Gives the `ElementFacts` of an element, if it has any. */
function read(element: PageElement, { pressed, opening, drawnBoxes, ticked }: Selectors) {
  // A page can give its forms other members than they have.
  const is = (selector: string) => Element.prototype.matches.call(element, selector)
  // Where each line is a paragraph, the browser gives several breaks between two.
  const textOf = (text: PageElement) => {
    const lines = text.innerText.replace(/[\u200b\ufeff]/g, '').replace(/\u00a0/g, ' ')
    const isParted = text.querySelector('p') !== null
    return (
      isParted ? lines.replace(/\n{2,}/g, breaks => '\n'.repeat((breaks.length + 1) / 3)) : lines
    ).trimEnd()
  }
  if (is('label')) {
    const box = element.control
    // It opens the window to choose files in.
    if (box?.type === 'file') return { marks: ['opens'], value: null }
    if (!box || (box.type !== 'checkbox' && box.type !== 'radio')) return undefined
    const { width, height } = box.getBoundingClientRect()
    const isDrawn = width === 0 || height === 0 || getComputedStyle(box).pointerEvents === 'none'
    return isDrawn ? { marks: [box.type, ...(box.checked ? ['checked'] : [])], value: null } : undefined
  }
  if (is('iframe')) {
    const inside = element.contentDocument
    const isText = inside?.body?.isContentEditable || inside?.designMode === 'on'
    return inside && isText ? { marks: ['editable', 'framed'], value: textOf(inside.body) } : undefined
  }
  if (!is('input, textarea') || is(pressed)) {
    if (is(drawnBoxes)) return is(ticked) ? { marks: ['checked'], value: null } : undefined
    if (element.isContentEditable) return { marks: ['editable'], value: textOf(element) }
    // Many a list to choose from shows so what was chosen.
    if (is('[role=textbox]')) return { marks: [], value: textOf(element) }
    return is(opening) ? { marks: ['opens'], value: null } : undefined
  }
  const { type = '', value = '', defaultValue = '' } = element
  // Many a form says so of a name to keep the browser from filling it in. What it is called tells which it is.
  const isCalled = type === 'text' && ((element.labels?.length ?? 0) > 0 || is('[aria-label]'))
  const uses = [
    ...(isCalled ? [] : ['new-password']),
    'current-password',
    'one-time-code',
    'cc-number',
    'cc-csc',
  ]
  // Many a page that makes up a password shows it once more, in a field without a name.
  const repeatsSecret = () =>
    type === 'text' &&
    !isCalled &&
    value !== '' &&
    [...document.querySelectorAll('[type=password]')].some(secret => secret.value === value)
  const isSecret =
    is('[type=password]') || uses.some(use => is(`[autocomplete~=${use} i]`)) || repeatsSecret()
  const marks = isSecret ? ['secret'] : []
  if (is('[inputmode=numeric i], [type=number], [type=tel], [maxlength="1"]')) marks.push('digits')
  if (/^(date|time|datetime-local|month|week|color|number)$/.test(type)) marks.push(type)
  if (isSecret) return { marks, value: '•'.repeat(value.length) }
  const first = is('textarea') && value !== defaultValue ? defaultValue : ''
  return { marks, value, first: first.trim() && first }
}

/**
 * Adds the form that an element sends, by which its fields are found wherever they stand. The field of an editor of code is
 * told with the lines that show there.
 */
function readWithForm(element: PageElement, selectors: Selectors, readOne: typeof read, codeLine: string) {
  const facts = readOne(element, selectors) ?? { marks: [], value: null }
  const editor = element.closest(selectors.code)
  const lines = [...(editor?.querySelectorAll(codeLine) ?? [])]
    .map(line => ({ top: line.getBoundingClientRect().y, text: line.textContent.replace(/\u200b/g, '') }))
    .toSorted((one, other) => one.top - other.top)
    .map(({ text }) => text)
  const value = facts.value !== null && lines.length > 0 ? lines.join('\n').trimEnd() : facts.value
  const own = element.form ?? element.closest('form')
  const form = own ? [...document.forms].indexOf(own) : -1
  const button = own?.querySelector('[type=submit], [type=image], button:not([type])')
  const marks = form < 0 ? [] : [`form=${form}`, ...(button ? ['submitted'] : [])]
  const code = editor ? ['code'] : []
  return { ...facts, value, marks: [...facts.marks, ...code, ...marks] }
}

/**
 * Looks over all that may tell something beside the outline. What is selected is found by the names that pages give to
 * their looks; in menus, the same names mark the page that is open.
 */
function survey(
  elements: readonly PageElement[],
  { selectors, nameless }: SurveySearch,
  readOne: typeof read,
) {
  const of = (selector: string) => elements.filter(element => element.matches(selector))
  // A command of a bar that looks active can be pressed.
  const notChosen = 'nav, header, footer, [role=navigation], [role=toolbar], [role=menuitem]'
  const line = (element: PageElement) => element.innerText.replace(/\s+/g, ' ').trim().slice(0, 200)
  const looks = (kind: string, names: RegExp) =>
    of(kind).filter(
      element =>
        names.test(element.className) && element.getClientRects().length > 0 && !element.closest(notChosen),
    )
  const rows = (names: RegExp) => looks(selectors.rows, names).filter(row => row.childElementCount !== 1)
  const isSelected = /(^|[\s_-])(selected|marked|checked)($|[\s_-])|[a-z](Selected|Marked|Checked)($|[\s_-])/
  // Many a list is made of plain boxes, each with several things side by side, or with a table of a single row.
  const contentOf = (box: PageElement): PageElement => {
    const [only, ...more] = box.children
    return only && more.length === 0 ? contentOf(only) : box
  }
  const boxes = looks(selectors.marked, isSelected)
    .filter(box => {
      const count = contentOf(box).childElementCount
      const beside = [box.previousElementSibling, box.nextElementSibling]
      // One that was changed may show a mark for that, too.
      const isAlike = (other: PageElement) => [count, count - 1].includes(contentOf(other).childElementCount)
      return count > 2 && beside.some(other => other && isAlike(other))
    })
    .map(box => (contentOf(box).matches('tr') ? contentOf(box) : box))
  const selected = [...rows(isSelected), ...boxes]
  // Of links side by side, one looks open. Others like them may stand in a row of their own.
  const links = of(selectors.tabs)
  const besideOpen = links.filter(link => {
    const items = [...(link.parentElement?.parentElement?.children ?? [])]
    return (
      items.filter(item => /(^|[\s_-])(active|current|selected)($|[\s_-])/i.test(item.className)).length === 1
    )
  })
  const kinds = besideOpen.map(({ className }) => className).filter(Boolean)
  const tabs = links.filter(link => besideOpen.includes(link) || kinds.includes(link.className))
  // Of several alike side by side, the page's code may give the chosen one another ground.
  const isColoured = (button: PageElement) => {
    if (!button.style.backgroundColor) return false
    const beside = [...(button.parentElement?.children ?? [])]
    const isAlike = (other: PageElement) => other !== button && other.className === button.className
    return beside.some(isAlike) && !beside.some(other => other.style.backgroundColor && isAlike(other))
  }
  // Also buttons that show what was chosen in their menu: "Everyone ▾". One that sends its form has at most a hint.
  const chosen = [
    ...looks(selectors.buttons, /(^|[\s_-])(selected|checked|chosen|active)(\s|$)/i),
    ...looks('[aria-haspopup]:not([type="submit"])', /^/),
    ...of(selectors.buttons).filter(isColoured),
  ]
  const addresses = (links: readonly PageElement[]) => [
    ...new Set(links.map(link => link.getAttribute('href') ?? '')),
  ]
  const here = of(selectors.toHere)
  const isThere = ({ hash = '' }: PageElement) => {
    try {
      return document.getElementById(decodeURIComponent(hash.slice(1))) !== null
    } catch {
      return false
    }
  }
  const jumps = here.filter(link => !link.matches('[href="#"], [onclick], [role=button]') && isThere(link))
  const others = addresses(here.filter(link => !jumps.includes(link)))
  // As the outline tells it.
  const placeOf = (element: PageElement) => {
    const { x, y, width, height } = element.getBoundingClientRect()
    return [x, y, width, height].map(Math.round).join()
  }
  // Looks may turn it into capital letters.
  const shownBy = (element: PageElement) => {
    const [shown, written] = [line(element), element.textContent.replace(/\s+/g, ' ').trim()]
    return shown.toLowerCase() === written.toLowerCase() ? written : shown
  }
  const isNameless = new Set(nameless)
  // Whatever removes its row shows at least a sign.
  const isEmptyBox = (element: PageElement) => {
    const { width, height } = element.getBoundingClientRect()
    const { borderTopWidth, backgroundImage } = getComputedStyle(element)
    const signs = (['::before', '::after'] as const).map(part => getComputedStyle(element, part).content)
    return (
      Math.abs(width - height) < 2 &&
      width < 30 &&
      Number.parseFloat(borderTopWidth) > 0 &&
      element.childElementCount === 0 &&
      [backgroundImage, ...signs].every(sign => /^(?:none|normal|)$/.test(sign))
    )
  }
  // Scripts know by these which cell was pressed. Others only sort a table, or fit it to small screens.
  const isPressed = (name: string) =>
    /^(onclick$|tabindex$|data-(?!label|title|th$|head|col|sort|order|search|value|type))/.test(name)
  return {
    cells: of(selectors.cells)
      .filter(cell => cell.getAttributeNames().some(isPressed))
      .map(placeOf),
    places: of(`${selectors.formatted}, ${selectors.opening}, ${selectors.drawnBoxes}, ${selectors.buttons}`)
      .filter(element => readOne(element, selectors))
      .map(placeOf),
    acting: of(selectors.acting).map(placeOf),
    posting: of(selectors.posting).map(placeOf),
    jumping: addresses(jumps).filter(address => !others.includes(address)),
    selected: (selected.length > 0 ? selected : rows(/(^|[\s_-])(current|focused)($|[\s_-])/i)).map(placeOf),
    addressed: of('a[role=button][href]')
      .filter(link => !readOne(link, selectors))
      .map(link => [placeOf(link), link.getAttribute('href') ?? ''] as const)
      .filter(([, address]) => !/^\s*(?:$|#|javascript:)/i.test(address)),
    tabs: [...new Set([...tabs, ...of(selectors.knownTabs)])].map(placeOf),
    preset: of(selectors.preset).map(placeOf),
    hidden: of(selectors.texts)
      .filter(field => field.getClientRects().length === 0 && !field.matches(selectors.pressed))
      .flatMap(({ value }) => value || []),
    shown: of(`${selectors.buttons}, ${selectors.named}`)
      .map(element => [placeOf(element), element] as const)
      .filter(([place]) => isNameless.has(place))
      .map(([place, element]) => [place, shownBy(element)] as const)
      .filter(([, text]) => text),
    boxes: of(selectors.buttons)
      .filter(element => isNameless.has(placeOf(element)) && !/\S/.test(element.textContent))
      .filter(isEmptyBox)
      .map(placeOf),
    chosen: chosen.map(line).filter(Boolean),
    asksItself: [...document.forms].some(
      form =>
        /^post$/i.test(form.getAttribute('method') ?? '') &&
        [null, '', '.', document.URL].includes(form.getAttribute('action')) &&
        !form.querySelector('input:not([type=hidden], [type=submit], [type=button]), select, textarea'),
    ),
    // One that stands in no part of the page only opened the window to choose in, and holds what was chosen there for good.
    files: of('input[type=file]')
      .filter(input => !input.parentElement?.matches('body'))
      .flatMap(input => [...(input.files ?? [])].map(file => file.name)),
  }
}
