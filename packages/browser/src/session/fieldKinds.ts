import { isHarmlessName } from '../consequence/isHarmlessName.ts'
import { splitItem } from './snapshotItem.ts'

// An outline tells only the name of a field, and "Karte" may mean a credit card; of a link it tells only the name and the
// address, and some links send a form, or go to a heading of the same page; and "Advanced" may only open a menu. What the
// page's code says of them is therefore looked up, and written into the outline beside its other marks.

const FIELD_KINDS = {
  secret: [
    'input[type=password]',
    '[autocomplete~=current-password i]',
    '[autocomplete~=new-password i]',
    '[autocomplete~=one-time-code i]',
    '[autocomplete~=cc-number i]',
    '[autocomplete~=cc-csc i]',
  ],
  digits: ['[inputmode=numeric i]', 'input[type=number]', 'input[type=tel]', '[maxlength="1"]'],
}

const TEXT_FIELD =
  /^ *- '?(?:textbox|combobox|spinbutton)(?: "(?:[^"\\]|\\.)*")?(?: \[(?!ref=)[^\]]*\])* \[ref=(\w+)\]/gm

const BUTTON =
  /^ *- '?(button|menuitem|generic|heading|img|link)\b(?: "((?:[^"\\]|\\.)*)")?.* \[ref=(\w+)\](.*)$/

const BUTTON_KINDS = {
  /** They open a menu or a part of the page. */
  opens: ['[aria-haspopup]:not([aria-haspopup=false i])', '[aria-expanded]', 'summary'],
}

/** Each takes a moment to look up. */
const MAX_BUTTONS = 100

const LINK = /^( *- '?link\b.*? \[ref=\w+\])(.*\n *- (\/url: .*))$/gm

const LINK_KINDS = {
  /** They send something when they are pressed, or ask whether they should. */
  acts: `a[data-method]:not([data-method=get i]), a[data-turbo-method]:not([data-turbo-method=get i]),
    a[data-confirm], a[data-turbo-confirm], a[onclick*=confirm i]`,
  /** Those whose target is there. */
  jumps: 'a[href^="#"]:not([href="#"], [onclick], [role=button])',
}

/**
 * The script that looks up the kinds of an outline's fields, buttons and links, in frames too. It fails with what it found:
 * after a script that succeeds, the server waits for the page to settle.
 */
export function fieldKindsScript(outline: string): string | undefined {
  const fields = [...outline.matchAll(TEXT_FIELD)].map(([, ref]) => ref)
  const buttons = unknownButtons(outline).slice(0, MAX_BUTTONS)
  if (fields.length === 0 && buttons.length === 0 && outline.search(LINK) < 0) return undefined
  return `async page => {
    const lookUp = (refs, kinds) => refs.flatMap(ref =>
      Object.entries(kinds).map(async ([kind, selectors]) => {
        const isKind = await page.getByRef(ref).and(page.locator(selectors.join(', '))).count()
        return isKind ? ref + '=' + kind : ''
      }))
    const fields = lookUp(${JSON.stringify(fields)}, ${JSON.stringify(FIELD_KINDS)})
    const buttons = lookUp(${JSON.stringify(buttons)}, ${JSON.stringify(BUTTON_KINDS)})
    const links = page.frames().flatMap(frame =>
      Object.entries(${JSON.stringify(LINK_KINDS)}).map(async ([kind, selector]) => {
        const addresses = await frame.locator(selector).evaluateAll((links, kind) => links
          .filter(link => kind !== 'jumps' || document.getElementById(decodeURIComponent(link.hash.slice(1))))
          .map(link => link.getAttribute('href')), kind)
        return [...new Set(addresses)].map(address => kind + '=' + encodeURIComponent(address)).join(' ')
      }))
    const found = await Promise.allSettled([...fields, ...buttons, ...links])
    throw new Error(found.map(({ value }) => value).join(' '))
  }`
}

/** Those that ask unless they only open something. What else a button shows can be a consequence, too. */
function unknownButtons(outline: string): readonly string[] {
  const lines = outline.split('\n')
  return lines.flatMap((line, index) => {
    const [, role = '', name = '', ref = '', rest = ''] = BUTTON.exec(line) ?? []
    const isButton = role === 'button' || role === 'menuitem' || rest.includes('[cursor=pointer]')
    const leadsAway = role === 'link' && !/\/url: "?#/.test(lines[index + 1] ?? '')
    const isKnown = isHarmlessName(name) && !rest.endsWith(':')
    return ref && isButton && !leadsAway && !isKnown ? [ref] : []
  })
}

/** The outline with what the script's answer says. */
export function withFieldKinds(outline: string, answer: string): string {
  const marks = new Map<string, string>()
  for (const [, ref = '', kind] of answer.matchAll(/\b(\w+)=(secret|digits|opens)\b/g)) {
    marks.set(ref, `${marks.get(ref) ?? ''} [${kind}]`)
  }
  const links = new Map<string, string>()
  for (const [, kind = '', address = ''] of answer.matchAll(/\b(acts|jumps)=(\S+)/g)) links.set(address, kind)
  return outline
    .replace(/ \[ref=(\w+)\]/g, (mark, ref) => mark + (marks.get(ref) ?? ''))
    .replace(LINK, (link, start, rest, address) => {
      const kind = links.get(encodeURIComponent(splitItem(address)?.value ?? ''))
      return kind ? `${start} [${kind}]${rest}` : link
    })
}
