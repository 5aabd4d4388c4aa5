// What runs in the page, as text: the browser has nothing of ours but that.

const FIELD_ROLES = 'textbox|searchbox|combobox|spinbutton|slider|iframe'
/** Whatever may turn out to take a text, to be the label of a box, or to open something. */
const OTHER_ROLES =
  'generic|document|paragraph|group|region|article|heading|main|listitem|cell|button|menuitem|img|link'
const EDITABLE = '[contenteditable]:not([contenteditable=false i])'
const FORMATTED = `${EDITABLE}:not([role=textbox], ${EDITABLE} *)`

/** They open a menu, a part of the page, or a window to choose files in. */
const OPENING = '[aria-haspopup]:not([aria-haspopup=false i]), [aria-expanded], summary, input[type=file]'
/** Their values are no text that anybody entered. */
const PRESSED =
  '[type=checkbox], [type=radio], [type=button], [type=submit], [type=reset], [type=image], [type=file]'

/** The three dots of a menu, as icons are called. */
const DOTS = ['ellipsis', 'kebab', 'more-vert', 'more-horiz', 'more_vert', 'more_horiz']
  .flatMap(name => [
    `[class*="${name}"]`,
    `[shape*="${name}"]`,
    `[data-icon*="${name}"]`,
    `[href*="${name}"]`,
  ])
  .join(', ')

/** Where an element stands, as the outline tells it. */
const PLACE = `element => {
  const { x, y, width, height } = element.getBoundingClientRect()
  return [x, y, width, height].map(Math.round).join()
}`

/** Where each line is a paragraph, the browser gives several breaks between two. */
const TEXT = String.raw`text => {
  const lines = text.innerText.replace(/[\u200b\ufeff]/g, '').replace(/\u00a0/g, ' ')
  const isParted = text.querySelector('p') !== null
  return (isParted ? lines.replace(/\n{2,}/g, breaks => '\n'.repeat((breaks.length + 1) / 3)) : lines).trimEnd()
}`

/** Gives the `ElementFacts` of an element, if it has any. A page can give its forms other members than they have. */
const READ = `element => {
  const is = selector => Element.prototype.matches.call(element, selector)
  const text = ${TEXT}
  if (is('label')) {
    const box = element.control
    if (box?.type !== 'checkbox' && box?.type !== 'radio') return false
    const { width, height } = box.getBoundingClientRect()
    const isDrawn = width === 0 || height === 0 || getComputedStyle(box).pointerEvents === 'none'
    return isDrawn && { marks: [box.type, ...(box.checked ? ['checked'] : [])], value: null }
  }
  if (is('iframe')) {
    const { body, designMode } = element.contentDocument ?? {}
    const isText = body?.isContentEditable || designMode === 'on'
    return isText && { marks: ['editable', 'framed'], value: text(body) }
  }
  if (!is('input, textarea') || is('${PRESSED}')) {
    if (element.isContentEditable) return { marks: ['editable'], value: text(element) }
    const isMenu = is('button, [role=button]') && !element.innerText?.trim() && element.querySelector(${JSON.stringify(DOTS)})
    return (is(${JSON.stringify(OPENING)}) || isMenu) && { marks: ['opens'], value: null }
  }
  const uses = ['current-password', 'new-password', 'one-time-code', 'cc-number', 'cc-csc']
  const isSecret = is('[type=password]') || uses.some(use => is('[autocomplete~=' + use + ' i]'))
  const marks = isSecret ? ['secret'] : []
  if (is('[inputmode=numeric i], [type=number], [type=tel], [maxlength="1"]')) marks.push('digits')
  if (/^(date|time|datetime-local|month|week|color)$/.test(element.type)) marks.push(element.type)
  if (isSecret) return { marks, value: '•'.repeat(element.value.length) }
  const first = is('textarea') && element.value !== element.defaultValue ? element.defaultValue : ''
  return { marks, value: element.value, first: first.trim() && first }
}`

/** Adds the form that an element sends, by which its fields are found wherever they stand. */
const READ_WITH_FORM = `element => {
  const { marks = [], value = null, first } = (${READ})(element) || {}
  const form = [...document.forms].indexOf(element.form ?? element.closest('form'))
  return { marks: form < 0 ? marks : [...marks, 'form=' + form], value, first }
}`

const ROWS = 'li, tr, [role=row]'
const BUTTONS = 'button, [role=button], label'
/** They send something when they are pressed, or ask whether they should. */
const ACTING = `a[data-method]:not([data-method=get i]), a[data-turbo-method]:not([data-turbo-method=get i]),
  a[data-confirm], a[data-turbo-confirm], a[onclick*=confirm i]`
const TO_HERE = 'a[href^="#"]'

/**
 * Looks over all that may tell something beside the outline. What is selected is found by the names that pages give to
 * their looks; in menus, the same names mark the page that is open.
 */
const SURVEY = String.raw`elements => {
  const read = ${READ}
  const of = selector => elements.filter(element => element.matches(selector))
  const line = element => element.innerText.replace(/\s+/g, ' ').trim().slice(0, 200)
  const looks = (kind, names) => of(kind).filter(element =>
    names.test(element.className) && element.getClientRects().length > 0 &&
    !element.closest('nav, header, footer, [role=navigation], [role=toolbar]'))
  const rows = names => looks(${JSON.stringify(ROWS)}, names).filter(row => row.childElementCount !== 1)
  const selected = rows(/(^|[\s_-])(selected|marked|checked)($|[\s_-])/i)
  // Also buttons that show what was chosen in their menu: "Everyone ▾".
  const chosen = [
    ...looks(${JSON.stringify(BUTTONS)}, /(^|[\s_-])(selected|checked|chosen|active)(\s|$)/i),
    ...looks('[aria-haspopup]', /^/),
  ]
  const addresses = links => [...new Set(links.map(link => link.getAttribute('href')))]
  const here = of(${JSON.stringify(TO_HERE)})
  const isThere = link => {
    try {
      return document.getElementById(decodeURIComponent(link.hash.slice(1))) !== null
    } catch {
      return false
    }
  }
  const jumps = here.filter(link => !link.matches('[href="#"], [onclick], [role=button]') && isThere(link))
  const others = addresses(here.filter(link => !jumps.includes(link)))
  return {
    places: of(${JSON.stringify(`${FORMATTED}, ${BUTTONS}, ${OPENING}`)}).filter(read).map(${PLACE}),
    acting: addresses(of(${JSON.stringify(ACTING)})),
    jumping: addresses(jumps).filter(address => !others.includes(address)),
    selected: (selected.length > 0 ? selected : rows(/(^|[\s_-])(current|focused)($|[\s_-])/i)).map(line),
    chosen: chosen.map(line).filter(Boolean),
    files: of('input[type=file]').flatMap(input => [...input.files].map(file => file.name)),
  }
}`

/** What the pages of all frames say together. */
const LISTS = ['acting', 'jumping', 'selected', 'chosen', 'files']

/**
 * The script that looks up the `PageFacts` of an outline, in frames too, with the hints of those elements that a step
 * names. It fails with what it found: after a script that succeeds, the server waits for the page to settle.
 */
export function factsScript(outline: string, named: readonly string[]): string {
  const there = named.filter(ref => outline.includes(`[ref=${ref}]`))
  const all = [ROWS, BUTTONS, ACTING, TO_HERE, FORMATTED, OPENING].join(', ')
  return `async page => {
    const found = async looks => (await Promise.allSettled(looks)).flatMap(({ value }) => value ? [value] : [])
    const surveys = await found(page.frames().map(frame => frame.locator(${JSON.stringify(all)}).evaluateAll(${SURVEY})))
    const merged = name => surveys.flatMap(survey => survey[name])
    const places = merged('places')
    const wanted = [
      ...${refsOf(outline, FIELD_ROLES)},
      ...${JSON.stringify(there.map(ref => [ref]))},
      ...(places.length > 0 ? ${refsOf(outline, OTHER_ROLES)} : []).filter(([, place]) => places.includes(place)),
    ]
    const limit = { timeout: 1000 }
    const look = async ([ref]) => [ref, await page.getByRef(ref).evaluate(${READ_WITH_FORM}, undefined, limit)]
    const hint = async ref => [ref, await page.getByRef(ref).getAttribute('title', limit)]
    const [elements, hints] = await Promise.all([found(wanted.map(look)), found(${JSON.stringify(there)}.map(hint))])
    const facts = Object.fromEntries(${JSON.stringify(LISTS)}.map(name => [name, merged(name)]))
    const isChanging = elements.length < wanted.length
    const told = pairs => pairs.filter(([, value]) => value)
    throw new Error(JSON.stringify({ ...facts, isChanging, elements: told(elements), hints: told(hints) }))
  }`
}

/** The references and places of elements with these roles. */
function refsOf(outline: string, roles: string): string {
  const element = new RegExp(
    `^ *- '?(?:${roles})(?: "(?:[^"\\\\]|\\\\.)*")?(?: \\[(?!ref=)[^\\]]*\\])* \\[ref=(\\w+)\\](?:.*? \\[box=([-\\d,]+)\\])?`,
    'gm',
  )
  return JSON.stringify([...outline.matchAll(element)].map(([, ref, place]) => [ref, place]))
}
