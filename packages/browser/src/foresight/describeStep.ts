import type { ApprovalDetail } from '@velmora/core/types'
import { suggestingField } from '../consequence/decidedAtOnce.ts'
import { withoutDrawnSigns } from '../consequence/drawnWords.ts'
import { labelOf } from '../consequence/fields.ts'
import { addressOf, isAboutOne } from '../consequence/linkAddress.ts'
import { addsThing, saysNew } from '../consequence/makesNew.ts'
import type { KnownEntry } from '../session/Entries.ts'
import type { PageReading } from '../session/PageReading.ts'
import { BETWEEN, isSaidBy } from '../session/rowText.ts'
import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { partsIn } from '../session/surroundings.ts'
import { changesThing, sendsMessage } from './changesThing.ts'
import { choosesNew } from './controls.ts'
import { describeMove } from './describeMove.ts'
import { aside, type Details, detail } from './detail.ts'
import { earlierEntries, isFilledIn } from './earlierEntries.ts'
import { fieldsThatName } from './fieldsThatName.ts'
import { givenIn } from './givenIn.ts'
import { hintOf } from './hintOf.ts'
import { iconOf } from './iconOf.ts'
import { nameOfPage, type PageName } from './nameOfPage.ts'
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
import { hasSum, isTotal } from './sums.ts'
import { INSTEAD, rowIn, thingIn } from './thingIn.ts'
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
  const { part, sent, selected, title } = scene
  // What is moved in a list of such things is told by itself.
  const isInList = part.thing !== undefined && holdsRows(part.thing, pressed)
  if (onto) return describeMove(pressed, onto, isInList ? [] : rowIn(scene))
  const called = nameOfPage(scene)
  const { whole, opened } = called
  const own = ownThing(scene, called)
  // What is deleted is mostly called like its page.
  const given = givenIn(scene).filter(({ value }) => !(scene.isDeleting && value === title))
  const words = saysMore(scene) ? notIn(own, pageWords(scene)) : []
  const page = pageLine(scene, called, words)
  const told = [...own, ...given, ...sent.standing, ...words, ...page]
  const before = toldBefore(scene, told, words)
  const inFields = [...sent.entered, ...sent.standing]
  // What folds may not be read, and a title may follow what is entered: "Edit device (Anna's phone)".
  const isRead = (each: ApprovalDetail) => isPlain(each) && ![...inFields, ...page].includes(each)
  const others = [...before, ...told].filter(isRead)
  const earlier = enteredBefore(scene, whole, others)

  const isNamed = opened !== '' || [...before, ...own, ...given, ...earlier].some(isPlain)
  // What stands on its tab names many a page that has no heading.
  const name = whole || isNamed || opensMenu ? page : detail('Page', reading.title)
  const isForm = part.kind === 'form' || (part.kind === 'dialog' && !asksIn(part))
  const hasThing = [...selected, ...before, ...rowIn(scene)].length > 0 || namesThing(part)
  // What a dialog was opened for tells more than the page behind it.
  const isPageFirst = !hasThing || part.isAlone || (isForm && before.every(({ label }) => label === NEXT_TO))
  const isNamedThere = fieldsThatName(scene, whole, !hasThing && isForm)
  const led = withoutReplaced(before, own, [...given, ...earlier])
  const thing = [...led.filter(isPlain), ...own, ...sent.standing.filter(isNamedThere)]
  // What a dialog is about may be a part of something larger.
  const known = [...others, ...page, ...sent.entered, ...thing]
  const behind = entryBehind(scene).filter(({ value }) => !known.some(each => isSaidBy(each.value, value)))
  const hasOwn = behind.length > 0 || thing.some(({ label }) => label !== OPEN_NOW)
  const saysIt = [whole, title, labelOf(pressed)].some(text => saysNew(text) || addsThing(text))
  const { isForNew } = sent
  // Otherwise, "Mira (instead of Mia)" reads as if Mia were changed.
  const made = sent.standing.filter(choosesNew)
  const isChange = made.length === 0 && !isForNew && changesThing(scene, whole)
  const unnamed = sent.standing.filter(each => !isNamedThere(each))
  const receivers = unnamed.filter(each => isSentThere(scene, each))
  const untouched = unnamed.filter(
    each => ![...made, ...receivers].includes(each) && !own.some(isReplacing(each)),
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

/** What a step is about by its own place, without what the name of its page makes needless. */
function ownThing(scene: Scene, { whole, isInPath }: PageName): Details {
  const things = thingIn(scene)
  // What gives the page's own thing another name leaves no doubt.
  const isNameOfPage = things.some(({ label, value }) => label === INSTEAD && value === whole)
  // Where the path above a page names it, a list beside that may as well hold its menu.
  const needless = [isInPath && OPEN_NOW, isNameOfPage && NEXT_TO]
  return things.filter(({ label }) => !needless.includes(label))
}

/** What the page or the dialog is called, unless another line says it. */
function pageLine({ part, led, title }: Scene, { whole, above }: PageName, words: Details): Details {
  // The page behind a dialog has a name of its own.
  const isBehind = part.kind === 'dialog' && led.some(({ label }) => label === 'Page')
  const isTitled = [...words, ...led].filter(isPlain).some(each => saysAll(each, [above, title]))
  return isTitled ? [] : detail(isBehind ? 'Dialog' : 'Page', whole)
}

/** What the presses before a step tell of its thing, and nothing else does. */
function toldBefore({ asked: { openedThing }, led }: Scene, told: Details, words: Details): Details {
  const chosen = openedThing?.isForTicked ? detail('Selected', selectedAround(openedThing.opener, false)) : []
  // A dialog that says what it is about leaves no doubt.
  const isSaid = ({ label }: ApprovalDetail) => label === SAYS && words.length > 0
  // The page may name what is selected only where it folds.
  const read = told.filter(isPlain)
  const before = [...led, ...chosen].flatMap(each => notIn(each.label === 'Selected' ? read : told, [each]))
  return before.filter(each => !isSaid(each))
}

/** What was entered on the way to a step, and no longer stands in the fields around it. */
function enteredBefore(scene: Scene, pageName: string, others: Details): Details {
  const { asked, reading, sent } = scene
  // What it enters itself takes the place of what was entered there before.
  const isOwn = ({ ref }: KnownEntry) => ref === asked.pressed.ref && isEntering(asked)
  const inFields = [...sent.entered, ...sent.standing]
  const left = sent.others.filter(entry => !isOwn(entry) && !isFilledIn(entry, inFields))
  const entries = earlierEntries(left, reading, others, originsOf(scene, pageName))
  return scene.isForOther ? aside(entries) : entries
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

/** Whether a line of a question tells already that a field's content is to be replaced. */
function isReplacing({ value }: ApprovalDetail): (told: ApprovalDetail) => boolean {
  return told => told.label === INSTEAD && told.value === value
}

/** To whom, or how much: what stands there may be right already. */
function isSentThere(scene: Scene, each: ApprovalDetail): boolean {
  return (sendsMessage(scene) && isReceiver(each)) || (scene.asked.isPurchase && hasSum(each.value))
}

/** Whom an answer goes to stands there already. */
function isReceiver({ value }: ApprovalDetail): boolean {
  return /^[^\n]*[^\s@]@[\w-]+\.[\w.-]+[^\n]*$/.test(value)
}

function isPlain({ folds }: ApprovalDetail): boolean {
  return !folds
}

/** The cell that was pressed to write there shows what the entry takes the place of. */
function withoutReplaced(before: Details, own: Details, entered: Details): Details {
  const [place, stood] = ['Place', INSTEAD].map(name => own.find(({ label }) => label === name)?.value)
  const places = [[place, stood].join(BETWEEN), ...entered.map(placeBefore)]
  return before.filter(({ label, value }) => label !== 'Place' || !places.includes(value))
}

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
