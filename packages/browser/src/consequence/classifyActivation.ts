import { urlWords } from '../session/addresses.ts'
import { ACTION_ROLES, type SnapshotElement } from '../session/ariaSnapshot.ts'
import type { PageState } from '../session/BrowserSession.ts'
import { actionsInMiddle, enclosingAction } from '../session/surroundings.ts'
import { type Matcher, normalizeLabel } from './phrases.ts'
import {
  type ConsequenceClass,
  type ConsequenceVerdict,
  HARMLESS,
  mostSevere,
  REASONS,
  UNKNOWN,
  verdictOf,
} from './verdict.ts'
import { LINK_ACTIONS, PROCEED, PURCHASE_FLOW, URL_ACTIONS, VOCABULARY } from './vocabulary.ts'

const EDITABLE_ROLES: ReadonlySet<string> = new Set([
  'textbox',
  'searchbox',
  'combobox',
  'spinbutton',
  'slider',
])

/** What clicking an element, or pressing it in another way, is likely to cause. */
export function classifyActivation(
  element: SnapshotElement | undefined,
  page: PageState,
): ConsequenceVerdict {
  if (!element) return UNKNOWN
  if (isEditable(element)) return HARMLESS
  // Whoever presses the picture in a button presses the button.
  const around = ACTION_ROLES.has(element.role) ? undefined : enclosingAction(element)
  const pressed = [element, ...(around ? [around] : []), ...actionsInMiddle(element)]
  return mostSevere(pressed.map(each => classifyPressed(each, page)))
}

export function isEditable({ role }: SnapshotElement): boolean {
  return EDITABLE_ROLES.has(role)
}

export function labelOf({ name, text }: SnapshotElement): string {
  return withoutIcons(name) || withoutIcons(text)
}

/** Some fonts draw icons in place of characters that mean nothing by themselves. */
function withoutIcons(label: string): string {
  return label.replace(/\p{Co}+/gu, '').trim()
}

/** What the words of a label announce, if anything. */
export function consequenceOfLabel(label: string): readonly ConsequenceVerdict[] {
  return firstIn(VOCABULARY, normalizeLabel(label))
}

function classifyPressed(element: SnapshotElement, page: PageState): ConsequenceVerdict {
  const label = normalizeLabel(labelOf(element))
  if (isRealLink(element)) {
    return mostSevere([...consequenceOfUrl(element.url ?? ''), ...consequenceOfLinkText(label)])
  }
  if (!label) return { cls: 'communicate', reason: REASONS.unlabelled }
  const [announced] = firstIn(VOCABULARY, label)
  if (announced) return announced
  if (ACTION_ROLES.has(element.role) && PROCEED(label) && inPurchaseFlow(page)) {
    return { cls: 'purchase', reason: 'continues a checkout or payment' }
  }
  return HARMLESS
}

/** One that only leads somewhere; others are buttons in disguise. */
function isRealLink({ role, url }: SnapshotElement): boolean {
  return role === 'link' && url !== null && !/^\s*(?:$|#|javascript:)/i.test(url)
}

function consequenceOfUrl(url: string): readonly ConsequenceVerdict[] {
  return urlWords(url).flatMap(word => {
    const cls = URL_ACTIONS.get(word)
    return cls ? [verdictOf(cls)] : []
  })
}

function consequenceOfLinkText(label: string): readonly ConsequenceVerdict[] {
  return firstIn(LINK_ACTIONS, label)
}

function firstIn(
  table: readonly (readonly [ConsequenceClass, Matcher])[],
  label: string,
): readonly ConsequenceVerdict[] {
  const found = table.find(([, matches]) => matches(label))
  return found ? [verdictOf(found[0])] : []
}

function inPurchaseFlow(page: PageState): boolean {
  if (page.kind !== 'page') return false
  return PURCHASE_FLOW(urlWords(page.url).join(' ')) || PURCHASE_FLOW(normalizeLabel(page.title ?? ''))
}
