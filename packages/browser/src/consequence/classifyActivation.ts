import { addressCommands, lastPart } from '../session/addresses.ts'
import { isAction, type SnapshotElement, shownText, withoutIcons } from '../session/ariaSnapshot.ts'
import type { PageState } from '../session/BrowserSession.ts'
import { actionsInMiddle, elementsIn, enclosingAction } from '../session/surroundings.ts'
import { classifyButton } from './classifyButton.ts'
import { isEditable, isTicked } from './fields.ts'
import { normalizeLabel } from './phrases.ts'
import {
  type ConsequenceVerdict,
  firstIn,
  HARMLESS,
  mostSevere,
  UNKNOWN,
  UNLABELLED,
  verdictOf,
} from './verdict.ts'
import { CONTENT_VOCABULARY, GRAVE, LINK_ACTIONS, URL_ACTIONS, VOCABULARY } from './vocabulary.ts'

/**
 * What clicking an element, or pressing it in another way, is likely to cause. A button asks unless it is known to be
 * harmless; everything else asks when its words announce a consequence.
 */
export function classifyActivation(
  element: SnapshotElement | undefined,
  page: PageState,
): ConsequenceVerdict {
  if (!element) return UNKNOWN
  if (isEditable(element)) return HARMLESS
  // Whoever presses the picture in a button presses the button.
  const pressed = isAction(element) || isTicked(element) ? element : (enclosingAction(element) ?? element)
  return mostSevere([pressed, ...actionsInMiddle(element)].map(each => classifyPressed(each, page)))
}

/** What the words of a label announce, if anything. */
export function consequenceOfLabel(label: string): readonly ConsequenceVerdict[] {
  return firstIn(VOCABULARY, normalizeLabel(label))
}

function classifyPressed(element: SnapshotElement, page: PageState): ConsequenceVerdict {
  const labels = labelsOf(element)
  if (isRealLink(element)) return classifyLink(element.url ?? '', labels)
  if (isTicked(element) || isTickedBy(element)) return classifyTick(labels)
  if (labels.length === 0) return UNLABELLED
  const isPicture =
    element.role === 'img' && !labels.some(label => isShort(label) || GRAVE(normalizeLabel(label)))
  return isAction(element) && !isShowing(element) && !isPicture
    ? classifyButton(element, labels, page)
    : classifyContent(element, labels)
}

/** What opening an address is likely to cause, by its own words and by what links to it say. */
export function classifyLink(url: string, labels: readonly string[]): ConsequenceVerdict {
  // A file or folder that is called "Delete me".
  if (labels.some(label => /[\s.]/.test(label) && label === lastPart(url))) return HARMLESS
  const commands = addressCommands(url).flatMap(word => {
    const cls = URL_ACTIONS.get(word)
    return cls ? [verdictOf(cls)] : []
  })
  const named = labels.flatMap(label => firstIn(LINK_ACTIONS, normalizeLabel(withoutIcons(label))))
  return mostSevere([...commands, ...named])
}

/** Whoever presses the text beside a box ticks it. */
function isTickedBy(element: SnapshotElement): boolean {
  const inside = element.role === 'generic' ? [...elementsIn(element)] : []
  return inside.some(isTicked) && !inside.some(isAction)
}

/** Ticking a box changes a form, and buys nothing before that is sent. Some boxes act at once. */
function classifyTick(labels: readonly string[]): ConsequenceVerdict {
  return mostSevere(labels.flatMap(consequenceOfLabel).filter(({ cls }) => cls !== 'purchase'))
}

/** Commands are short. What is longer is the subject of a mail, a product, the name of a file. */
function isShort(label: string): boolean {
  return label.split(/\s+/).length <= 3
}

function classifyContent(element: SnapshotElement, labels: readonly string[]): ConsequenceVerdict {
  if (isShowing(element)) {
    const commands = labels.filter(label => element.role === 'option' || isShort(label))
    return mostSevere(commands.flatMap(consequenceOfLabel))
  }
  const commands = labels.filter(isShort).map(normalizeLabel)
  return mostSevere(commands.flatMap(label => firstIn(CONTENT_VOCABULARY, label)))
}

/** By its name alone "Blue shoes" may be a button that shows "Buy now". */
function labelsOf(element: SnapshotElement): readonly string[] {
  const { role, name, text } = element
  const named = withoutIcons(name)
  if (!named) return [withoutIcons(CONTENT_ROLES.has(role) ? shownText(element) : text)].filter(Boolean)
  const written = withoutIcons(writtenIn(element))
  return /\p{L}/u.test(written) && !named.includes(written) ? [named, written] : [named]
}

/** The text in an element. What its pictures are called, nobody sees. */
function writtenIn({ content }: SnapshotElement): string {
  const texts = content.map(part => {
    if (typeof part === 'string') return part
    return part.role === 'img' ? '' : part.name || writtenIn(part)
  })
  return texts.join(' ').replace(/\s+/g, ' ').trim()
}

/** These are read as a whole, wherever in them a text stands. */
const CONTENT_ROLES: ReadonlySet<string> = new Set([
  'row',
  'cell',
  'gridcell',
  'listitem',
  'article',
  'figure',
])

const SHOWING: ReadonlySet<string> = new Set(['tab', 'option', 'treeitem'])

/** Many a tree of folders is made of links without an address. */
function isShowing({ role, parent }: SnapshotElement): boolean {
  return SHOWING.has(role) || (role === 'link' && parent !== null && SHOWING.has(parent.role))
}

/** One that only leads somewhere; others are buttons in disguise. */
function isRealLink({ role, url }: SnapshotElement): boolean {
  return role === 'link' && url !== null && !/^\s*(?:$|#|javascript:)/i.test(url)
}
