import type { ApprovalDetail } from '@velmora/core/types'
import { consequenceOfLabel } from '../consequence/classifyActivation.ts'
import { deedsOf } from '../consequence/commands.ts'
import { isDate } from '../consequence/dates.ts'
import { isHarmlessName } from '../consequence/isHarmlessName.ts'
import { saysNew, wordsIn } from '../consequence/makesNew.ts'
import { normalizeLabel, withoutSigns } from '../consequence/phrases.ts'
import { DECLINES, GOES_ON, GRAVE, LEAVES } from '../consequence/words/index.ts'
import { isMenu } from '../session/isMenu.ts'
import { isAction, type SnapshotElement, shownText } from '../session/SnapshotElement.ts'
import { elementsAround, partsIn } from '../session/surroundings.ts'

/** They lead elsewhere, or do something else, and say nothing of what stands beside them. */
const TOOLS: ReadonlySet<string> = new Set(['navigation', 'search', 'toolbar', 'menubar', 'menu', 'tablist'])

/** Whether an element stands among them. */
export function isTool(element: SnapshotElement): boolean {
  const around = [element, ...elementsAround(element)]
  // Parts that fold under their heads may stand in the list of those.
  const panel = around.findIndex(({ role }) => role === 'tabpanel')
  const isOfHeads = ({ role }: SnapshotElement, index: number) =>
    role === 'tablist' && panel >= 0 && panel < index
  return around.some((each, index) => isToolGroup(each) && !isOfHeads(each, index))
}

export function isToolGroup(element: SnapshotElement): boolean {
  const { role, flags } = element
  const isTools = TOOLS.has(role) && (role !== 'tablist' || holdsTabs(element))
  return isTools || flags.includes('tab') || isMenu(element)
}

/** Some pages call themselves a list of tabs as a whole. */
function holdsTabs({ content }: SnapshotElement): boolean {
  const parts = partsIn({ content })
  return [...parts, ...parts.flatMap(part => part.content)].some(
    part => typeof part !== 'string' && part.role === 'tab',
  )
}

const MIN_TOOLS = 5
const MIN_PICTURES = 3

/** Many an editor's row of buttons doesn't call itself a toolbar. Persons that can be taken away all have the same one. */
export function isToolbar(element: SnapshotElement): boolean {
  const { content } = element
  const parts = partsIn({ content })
  const pictures = parts.filter(isPicture).length
  if (pictures >= MIN_PICTURES && pictures > content.length / 2) return true
  if (parts.filter(holdsOnlyLink).length >= MIN_TOOLS && element.role === 'list') return true
  const names = content.map(part => (typeof part !== 'string' && part.role === 'button' ? part.name : ''))
  const known = new Set(names.filter(isHarmlessName))
  return names.every(Boolean) && known.size >= MIN_TOOLS && known.size > names.length / 2
}

/** So do the pages that a site leads to. */
function holdsOnlyLink({ role, content }: SnapshotElement): boolean {
  const [only, ...more] = content
  return role === 'link' || (more.length === 0 && typeof only === 'object' && only.role === 'link')
}

/** As wide and high as a picture on a button is at most. */
const MAX_PICTURE = 64
/** As much room as a letter takes in the smallest print. */
const LETTER = 45

/** Whether an element shows a picture, and tells its name only to those who can't see it: that has no room there. */
export function isPicture({ name, content, box }: SnapshotElement): boolean {
  if (!box || content.some(part => typeof part === 'string')) return false
  const { width, height } = box
  const [only] = content
  const said = name || (typeof only === 'object' && only.role === 'img' ? only.name : '')
  return Math.max(width, height) <= MAX_PICTURE && said.length * LETTER > width * height
}

/**
 * Whether a button or link says only what it does. Any other may be a person, a right or a date, and what opens a list
 * shows what was chosen there.
 */
export function isCommand(element: SnapshotElement): boolean {
  if (!isAction(element)) return false
  const { role, flags } = element
  const label = shownText(element) || element.name
  // Many a button shows the day that was chosen.
  if (flags.includes('opens') && isDate(label)) return false
  const isSign = !/[\p{L}\p{N}]/u.test(label)
  if (isSign || isPicture(element) || flags.includes('jumps') || isHarmlessName(label)) return true
  if (role === 'link') return GRAVE(label) && wordsIn(label).length <= MAX_WORDS
  return role === 'button' && !isShowing(element) && isOrder(label) && !isPerson(element, label)
}

/** Whether a button shows what is chosen. */
export function isShowing({ flags }: SnapshotElement): boolean {
  return SHOWING.some(flag => flags.includes(flag))
}

const SHOWING = ['opens', 'expanded', 'pressed', 'selected', 'checked']

const MAX_WORDS = 4

function isOrder(label: string): boolean {
  const name = withoutSigns(normalizeLabel(label))
  const [first = '', ...more] = wordsIn(label)
  const last = more.length < MAX_WORDS - 1 && !MAY.test(first) ? more.at(-1) : undefined
  const isDeed = [first, last ?? ''].some(word => deedsOf(word).some(({ cls }) => cls !== undefined))
  const isKnown = [GOES_ON, LEAVES, DECLINES].some(matches => matches(name))
  return isDeed || isKnown || /(?:…|\.{3})$/.test(label) || consequenceOfLabel(label).length > 0
}

/** Whether it is chosen that something new is made of what a form holds: "Insert as new row". */
export function choosesNew({ label, value }: ApprovalDetail): boolean {
  return label === 'Chosen' && normalizeLabel(value).split(' ').some(saysNew)
}

/** "Can edit" is a right. */
const MAY = /^(?:can|may|kann|darf|peut|puede|puo|pode|kan|mag|moze|может|μπορει)$/

/** "From: Mark Okafor" names somebody, though "mark" is a command, too. */
function isPerson(button: SnapshotElement, label: string): boolean {
  const beside = button.parent?.content ?? []
  const before = beside[beside.indexOf(button) - 1]
  const isCalled = typeof before === 'string' || (before !== undefined && !isAction(before))
  return isCalled && /^\p{Lu}\S*(?: \p{Lu}\S*){1,3}$/u.test(label)
}
