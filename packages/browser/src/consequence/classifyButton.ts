import { urlWords } from '../session/addresses.ts'
import type { SnapshotElement } from '../session/ariaSnapshot.ts'
import type { PageState } from '../session/BrowserSession.ts'
import { elementsAround, elementsIn, isDialog, partsAround, questionAround } from '../session/surroundings.ts'
import { consentBannerAround, isPrivateChoice } from './consentBanner.ts'
import { isInContentList } from './contentList.ts'
import { isSearchField, labelOf } from './fields.ts'
import { isHarmlessName } from './isHarmlessName.ts'
import { normalizeLabel, stemsOf, withoutSigns } from './phrases.ts'
import { type ConsequenceVerdict, firstIn, HARMLESS, mostSevere, UNSURE } from './verdict.ts'
import { APPLY, BUTTON_VOCABULARY, CHECKOUT, GOES_ON, NEXT, REPLY, VIEW } from './words/index.ts'

const TRACKS: ConsequenceVerdict = {
  cls: 'communicate',
  reason: 'it may let the site track you',
}

/** What pressing a button is likely to cause, by its name and by the text that it shows. */
export function classifyButton(
  element: SnapshotElement,
  labels: readonly string[],
  page: PageState,
): ConsequenceVerdict {
  const names = labels.map(label => withoutSigns(normalizeLabel(label)))
  const announcedBy = (texts: readonly string[]) => texts.flatMap(text => firstIn(BUTTON_VOCABULARY, text))
  const banner = consentBannerAround(element)
  if (banner) {
    if (banner.hasChoice && labels.every(label => isPrivateChoice(label, banner))) return HARMLESS
    return mostSevere([TRACKS, ...announcedBy(names)])
  }

  const question = normalizeLabel(questionAround(element))
  // A mail in a list may ask something, too.
  const isAsked = question !== '' && [...elementsAround(element)].some(isDialog)
  const isHarmless = labels.every(isHarmlessName)
  const isPurchase = inPurchaseFlow(page)
  // "Next" leads to another page, but also answers "Delete 3 files?".
  const goesOn = (isPurchase || isAsked) && names.some(name => NEXT(name) || (GOES_ON(name) && !isHarmless))
  if (!goesOn) {
    if (isHarmless && !names.some(name => isAskedBy(question, name))) return HARMLESS
    if (names.every(REPLY) && !isWrittenOn(element)) return HARMLESS
    if (!isAsked && isInContentList(element)) return HARMLESS
  }
  const announced = announcedBy([...names, question])
  if (announced.length > 0) return mostSevere(announced)
  if (isPurchase && goesOn) return { cls: 'purchase', reason: 'continues a checkout or payment' }
  return element.flags.includes('opens') || changesView(element, names) ? HARMLESS : UNSURE
}

/** "Cancel" is no way out of "Cancel this order?". */
function isAskedBy(question: string, name: string): boolean {
  return question !== '' && stemsOf(name).some(stem => ` ${question}`.includes(stem))
}

/** Whether a button only searches, or applies filters. */
function changesView(element: SnapshotElement, names: readonly string[]): boolean {
  const form = [...partsAround(element)].find(({ fields }) => fields.length > 0)
  if (!form) return false
  const { fields, actions, text } = form
  const isInSearch = [...elementsAround(element)].some(({ role }) => role === 'search')
  if (fields.every(isSearchField) && (isInSearch || actions.length === 1)) return true
  return names.every(APPLY) && VIEW(normalizeLabel([text, ...fields.map(labelOf)].join(' ')))
}

/** Whether there is anything yet that a reply could send. */
function isWrittenOn(element: SnapshotElement): boolean {
  const whole = [...elementsAround(element)].at(-1)
  const isFilled = (each: SnapshotElement) =>
    each.role === 'textbox' && /\p{L}/u.test(each.text) && !isSearchField(each)
  return whole !== undefined && [...elementsIn(whole)].some(isFilled)
}

function inPurchaseFlow(page: PageState): boolean {
  if (page.kind !== 'page') return false
  return CHECKOUT(urlWords(page.url).join(' ')) || CHECKOUT(normalizeLabel(page.title ?? ''))
}
