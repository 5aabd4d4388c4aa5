import { describe, expect, it } from 'vitest'
import { parseAriaSnapshot } from '../session/ariaSnapshot.ts'
import type { PageState } from '../session/BrowserSession.ts'
import { classifyActivation } from './classifyActivation.ts'
import { classifyChoice, fieldVerdict, typingVerdict } from './classifyEntry.ts'
import { classifyKey } from './classifyKey.ts'

const PAGE = pageAt('https://shop.example/')

function pageAt(url: string, title = ''): PageState {
  return { kind: 'page', url, title, httpStatus: null }
}

/** The element e1 of an outline. */
function element(outline: string) {
  return parseAriaSnapshot(outline).get('e1')
}

function field(role: string, name: string) {
  return element(`- ${role} "${name}" [ref=e1]`)
}

function link(name: string, url: string) {
  return element(`- link "${name}" [ref=e1]:\n  - /url: "${url}"`)
}

describe('pressing', () => {
  it.each([
    ['Buy now', 'purchase'],
    ['Αγορά', 'purchase'],
    ['ΤΑΜΕΊΟ', 'purchase'],
    ['Cancel order', 'purchase'],
    ['Cancel booking', 'delete'],
    ['Move to trash', 'delete'],
    ['Ακύρωση κράτησης', 'delete'],
    ['Sign-up', 'communicate'],
    ['Transfer ownership', 'security'],
    ['Share this', 'publish'],
    ['Sign in', 'input'],
    ['Bookings', 'input'],
    ['Continue', 'input'],
  ])('the button "%s" is %s', (name, cls) => {
    expect(classifyActivation(field('button', name), PAGE).cls).toBe(cls)
  })

  it.each([
    ['How to delete your account', '/help/accounts', 'input'],
    ['Delete account', '/account', 'delete'],
    ['\uf2ed Delete', '/account', 'delete'],
    ['× Remove', '/cart', 'delete'],
    ['My account', '/account/delete', 'delete'],
    ['Details', '/orders/7/cancel?confirm=1', 'delete'],
    ['Share this', '/share', 'input'],
    ['', '/constructor', 'input'],
    ['Share this', '#', 'publish'],
    ['Share this', '', 'publish'],
    ['Share this', ' JavaScript:go()', 'publish'],
  ])('the link "%s" to %s is %s', (name, url, cls) => {
    expect(classifyActivation(link(name, url), PAGE).cls).toBe(cls)
  })

  it('goes on with a checkout only on the pages of one', () => {
    const go = field('button', 'Continue')
    const expected = { cls: 'purchase', reason: 'continues a checkout or payment' }
    expect(classifyActivation(go, pageAt('https://shop.example/checkout/2'))).toEqual(expected)
    expect(classifyActivation(go, pageAt('https://shop.example/', 'Καλάθι'))).toEqual(expected)
    expect(classifyActivation(go, { kind: 'blank' }).cls).toBe('input')
    expect(classifyActivation(field('paragraph', 'Continue'), pageAt('https://x.example/cart')).cls).toBe(
      'input',
    )
  })

  it('what stands in a button or link does what that does', () => {
    const inside = (outer: string, inner = 'img "Red shoes"') => element(`${outer}\n    - ${inner} [ref=e1]`)
    const verdict = (outer: string, inner?: string) => classifyActivation(inside(outer, inner), PAGE).cls
    expect(verdict('- link [ref=e2]:\n    - /url: /cart/remove/3')).toBe('delete')
    // It has no box of its own, and so no reference.
    expect(verdict('- link:\n    - /url: /cart/remove/3')).toBe('delete')
    expect(verdict('- button "Place order" [ref=e2]:\n  - generic:')).toBe('purchase')
    expect(verdict('- button "Next" [ref=e2]:')).toBe('input')
    expect(verdict('- treeitem "Delete" [ref=e2]:', 'button "Open"')).toBe('input')
  })

  it('what is clicked in its middle is judged by the button there', () => {
    const verdict = (text: string, button: string, place: string, outer = 'box=0,0,400,100') =>
      classifyActivation(
        element(
          `- generic [ref=e1] [${outer}]:${text}\n  - iframe [box=50,0,300,100]:\n    - button "${button}" [${place}]`,
        ),
        PAGE,
      ).cls
    expect(verdict('\n  - text: Blue shoes', 'Buy now', 'box=100,30,100,40')).toBe('purchase')
    expect(verdict('\n  - text: Blue shoes', 'Buy now', 'box=200,30,100,40')).toBe('input')
    // Nobody knows what the rest of it does.
    expect(verdict('', 'Next', 'box=100,30,100,40')).toBe('communicate')
    // Nobody knows which part of it shows.
    expect(verdict('\n  - text: Shoes', 'Buy now', 'box=100,900,100,40', 'box=0,0,400,2000')).toBe('purchase')
  })

  it('asks when nobody can tell what it does', () => {
    expect(classifyActivation(undefined, PAGE)).toEqual({
      cls: 'communicate',
      reason: 'the element is not in the latest page snapshot',
    })
    expect(classifyActivation(element('- button [ref=e1]'), PAGE)).toEqual({
      cls: 'communicate',
      reason: 'the element has no label, so its effect is unknown',
    })
    // A font's picture of a bin, say.
    expect(classifyActivation(field('button', '\uf2ed'), PAGE).cls).toBe('communicate')
    expect(classifyActivation(field('textbox', 'Delete'), PAGE).cls).toBe('input')
  })
})

describe('entering', () => {
  const plain = { text: 'a', submit: false, slowly: false }
  const submit = { ...plain, submit: true }
  const lines = { ...plain, text: 'a\nb' }
  it.each([
    ['textbox', 'Password', plain, 'credential'],
    ['searchbox', 'One-time code', plain, 'credential'],
    ['textbox', 'ΚΩΔΙΚΟΣ', plain, 'credential'],
    ['textbox', 'Verification code', plain, 'credential'],
    ['textbox', 'Passwords', plain, 'input'],
    ['textbox', 'Shipping', plain, 'input'],
    ['textbox', 'Αναζήτηση', submit, 'input'],
    ['searchbox', 'Shoes', submit, 'input'],
    ['textbox', 'Message', submit, 'communicate'],
    ['textbox', 'Message', lines, 'input'],
    ['textbox', 'Message', { ...lines, slowly: true }, 'communicate'],
    ['button', 'Delete', plain, 'delete'],
    ['generic', 'Editor', submit, 'communicate'],
  ])('into the %s "%s" %o is %s', (role, name, input, cls) => {
    expect(typingVerdict(field(role, name), PAGE, input).cls).toBe(cls)
  })

  it('takes no field for a search because of what was typed into it', () => {
    const draft = element('- textbox [ref=e1]: Please find my report attached')
    expect(typingVerdict(draft, PAGE, submit).cls).toBe('communicate')
  })

  it('judges a field by its kind, and a choice by what is chosen', () => {
    const verdict = (type: string, name: string, value: string) =>
      fieldVerdict(field(type, name), PAGE, { ref: 'e1', type, value }).cls
    expect(verdict('checkbox', 'Subscribe to the newsletter', 'false')).toBe('communicate')
    expect(verdict('combobox', 'Delete', 'Delete everything')).toBe('delete')
    expect(verdict('textbox', 'CVC', '123')).toBe('credential')
    expect(classifyChoice(field('combobox', 'Delete'), ['Send', 'Publish', 'Next']).cls).toBe('publish')
  })
})

it.each([
  ['communicate', ['Enter', 'Control+Enter', ' ', 'Control+Shift+a', 'Alt+a', 'a', 'F5', '+', 'Control++']],
  ['delete', ['Delete', 'Shift+Delete']],
  ['input', ['Tab', 'Shift+Tab', 'Control+Home', 'Shift', 'Control+a', 'Meta+V', 'ControlOrMeta+z']],
])('pressing a key is %s: %j', (cls, keys) => {
  expect(keys.map(key => classifyKey(key).cls)).toEqual(keys.map(() => cls))
})
