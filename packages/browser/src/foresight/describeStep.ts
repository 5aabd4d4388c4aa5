import type { ApprovalDetail } from '@velmora/core/types'
import { consequenceOfLabel } from '../consequence/classifyActivation.ts'
import { suggestingField } from '../consequence/decidedAtOnce.ts'
import { withoutDrawnSigns } from '../consequence/drawnWords.ts'
import { labelOf } from '../consequence/fields.ts'
import { addressOf, isAboutOne } from '../consequence/linkAddress.ts'
import { addsThing, opensToChange, saysNew } from '../consequence/makesNew.ts'
import { isOfSameDialog } from '../session/isOfSameDialog.ts'
import { isSentence } from '../session/isQuestion.ts'
import type { PageReading } from '../session/PageReading.ts'
import { BETWEEN, isSaidBy } from '../session/rowText.ts'
import { isChanged, type SnapshotElement } from '../session/SnapshotElement.ts'
import { partsIn } from '../session/surroundings.ts'
import { choosesNew } from './controls.ts'
import { describeMove } from './describeMove.ts'
import { aside, type Details, detail } from './detail.ts'
import { earlierEntries, isFilledIn } from './earlierEntries.ts'
import { contentOf } from './fieldContent.ts'
import { foldAround } from './foldAround.ts'
import { givenIn } from './givenIn.ts'
import { iconOf } from './iconOf.ts'
import { nameOfPage } from './nameOfPage.ts'
import { NEXT_TO, OPEN_NOW, SAYS } from './openedFrom.ts'
import { originsOf } from './originsOf.ts'
import {
  asksIn,
  deedIn,
  entryBehind,
  headIn,
  namesThing,
  pageBehind,
  pageWords,
  saysMore,
} from './pageWords.ts'
import { type AskedStep, ENOUGH_FIELDS, isEntering, type Scene, sceneOf } from './Scene.ts'
import { selectedAround } from './selectedRows.ts'
import { isOfStandingBoxes } from './sentBoxes.ts'
import { isStanding } from './standingFields.ts'
import { hasSum, isTotal } from './sums.ts'
import { INSTEAD, rowIn, thingIn } from './thingIn.ts'
import { endsOf, namedIn } from './thingInPath.ts'
import { holdsRows, isThing } from './thingOf.ts'
import { saysNothing, UNNAMED } from './unnamed.ts'

/**
 * What a step would send, do with which one, to whom and for how much: the part of the page that its button belongs to, as
 * the page shows it, with what was entered and selected there. It begins with the thing, and ends with what else the page
 * says.
 */
export function describeStep(asked: AskedStep, reading: PageReading): Details {
  const { pressed, onto, opensMenu } = asked
  if (!pressed) return []
  // The list may stand anywhere in the page's code.
  const field = pressed.role === 'option' ? suggestingField(pressed) : undefined
  if (field) return describeTaking(field, asked, reading)
  const scene = sceneOf({ ...asked, pressed }, reading, describeStep)
  const { part, sent, led, selected, title } = scene
  // What is moved in a list of such things is told by itself.
  const isInList = part.thing !== undefined && holdsRows(part.thing, pressed)
  if (onto) return describeMove(pressed, onto, isInList ? [] : rowIn(scene))
  const { openedThing } = asked
  const { whole, above, opened, isInPath } = nameOfPage(scene)
  const things = thingIn(scene)
  // What gives the page's own thing another name leaves no doubt.
  const isNameOfPage = things.some(({ label, value }) => label === INSTEAD && value === whole)
  // Where the path above a page names it, a list beside that may as well hold its menu.
  const needless = [isInPath && OPEN_NOW, isNameOfPage && NEXT_TO]
  const own = things.filter(({ label }) => !needless.includes(label))
  // What is deleted is mostly called like its page.
  const given = givenIn(scene).filter(({ value }) => !(scene.isDeleting && value === title))
  const words = saysMore(scene) ? notIn(own, pageWords(scene)) : []
  // The page behind a dialog has a name of its own.
  const isBehind = part.kind === 'dialog' && led.some(({ label }) => label === 'Page')
  const isTitled = [...words, ...led].filter(isPlain).some(each => saysAll(each, [above, title]))
  const page = isTitled ? [] : detail(isBehind ? 'Dialog' : 'Page', whole)
  const told = [...own, ...given, ...sent.standing, ...words, ...page]
  // A dialog that says what it is about leaves no doubt.
  const isSaid = ({ label }: ApprovalDetail) => label === SAYS && words.length > 0
  const chosen = openedThing?.isForTicked ? detail('Selected', selectedAround(openedThing.opener, false)) : []
  const before = notIn(told, [...led, ...chosen]).filter(each => !isSaid(each))
  const inFields = new Set([...sent.entered, ...sent.standing])
  // What folds may not be read, and a title may follow what is entered: "Edit device (Anna's phone)".
  const isRead = (each: ApprovalDetail) => isPlain(each) && !inFields.has(each) && !page.includes(each)
  const others = [...before, ...told].filter(isRead)
  // What it enters itself takes the place of what was entered there before.
  const left = sent.others.filter(
    entry => (entry.ref !== pressed.ref || !isEntering(scene.asked)) && !isFilledIn(entry, [...inFields]),
  )
  const entries = earlierEntries(left, reading, others, originsOf(scene, whole))
  const earlier = scene.isForOther ? aside(entries) : entries

  const isNamed = opened !== '' || [...before, ...own, ...given, ...earlier].some(isPlain)
  // What stands on its tab names many a page that has no heading.
  const name = whole || isNamed || opensMenu ? page : detail('Page', reading.title)
  const isForm = part.kind === 'form' || (part.kind === 'dialog' && !asksIn(part))
  const hasThing = [...selected, ...before, ...rowIn(scene)].length > 0 || namesThing(part)
  // What a dialog was opened for tells more than the page behind it.
  const isPageFirst = !hasThing || part.isAlone || (isForm && before.every(({ label }) => label === NEXT_TO))
  const isNamedThere = fieldsThatName(scene, whole, !hasThing && isForm)
  // The cell that was pressed to write there shows what the entry takes the place of.
  const [place, stood] = ['Place', INSTEAD].map(name => own.find(({ label }) => label === name)?.value)
  const places = [[place, stood].join(BETWEEN), ...[...given, ...earlier].map(placeBefore)]
  const isReplaced = ({ label, value }: ApprovalDetail) => label === 'Place' && places.includes(value)
  const thing = [
    ...before.filter(each => isPlain(each) && !isReplaced(each)),
    ...own,
    ...sent.standing.filter(isNamedThere),
  ]
  // What a dialog is about may be a part of something larger.
  const known = [...others, ...page, ...sent.entered, ...thing]
  const behind = entryBehind(scene).filter(({ value }) => !known.some(each => isSaidBy(each.value, value)))
  const hasOwn = behind.length > 0 || thing.some(({ label }) => label !== OPEN_NOW)
  const saysIt = [whole, title, labelOf(pressed)].some(text => saysNew(text) || addsThing(text))
  const { isForNew } = sent
  // Otherwise, "Mira (instead of Mia)" reads as if Mia were changed.
  const made = sent.standing.filter(choosesNew)
  const isChange = made.length === 0 && !isForNew && changesThing(scene, whole)
  // To whom, or how much: what stands there may be right already.
  const isSentThere = (each: ApprovalDetail) =>
    (sendsMessage(scene) && isReceiver(each)) || (asked.isPurchase && hasSum(each.value))
  const receivers = sent.standing.filter(each => isSentThere(each) && !isNamedThere(each))
  const untouched = sent.standing.filter(
    each => !isNamedThere(each) && ![...made, ...receivers].includes(each) && !own.some(isReplacing(each)),
  )
  // What was chosen before may tell what a number means.
  const entered = [
    ...earlier.filter(isPlain),
    ...given.filter(each => isPlain(each) || !isChange || !isOfStandingBoxes(each)),
  ]
  // A total may have been added up anew.
  const said = notIn(entered, words).filter(({ value }) => !isChange || isTotal(value))
  return [
    ...deedIn(scene),
    ...headIn(scene),
    ...hintOf(pressed, reading.hints),
    ...iconOf(pressed, reading),
    ...(isPageFirst ? name : []),
    ...(hasOwn ? [] : pageBehind(scene)),
    ...(isForNew && !hasOwn && !saysIt ? whatIsNew(asked) : []),
    // Beside a list, what is to be done with the selected may be chosen there: "Move to bin".
    ...(isForm && selected.length > 0 && sent.hasNew
      ? [...entered, ...thing]
      : [...thing, ...receivers, ...entered]),
    ...behind,
    ...made,
    ...words.filter(isPlain),
    ...(isPageFirst ? [] : name),
    ...restOf(scene, untouched, {
      whole,
      isChange,
      isNew: isForNew || saysIt,
      isKnown: before.some(isThing),
    }),
    ...[...earlier, ...said, ...before].filter(each => !isPlain(each)),
    ...(isNamed || behind.length > 0 || !saysNothing(part, reading.root) ? [] : [UNNAMED]),
  ]
}

/** What a step does that takes one of those that a field suggests. */
function describeTaking(field: SnapshotElement, asked: AskedStep, reading: PageReading): Details {
  const told = describeStep({ ...asked, pressed: field }, reading)
  const isSaid = told.some(({ label, value }) => `${label} ${value}`.includes(field.name))
  // What was typed there only sought the option.
  const isSought = ({ value }: ApprovalDetail) => value.split(' (instead of ')[0] === field.text
  return [...detail('Place', isSaid ? '' : field.name), ...told.filter(each => !isSought(each))]
}

/**
 * Whether a step only changes or deletes a thing that was there before, of which nobody needs to know the rest: what the question
 * calls it also stood in one of the fields. What is new or sent to somebody is known by all that is filled in.
 */
function changesThing(scene: Scene, pageName: string): boolean {
  const { asked, part, sent, boxes, choices, led, isDeleting } = scene
  const { pressed, entries = [] } = asked
  const isOnOtherTab = entries.some(entry => isOfSameDialog(entry, pressed, asked.opening))
  const hasNew = isEntering(asked) || sent.hasNew || choices.hasNew || boxes.some(isChanged) || isOnOtherTab
  const isSent =
    sendsMessage(scene) || consequenceOfLabel(labelOf(pressed)).some(({ cls }) => cls !== 'delete')
  if (isSent || !(hasNew || isDeleting)) return false
  if (asked.opening?.press.element && opensToChange(asked.opening.press.element)) return true
  const texts = part.elements.filter(isStanding).map(contentOf)
  const stood = [
    ...texts.filter(text => !entries.some(({ value }) => value === text)),
    ...entries.flatMap(({ before = [] }) => before),
  ]
  const folds = new Set(part.elements.filter(isStanding).map(foldAround))
  const names = [pageName, ...folds, ...led.filter(isThing).map(({ value }) => value)]
  return names.some(name => stood.some(text => isSaidBy(name, text)))
}

/**
 * What else stands in a form. Where that is little, it belongs to a new thing: the folder that it goes into. Of several people
 * called "Ben Hill", only the rest tells which one a page was opened for by its address.
 */
function restOf(
  { asked, reading, sent }: Scene,
  untouched: Details,
  told: Readonly<Record<'isChange' | 'isNew' | 'isKnown', boolean>> & { readonly whole: string },
): Details {
  const tellsApart = ({ value }: ApprovalDetail) => !value.includes('\n') && !isSaidBy(told.whole, value)
  const isOneOfMany = !told.isKnown && isAboutOne(addressOf(reading.address))
  const telling = isOneOfMany ? untouched.filter(tellsApart).slice(0, ENOUGH_FIELDS) : []
  if (told.isChange) return aside(telling)
  const isSmall = told.isNew && sent.hasNew && !isEntering(asked) && untouched.length < ENOUGH_FIELDS
  const hasName = ({ label }: ApprovalDetail) => !/^(?:Chosen|Text)$/.test(label)
  const belongs = (each: ApprovalDetail) => isSmall && tellsApart(each) && hasName(each)
  return untouched.flatMap(each => (belongs(each) ? [each] : aside([each])))
}

function saysAll({ value }: ApprovalDetail, names: readonly string[]): boolean {
  const said = value.replaceAll(BETWEEN, ' ').toLowerCase()
  return names.every(name => said.includes(name.toLowerCase()))
}

/** Only the button of a menu may say what its entries add: "Garden", below "Add room". A "+" may stand beside "Groups". */
function whatIsNew({ pressed, opening }: AskedStep): Details {
  const opener = opening?.press.element
  const menu = pressed?.role === 'menuitem' && opener
  const name = menu ? withoutDrawnSigns(labelOf(menu)) : ''
  if (name) return detail('Menu', name)
  const isNamed = opener === undefined || labelOf(opener) !== ''
  const head = isNamed ? undefined : partsIn(opener.parent).find(({ role }) => role === 'heading')
  return detail('Which one', ['a new one', head ? labelOf(head) : ''].filter(Boolean).join(BETWEEN))
}

/** Whoever writes a sentence answers somebody. */
function sendsMessage({ asked }: Scene): boolean {
  return !isEntering(asked) && (asked.entries ?? []).some(({ value }) => isSentence(value))
}

/** Which of the fields that stand there say what a form was opened for, or what the one of many is called that it changes. */
function fieldsThatName(
  { reading, part, sent, title }: Scene,
  pageName: string,
  mayName: boolean,
): (field: ApprovalDetail) => boolean {
  const isInTitle = ({ value }: ApprovalDetail) => isSaidBy(pageName, value)
  const isUntitled = part.kind === 'dialog' && title === ''
  const isOfOne = mayName && (isUntitled || isAboutOne(addressOf(reading.address)))
  const first = isOfOne && !sent.standing.some(isInTitle) ? sent.standing.find(isName) : undefined
  const named = [...namedIn(reading.address), ...endsOf(reading.address)]
  // Each row of a form may name the database that all of its page is about.
  const isOnce = ({ value }: ApprovalDetail) =>
    sent.standing.filter(each => each.value === value).length === 1
  return field => field === first || (named.includes(field.value) && !isInTitle(field) && isOnce(field))
}

/** Whether a line of a question tells already that a field's content is to be replaced. */
function isReplacing({ value }: ApprovalDetail): (told: ApprovalDetail) => boolean {
  return told => told.label === INSTEAD && told.value === value
}

/** Whom an answer goes to stands there already. */
function isReceiver({ value }: ApprovalDetail): boolean {
  return /^[^\n]*[^\s@]@[\w-]+\.[\w.-]+[^\n]*$/.test(value)
}

function isName({ value }: ApprovalDetail): boolean {
  return /^\p{L}/u.test(value) && !value.includes('\n')
}

function isPlain({ folds }: ApprovalDetail): boolean {
  return !folds
}

/** What a button says while the mouse rests on it. Some tell the keys that press it, too. */
function hintOf(pressed: SnapshotElement, hints: PageReading['hints']): Details {
  const hint = (hints.get(pressed.ref) ?? '')
    .replace(/\[[^[\]]*\]/g, '')
    .replace(KEYS, '')
    .trim()
  return labelOf(pressed).includes(hint) ? [] : detail('Hint', hint)
}

/** "(Ctrl+S)", and what else is said of them: "Ctrl+click on a value to modify it." */
const KEYS = /\(?(?:\b(?:ctrl|control|strg|alt|option|shift|cmd|command|meta)\s*\+|[⌘⌥⇧⌃])[^.()]*[.)]?/gi

/** How a cell tells its place that held what an entry takes the place of: "price · 21.00". */
function placeBefore({ label, value }: ApprovalDetail): string {
  const [, before = ''] = / \(instead of (.*)\)$/.exec(value) ?? []
  return [label, before].join(BETWEEN)
}

/** What was told before and isn't told now, line by line. */
function notIn(told: Details, before: Details): Details {
  const isNew = (line: string) => !told.some(({ value }) => value.includes(line.replace(/^[^:]*: /, '')))
  return before.flatMap(each => {
    const lines = each.value.split('\n').filter(isNew)
    return lines.length > 0 ? [{ ...each, value: lines.join('\n') }] : []
  })
}
