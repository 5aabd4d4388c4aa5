import { labelOf } from '../consequence/fields.ts'
import { isButton } from '../session/isButton.ts'
import { isMenu } from '../session/isMenu.ts'
import { isSentence } from '../session/isQuestion.ts'
import type { PageReading } from '../session/PageReading.ts'
import { rowAround } from '../session/rows.ts'
import { isSaidBy } from '../session/rowText.ts'
import { isField, type SnapshotElement, shownText, withoutIcons } from '../session/SnapshotElement.ts'
import {
  elementsAround,
  elementsIn,
  enclosingAction,
  isDialog,
  isFoldBeside,
  levelOf,
  pageAround,
} from '../session/surroundings.ts'
import { isTool } from './controls.ts'
import { dialogTitle } from './dialogTitle.ts'
import { hasOwnButtons, hasOwnNamedButtons } from './hasOwnButtons.ts'
import { nameWithoutIcons, textOfBar } from './nameWithoutIcons.ts'
import { holdsField, isDataCell } from './tablePlace.ts'

/** What a dialog or a page is about, such as the article that a button deletes. */
export function titleOf(pressed: SnapshotElement, tabTitle: string): string {
  const dialog = elementsAround(pressed).find(isDialog)
  if (dialog && !isMenu(dialog)) return dialogTitle(pressed)
  const frame = frameOf(pressed)
  // Others write what stands in a mail, and a list of what else there is has headings of its own.
  const isMain = ({ flags }: SnapshotElement) => flags.includes('level=1')
  const isHeading = (each: SnapshotElement) =>
    each.role === 'heading' &&
    frameOf(each) === frame &&
    !isFoldBeside(each, pressed) &&
    (isMain(each) || !isOfNotice(each, pressed)) &&
    !isToChooseMonth(each) &&
    (!isTool(each) || isTool(pressed))
  const isInBanner = (each: SnapshotElement) => elementsAround(each).some(({ role }) => role === 'banner')
  const elements = elementsIn(pageAround(pressed))
  const everywhere = elements.filter(isHeading)
  const before = new Set(elements.slice(0, Math.max(0, elements.indexOf(pressed))))
  const all = everywhere.filter(each => before.has(each))
  const around = elementsAround(pressed)
  // In a cell, it is the name of no more than that, such as one of several filters.
  const isInOtherCell = (each: SnapshotElement) => {
    const cell = elementsAround(each).find(isDataCell)
    return cell !== undefined && !around.includes(cell)
  }
  // There, it is the name of the site, unless the page has no other.
  const [inBanner, others] = [all.filter(isInBanner), all.filter(each => !isInBanner(each))]
  const headings = inBanner.length > 0 && others.every(isInOtherCell) ? inBanner : others
  // Where the largest heading is the name of the site, the tab begins with the thing: "#3: Gate is open - Garden club".
  const named = tabTitle.split(PARTING).find(part => everywhere.some(each => isSaidBy(part, labelOf(each))))
  if (named) return named.replace(STATE, '')
  const [main, ...more] = headings.filter(isMain)
  const row = rowAround(pressed)
  const isThing = (part: SnapshotElement) =>
    (!around.includes(part) || row ? hasOwnButtons : hasOwnNamedButtons)(part)
  // Others may be the name of one thing among others.
  const titles = headings.filter(each => ![each, ...elementsAround(each)].some(isThing))
  // Below the heading of its own row, a button has nothing to do with another part of the page.
  const own = headings.findLast(each =>
    elementsAround(each).some(part => isThing(part) && around.includes(part)),
  )
  const last = own ? titles.findLast(each => levelOf(each) < levelOf(own)) : highestOf(titles)
  // Its first buttons may stand above it. A small one is that of a part.
  const [only] = everywhere.length === 1 ? everywhere : []
  const below = headings.length === 0 && only && levelOf(only) < SMALL ? only : undefined
  const title = more.length === 0 && main ? main : (titles.find(isMain) ?? last ?? below)
  // Without a name, it may hold links and the like: "Edit user ben".
  const name = title ? (title.name ? nameWithoutIcons(title) : textOfBar(title)) || shownText(title, 200) : ''
  // "rota [Garden club]"
  const isOfSite = title !== undefined && isInBanner(title) && isSaidBy(tabTitle, name)
  return isOfSite ? tabTitle.replace(STATE, '') : name
}

const SMALL = 5

/** The head of a calendar that lies over its page. */
function isToChooseMonth(heading: SnapshotElement): boolean {
  return elementsIn(heading).some(({ role }) => role === 'combobox')
}

/** Whether a heading stands in a box that says something and has its own answer to that, such as "OK", and no other element. */
function isOfNotice(heading: SnapshotElement, element: SnapshotElement): boolean {
  const box = elementsAround(heading).find(each => elementsIn(each).some(isButton))
  const inside = box ? elementsIn(box) : []
  const isOther = (each: SnapshotElement) => each !== heading && (each.role === 'heading' || isField(each))
  return (
    !inside.includes(element) &&
    !inside.some(isOther) &&
    inside.some(({ role, text }) => role === 'paragraph' && isSentence(text))
  )
}

/** Signs and numbers that come and go, such as "✎" while something is written, and "(2)". */
const STATE = /^(?:\p{So}|\p{M}|\(\d+\)|\s)+/u

/** Where a page has no heading, its own menu tells what it is: "Savings 1,613.72", which leads to where it is. */
export function nameOfLinkHere({ root, address }: PageReading): string {
  const leadsHere = ({ role, url }: SnapshotElement) => {
    if (role !== 'link' || !url || !URL.canParse(url, address)) return false
    const { href, pathname, hash } = new URL(url, address)
    return href === address && (pathname !== '/' || hash !== '')
  }
  const elements = elementsIn(root)
  const links = elements.filter(leadsHere)
  const isCalled = (name: string) => name !== '' && links.some(each => isSaidBy(labelOf(each), name))
  const heading = elements.find(each => each.role === 'heading' && isCalled(labelOf(each)))
  if (heading) return labelOf(heading)
  const [link] = links
  // Numbers beside the name go up and down.
  const texts = link ? [link, ...elementsIn(link)].flatMap(({ content }) => content) : []
  const name = texts.find(text => typeof text === 'string' && /\p{L}/u.test(text))
  return typeof name === 'string' ? withoutIcons(name) : link ? labelOf(link) : ''
}

/** Above the forms of old pages, a sentence tells what they are for: "You are requesting to schedule downtime for a host". */
export function sentenceAbove(pressed: SnapshotElement): string {
  for (const each of [pressed, ...elementsAround(pressed)]) {
    const beside = each.parent?.content ?? []
    const before = beside.slice(0, beside.indexOf(each))
    // Beside a field, it says what that one is for.
    if (before.some(part => typeof part !== 'string' && holdsField(part))) continue
    const texts = before.map(part => (typeof part === 'string' ? part : isNews(part) ? '' : part.text))
    const said = holdsField(each) && texts.findLast(isSentence)
    if (said) return said
  }
  return ''
}

/** What has just happened, such as an error, says nothing of what a form is for. */
function isNews(part: SnapshotElement): boolean {
  return [part, ...elementsIn(part)].some(({ role }) => role === 'alert' || role === 'status')
}

/** Below it stand those of its parts: "Edit Savings" above "Danger zone". */
function highestOf(titles: readonly SnapshotElement[]): SnapshotElement | undefined {
  const highest = Math.min(...titles.map(levelOf))
  return titles.findLast(each => levelOf(each) === highest)
}

const PARTING = /\s+(?:[-–—|‹›«»·•]|::)\s+/

/** What a menu is called that a button holds: "Move to…", of which the menu lists only the folders. */
export function nameOfMenu(pressed: SnapshotElement): string {
  const outer = enclosingAction(pressed)
  if (!outer || !isTool(outer)) return ''
  const around = new Set<string | SnapshotElement>([pressed, ...elementsAround(pressed)])
  const before = outer.content.slice(
    0,
    outer.content.findIndex(part => around.has(part)),
  )
  const said = before.map(part => (typeof part === 'string' ? part : shownText(part)))
  return withoutIcons(said.join(' ')).trim()
}

/** The folder, feed or chat that a page shows. */
export function openIn(root: SnapshotElement, role: 'treeitem' | 'tab'): string {
  const open = elementsIn(root).filter(each => each.role === role && each.flags.includes('selected'))
  return open.map(labelOf).join(', ')
}

export function frameOf(element: SnapshotElement): SnapshotElement | undefined {
  return elementsAround(element).find(({ role }) => role === 'iframe')
}
