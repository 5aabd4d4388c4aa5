import type { PageState } from '../session/BrowserSession.ts'
import { countEach } from '../session/countEach.ts'
import { savesIn } from '../session/PageReading.ts'
import { isAction, type SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, partsIn } from '../session/surroundings.ts'
import { isDateWord } from './dates.ts'
import { labelOf } from './fields.ts'
import { normalizeLabel, WITHOUT_BLANKS } from './phrases.ts'
import { DECIDES, GRAVE, VOCABULARY } from './words/index.ts'

const MIN_ITEMS = 8
const MIN_WORDS = 4
/** Languages without blanks have words for what are endings in others. */
const MIN_WORDS_WITHOUT_BLANKS = 6

const WORDS = new Intl.Segmenter(undefined, { granularity: 'word' })

/** Whether an element opens what it shows, or did so before the list that it stands in was searched. */
export function opensContent(element: SnapshotElement, page: PageState): boolean {
  if (isInContentList(element)) return true
  const { reading, earlier = [] } = page.kind === 'page' ? page : {}
  // Elsewhere, it can be tried.
  if (!reading || !savesIn(reading)) return false
  return earlier.some(({ elements }) => {
    const before = elements.get(element.ref)
    return before !== undefined && isInContentList(before)
  })
}

/**
 * Whether an element is one of a list of mails, tickets, products or the like, which open when they are pressed. Their
 * names are long, and differ: "Approve expenses of Ann" and "Approve expenses of Ben" are commands. A few may sound like
 * commands, as "Pay the movers" does.
 */
function isInContentList(element: SnapshotElement): boolean {
  if (element.role.startsWith('menuitem')) return false
  if (isUnderHead(element)) return ![labelOf(element), ...textsIn(element)].some(isCommand)
  const path: Step[] = []
  let row = element
  for (const list of elementsAround(element)) {
    const rows = partsIn(list).filter(({ role }) => role === row.role)
    const items = rows.flatMap(each => reach(each, path) ?? [])
    if (areTitles(rows, items) || areCards(items))
      return ![labelOf(element), ...textsIn(element)].some(isCommand)
    if (items.length >= MIN_ITEMS) return isContent(items.map(labelOf))
    path.unshift(stepTo(row, list))
    row = list
  }
  return false
}

const MIN_COLUMNS = 3
/** A list often has one around its rows, and one around those that scrolls. */
const MAX_AROUND = 3

/** Whether an element shows what the head of a table names, column by column: a row, also if it is the only one. */
function isUnderHead(element: SnapshotElement): boolean {
  const columns = element.content.filter(part => typeof part === 'string' || !isAction(part)).length
  if (columns < MIN_COLUMNS) return false
  for (const each of [element, ...elementsAround(element)].slice(0, MAX_AROUND)) {
    const beside = each.parent?.content ?? []
    const head = beside[beside.indexOf(each) - 1]
    if (typeof head !== 'object' || head.role !== 'generic') continue
    const titles = textsIn(head)
    const isTitled = titles.length >= columns && titles.length <= columns + 2
    if (isTitled && titles.every(title => title.split(' ').length < MIN_WORDS && !/\d/.test(title)))
      return true
  }
  return false
}

const MIN_TITLES = 3

/** Whether each of the buttons is called as its row is, which it covers: "Keys" over the mail "Yusuf, Keys, 2 May". */
function areTitles(rows: readonly SnapshotElement[], items: readonly SnapshotElement[]): boolean {
  const names = items.map(labelOf)
  const isTitle = (row: SnapshotElement, index: number) => {
    const [item, name] = [items[index], names[index]]
    const own = new Set(item ? [item, ...elementsIn(item)] : [])
    const others = elementsIn(row).filter(each => !own.has(each) && !isAction(each))
    return name !== '' && others.some(({ content }) => content.some(part => part === name))
  }
  return (
    items.length === rows.length &&
    new Set(names).size >= MIN_TITLES &&
    rows.filter(isTitle).length === rows.length
  )
}

const MIN_PIECES = 4
/** Many a mail is only called "Keys". */
const MIN_TITLED_CARDS = 1 / 3

/** Whether each of the buttons shows several texts, as a mail with its sender, its time and a beginning of its own. */
function areCards(items: readonly SnapshotElement[]): boolean {
  const cards = items.map(textsIn)
  const [first = []] = cards
  const shared = first.filter(text => cards.every(card => card.includes(text)))
  const titles = cards.map(card => {
    const own = card.filter(text => !shared.includes(text))
    return own.reduce((longest, text) => (text.length > longest.length ? text : longest), '')
  })
  return (
    cards.length >= MIN_TITLES &&
    cards.every(card => card.length >= MIN_PIECES) &&
    isContent(titles, MIN_TITLED_CARDS) &&
    // Where all have their price, one may be bought so.
    !cards.every(card => /\p{Sc}/u.test(card.join(' '))) &&
    !shared.some(isCommand)
  )
}

function textsIn(item: SnapshotElement): readonly string[] {
  // What shows only an icon says by its name what that means.
  const texts = [item, ...elementsIn(item)].flatMap(({ name, content }) =>
    content.length > 0 ? content.filter(part => typeof part === 'string') : name || [],
  )
  return texts.length > 0 ? texts : [labelOf(item)]
}

/** "Delete account" beside a heading that says the same. */
function isCommand(text: string): boolean {
  const label = normalizeLabel(text)
  const isShort = label.split(' ').length < MIN_WORDS
  return isShort && (DECIDES(label) || VOCABULARY.some(([, announces]) => announces(label)))
}

function isContent(names: readonly string[], minTitled = 1 / 2): boolean {
  const titles = names.filter(name => isLong(wordsIn(name)) && !GRAVE(name))
  if (titles.length < names.length * minTitled) return false
  const shared = [...countEach(names.map(wordsIn))].filter(([, count]) => count * 2 > names.length)
  return shared.every(([word]) => !mayCommand(word))
}

function isLong(words: readonly string[]): boolean {
  const isWithoutBlanks = words.some(word => WITHOUT_BLANKS.test(word))
  return words.length >= (isWithoutBlanks ? MIN_WORDS_WITHOUT_BLANKS : MIN_WORDS)
}

function wordsIn(name: string): readonly string[] {
  const segments = [...WORDS.segment(name.toLowerCase())]
  return segments.filter(({ isWordLike }) => isWordLike).map(({ segment }) => segment)
}

/** Mails of one week share their month. */
function mayCommand(word: string): boolean {
  const isWord = word.length >= (WITHOUT_BLANKS.test(word) ? 2 : 4)
  return (isWord && !isDateWord(word)) || GRAVE(word)
}

/** How an element is reached from the one around it: the third cell, say. */
interface Step {
  readonly role: string
  readonly nth: number
}

function stepTo(element: SnapshotElement, parent: SnapshotElement): Step {
  const alike = partsIn(parent).filter(({ role }) => role === element.role)
  return { role: element.role, nth: alike.indexOf(element) }
}

function reach(from: SnapshotElement, path: readonly Step[]): SnapshotElement | undefined {
  return path.reduce<SnapshotElement | undefined>((found, { role, nth }) => {
    return found && partsIn(found).filter(part => part.role === role)[nth]
  }, from)
}
