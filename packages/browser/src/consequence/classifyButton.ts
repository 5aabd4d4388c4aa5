import { urlWords } from '../session/addresses.ts'
import type { PageState } from '../session/BrowserSession.ts'
import { type PagePart, partsAround, questionAround, speakingPart } from '../session/partsAround.ts'
import { rowAround } from '../session/rows.ts'
import { isAction, type SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, isDialog } from '../session/surroundings.ts'
import { deedsOf } from './commands.ts'
import { consentBannerAround, isPrivateChoice } from './consentBanner.ts'
import { opensContent } from './contentList.ts'
import { isCredentialField, isEditable, isSearchField, isTicked, labelOf } from './fields.ts'
import { isInFolderList } from './folderList.ts'
import { isHarmlessName, mayMake, opensForm } from './isHarmlessName.ts'
import { isSaving } from './isSaving.ts'
import { isOnSite } from './keptHere.ts'
import { addressOf, isRoute, wordsOf } from './linkAddress.ts'
import { needsValue } from './needsValue.ts'
import { normalizeLabel, stemsOf, withoutSigns } from './phrases.ts'
import { deletes } from './queries.ts'
import { routeIn } from './toldCommands.ts'
import {
  type ConsequenceVerdict,
  firstIn,
  HARMLESS,
  mostSevere,
  OPEN,
  REASONS,
  verdictOf,
} from './verdict.ts'
import { withoutThings } from './withoutThings.ts'
import {
  APPLY,
  ASSURES,
  BUTTON_VOCABULARY,
  CALLS_OFF,
  CHECKOUT,
  CONTENT_VOCABULARY,
  DECLINES,
  GOES_ON,
  GRAVE,
  LEAVES,
  NEXT,
  VIEW,
} from './words/index.ts'

const TRACKS: ConsequenceVerdict = {
  cls: 'communicate',
  reason: 'it may let the site track you',
}

const CALLS_OFF_OR_LEAVES: ConsequenceVerdict = { ...verdictOf('delete'), isOpen: true }
const LEAVES_FORM: ConsequenceVerdict = { ...CALLS_OFF_OR_LEAVES, mayStay: true }

const MAX_WORDS_OF_COMMAND = 3

/** What pressing a button is likely to cause, by its name and by the text that it shows. */
export function classifyButton(
  element: SnapshotElement,
  labels: readonly string[],
  page: PageState,
): ConsequenceVerdict {
  const names = labels.map(label => withoutSigns(normalizeLabel(label)))
  const announcedBy = (texts: readonly string[]) => texts.flatMap(announcedIn)
  const banner = consentBannerAround(element)
  if (banner) {
    if (banner.hasChoice && labels.every(label => isPrivateChoice(label, banner))) return HARMLESS
    return mostSevere([TRACKS, ...announcedBy(names)])
  }

  const question = normalizeLabel(questionAround(element))
  // "No" leaves "Delete Mia Wolf?", and cancels what "Keep your order?" asks about. To "Allow reports?", it is only an answer.
  if (names.every(DECLINES)) return announcedIn(question).length > 0 ? CALLS_OFF_OR_LEAVES : OPEN

  const dialog = elementsAround(element).find(isDialog)
  const beside = dialog ? elementsIn(dialog).filter(isAction).map(labelOf).map(normalizeLabel) : []
  // Beside "Close account", "Close" only closes the dialog.
  const isAskedFor = (name: string) =>
    isAskedBy(question, name) && !beside.some(other => other.startsWith(`${name} `))

  // A mail in a list may ask something, too.
  const isAsked = question !== '' && dialog !== undefined
  // "Discard", where "Close" asked about that, loses no more than "Cancel" does.
  const isDeletion = ({ cls }: ConsequenceVerdict) => cls === 'delete'
  const last = page.kind === 'page' ? page.last : undefined
  const isLeaving = isAsked && last?.leaves === true
  if (isLeaving && names.every(name => announcedIn(name).some(isDeletion))) return CALLS_OFF_OR_LEAVES
  const isHarmless = labels.every(isHarmlessName)
  const isPurchase = inPurchaseFlow(page)
  // "Next" leads to another page, but also answers "Delete 3 files?".
  const goesOn = (isPurchase || isAsked) && names.some(name => NEXT(name) || (GOES_ON(name) && !isHarmless))
  if (!goesOn) {
    if (isHarmless && !names.some(isAskedFor)) {
      // "Cancel" leaves a form, or calls off the booking that it stands beside.
      if (!names.some(LEAVES)) return labels.some(mayMake) ? OPEN : HARMLESS
      const isLeft = isAsked ? announcedIn(question).length > 0 : isBesideForm(element)
      return isLeft ? LEAVES_FORM : CALLS_OFF_OR_LEAVES
    }
    if (!isAsked && (opensContent(element, page) || isInFolderList(element))) return HARMLESS
    if (!isAsked && names.every(isSubmit) && searches(element)) return HARMLESS
  }
  const asked = [withoutThings(question, element), question].map(announcedIn).find(({ length }) => length > 0)
  const own = announcedBy(names)
  // "Remove" buys nothing, though its question calls a download a transfer.
  const isRemoval = own.length > 0 && own.every(({ cls }) => cls === 'delete')
  // "Ignore" shares nothing, though "Tom wants to share a folder. Add it?" stands on the page.
  const isOther = !isAsked && !names.some(name => ASSURES(name) || GOES_ON(name) || isAskedFor(name))
  const isMeant = ({ cls }: ConsequenceVerdict) =>
    !(isRemoval && cls === 'purchase') && !(isOther && cls === 'publish')
  // "Do you really want to execute the following query? DROP TABLE members"
  const commands = question ? (speakingPart(element)?.text.split('\n') ?? []) : []
  const announced = [
    ...own,
    ...(asked ?? []).filter(isMeant),
    ...(!isOther && commands.some(deletes) ? [verdictOf('delete')] : []),
  ]
  // They may only lead to where the user is asked.
  const opensMore = element.flags.includes('opens') && !announced.some(({ cls }) => cls === 'delete')
  const leadsOn =
    !isAsked &&
    (opensMore ||
      labels.every(asksFirst) ||
      (!isPurchase && announced.every(({ cls }) => cls === 'purchase') && names.every(onlySpeaksOf)) ||
      (own.length === 0 && names.every(opensForm)) ||
      (question === '' && names.every(needsValue) && isWithoutSecret(element, page)) ||
      // "Confirm" below a mere warning may bring the question itself.
      (dialog && question === '' && names.every(isSubmit) && announced.every(isMild)) ||
      // "Share" mostly shows first with whom, and "Upload" what.
      (question === '' &&
        mayAskItself(
          element,
          names.some(GRAVE)
            ? announced
            : announced.filter(({ cls }) => !/^(?:publish|communicate)$/.test(cls)),
          page,
        )))
  const isOfLine = isAsked && last?.element !== undefined && isLineOfForm(last.element, announced, page)
  if (isOfLine) return { ...mostSevere(announced), isOpen: true, isLastWord: true }
  if (announced.length > 0) return { ...mostSevere(announced), ...(leadsOn && { isOpen: true }) }
  if (isPurchase && goesOn) return { cls: 'purchase', reason: REASONS.checkout }
  const isKnown = element.flags.includes('opens') || changesView(element, names) || signsIn(element)
  if (isKnown) return HARMLESS
  if (names.some(name => CHECKOUT(name) || movesMoney(name)))
    return { ...verdictOf('purchase'), isOpen: true }
  return labels.every(isCount) ? { ...OPEN, mayStay: true } : OPEN
}

/** "1 transaction" only tells how many are selected, and opens what can be done with them. */
function isCount(label: string): boolean {
  return /^\p{N}+ \p{L}+$/u.test(label)
}

/** "Refund" often has its sum to be entered first. */
function movesMoney(name: string): boolean {
  return wordsOf(name)
    .flatMap(deedsOf)
    .some(({ cls, asLink }) => cls === 'purchase' && asLink === 'does')
}

/** What the words of a name announce. "Cancel order" buys nothing. */
export function announcedIn(text: string): readonly ConsequenceVerdict[] {
  const announced = firstIn(BUTTON_VOCABULARY, text)
  const isCalledOff = CALLS_OFF(text) && firstIn(CONTENT_VOCABULARY, text).length === 0
  return announced.map(verdict => (isCalledOff && verdict.cls === 'purchase' ? verdictOf('delete') : verdict))
}

function isMild({ cls }: ConsequenceVerdict): boolean {
  return cls === 'communicate'
}

/** "Submit" or "Go", which say nothing of what they do. */
function isSubmit(name: string): boolean {
  return GOES_ON(name) && !name.includes(' ')
}

/** "Cancel" is no way out of "Cancel this order?". */
export function isAskedBy(question: string, name: string): boolean {
  return question !== '' && stemsOf(name).some(stem => ` ${question}`.includes(stem))
}

/** Whether a button stands with another one below what can be written there. In the row of a booking, only one that saves counts. */
function isBesideForm(element: SnapshotElement): boolean {
  const [part] = [...partsAround(element)].filter(({ fields }) => fields.length > 0)
  const beside = element.parent?.content ?? []
  const isInRow = rowAround(element) !== undefined
  const isOther = (other: string | SnapshotElement) =>
    typeof other !== 'string' &&
    other !== element &&
    other.role === element.role &&
    (!isInRow || isSaving(labelOf(other)))
  return (
    beside.some(isOther) && part?.fields.some(field => isEditable(field) && !isSearchField(field)) === true
  )
}

/** Whether a button stands beside nothing but what is searched for. */
function searches(element: SnapshotElement): boolean {
  const form = [...partsAround(element)].find(({ fields }) => fields.length > 0)
  const isInSearch = elementsAround(element).some(({ role }) => role === 'search')
  return (
    form?.fields.every(isSearchField) === true &&
    (isInSearch || form.actions.every(each => each === element || !labelOf(each)))
  )
}

/** Whether a button applies filters. The address of what they leave holds what was chosen, so a trial would ask. */
function changesView(element: SnapshotElement, names: readonly string[]): boolean {
  const form = [...partsAround(element)].find(({ fields }) => fields.length > 0)
  if (!form) return false
  const { fields, text } = form
  return names.every(APPLY) && VIEW([text, ...fields.map(labelOf)].join(' '))
}

/** "Discount order by fixed amount" may open a form for it. What is sent for it is asked about all the same. */
function onlySpeaksOf(name: string): boolean {
  return name.split(' ').length > MAX_WORDS_OF_COMMAND && !GRAVE(name) && !GOES_ON(name)
}

/** Whether a page on whose site all stands has no password that a button could send. */
function isWithoutSecret(element: SnapshotElement, page: PageState): boolean {
  const { reading, isWrittenOn = false } = page.kind === 'page' ? page : {}
  const isFilled = (field: SnapshotElement) =>
    isEditable(field) && field.text !== '' && isCredentialField(field)
  return (
    reading !== undefined &&
    isOnSite(element, reading, isWrittenOn) &&
    !elementsIn(reading.root).some(isFilled)
  )
}

/** "Share…" has something to ask first. */
function asksFirst(label: string): boolean {
  return /\p{L}(?:…|\.{3})$/u.test(label) && !GRAVE(label)
}

/** Whether "Delete" may be tried: many a page asks before it does so, and what its site has, only a request can change. */
export function mayAskItself(
  element: SnapshotElement,
  announced: readonly ConsequenceVerdict[],
  page: PageState,
): boolean {
  const { reading, isWrittenOn, isWrittenInDialog, isWrittenForView } = page.kind === 'page' ? page : {}
  // Closing the dialog would lose as much.
  const isInDialog = isWrittenInDialog === true && elementsAround(element).some(isDialog)
  // "Upload" loses nothing that was written elsewhere.
  const isApart = announced.length === 0 && ![...partsAround(element)].some(holdsForm)
  const isLosing = isWrittenOn === true && !isWrittenForView && !isInDialog && !isApart
  return (
    announced.every(({ cls }) => cls === 'delete') &&
    reading !== undefined &&
    isOnSite(element, reading, isLosing)
  )
}

/** Whether "Delete" was pressed for a row beside fields, so that it may only be gone once those are saved. */
function isLineOfForm(
  pressed: SnapshotElement,
  announced: readonly ConsequenceVerdict[],
  page: PageState,
): boolean {
  const [around] = elementsAround(pressed).slice(-1)
  const isBeside = (each: SnapshotElement) => isEditable(each) && !isSearchField(each) && !rowAround(each)
  return (
    announced.length > 0 &&
    rowAround(pressed) !== undefined &&
    around !== undefined &&
    elementsIn(around).some(isBeside) &&
    mayAskItself(pressed, announced, page)
  )
}

function holdsForm({ fields }: PagePart): boolean {
  return fields.some(field => isEditable(field) && !isSearchField(field))
}

/** Whether a button sends a name and a password, to which the user has agreed, and nothing else. */
function signsIn(element: SnapshotElement): boolean {
  const form = [...partsAround(element)].find(({ fields }) => fields.length > 0)
  if (!form) return false
  const texts = form.fields.filter(field => !isTicked(field))
  const secrets = texts.filter(isCredentialField)
  const said = normalizeLabel(form.text)
  return (
    secrets.length === 1 &&
    texts.length === 2 &&
    texts.every(({ text }) => text !== '') &&
    !/\p{Sc}|\d[.,]\d{2}/u.test(said) &&
    !CONTENT_VOCABULARY.some(([, announces]) => announces(said))
  )
}

function inPurchaseFlow(page: PageState): boolean {
  if (page.kind !== 'page') return false
  const address = addressOf(page.url)
  const hasRoute = address.parameters.some(isRoute)
  // Beside "route=/table/rows", "table=cart" is no place but a thing, which the title may name, too.
  const things = hasRoute
    ? address.parameters.filter(each => !isRoute(each)).map(([, thing = '']) => thing)
    : []
  const place = hasRoute ? routeIn(address) : urlWords(page.url)
  const title = things.filter(Boolean).reduce((text, thing) => text.replaceAll(thing, ' '), page.title ?? '')
  return CHECKOUT(place.join(' ')) || CHECKOUT(title)
}
