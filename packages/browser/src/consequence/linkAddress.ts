import { decoded } from '../session/addresses.ts'
import {
  ACTING_NAMES,
  ACTION_NAMES,
  FEED,
  GRAVE_PARTS,
  GRAVE_WORDS,
  MANNERS,
  NAMING,
  OPENING,
  PROGRAM,
  READING,
  SHOWING,
  SHOWING_END,
  SHOWING_START,
  SMALL,
  TOKEN_NAME,
  TOLD_WORDS,
} from './addressWords.ts'
import type { ConsequenceClass } from './verdict.ts'

/** What an address tells its site to do. */
export interface LinkAddress {
  /** The gravest that it asks for by name. */
  readonly grave: ConsequenceClass | undefined
  /** It does so by a word that also opens a form, as "move" does. */
  readonly isVague: boolean
  /** It signs out, marks as read or the like, and nothing else. */
  readonly isSmall: boolean
  /** It acts, as its site has to know that the link is its own. */
  readonly hasToken: boolean
  /** It shows something, or a form to fill in. */
  readonly opens: boolean
  /** It does something with one thing, and isn't known only to show it. */
  readonly isUnknown: boolean
}

/** Whether an address brings what its site knows its own links by. */
export function bringsToken(url: string): boolean {
  return (
    !FEED.test(url) &&
    partsOf(url).parameters.some(([name, value = '']) => TOKEN_NAME.test(name) && value !== '')
  )
}

/** The names of the parameters by which an address tells what to do. */
export function actionNamesIn(url: string): readonly string[] {
  return partsOf(url)
    .parameters.filter(each => actionsIn(each).length > 0)
    .map(([name]) => name)
}

/** Whether two addresses name the same thing by its number, as those do that set its state: "id=7&status=3". */
export function areAboutOne(a: string, b: string): boolean {
  // What has letters, too, may name the visit.
  const thingsIn = (url: string) =>
    partsOf(url).parameters.filter(each => namesOne(each) && !/\D/.test(each[1] ?? ''))
  const things = thingsIn(a).map(String)
  return thingsIn(b).some(each => things.includes(String(each)))
}

type Parameter = readonly [name: string, value: string | undefined]
type Words = readonly string[]

const MAX_WORDS = 3
const MAX_PATH_WORDS = 2
const MIN_TOKEN = 24

/** Reads an address, which may hold the name of a link to it. */
export function readLinkAddress(url: string, isNamed: boolean): LinkAddress {
  const { path, parameters } = partsOf(url)
  const file = path.findLast(part => !isId(part)) ?? ''
  const isAboutOne = path.some(isId) || parameters.some(namesOne)
  // "/files/delete-me/7" is called so, "/files/delete_file/7" does it.
  const isCalledSo = isNamed && !(isAboutOne && file.includes('_'))
  const name = wordsOf(file.replace(/\.\w+$/, ''))
  const ended = isCalledSo || name.length > maxWordsOf(file) ? [] : [name]
  const told = parameters.flatMap(actionsIn)
  const actions = [...ended, ...told]
  // "/clear-cache" may explain it, "/clear-cache?type=main" does it.
  const isTargeted = name.length > 1 && parameters.length > 0

  const isPart = (word: string, part: string) => word.includes(part)
  const isWord = (word: string, grave: string) => word === grave
  const isShort = ({ length }: Words) => length <= MAX_WORDS
  const gravePart = graveIn(actions, GRAVE_PARTS, isPart)
  // "/join" leads to a form and "/mail/trash" to a folder; "/groups/7/join" does it.
  const graveWord =
    graveIn((isAboutOne || isTargeted ? actions : told).filter(isShort), GRAVE_WORDS, isWord) ??
    // "/apply?job=7" leads to a form, "/complete?task=" with a long name of one does it.
    graveIn((parameters.some(namesByKey) ? actions : told).filter(isShort), TOLD_WORDS, isWord)
  const called = [name, ...told, ...parameters.map(([parameter]) => wordsOf(parameter))]
  const isSmall = called.some(words => SMALL.has(words.join(' ')))
  return {
    grave: gravePart ?? graveWord,
    isVague: !gravePart && graveWord === 'communicate',
    isSmall: isSmall && !gravePart && (!graveWord || graveWord === 'communicate'),
    hasToken: !FEED.test(url) && !told.some(isIn(READING)) && parameters.some(each => isToken(each, told)),
    opens: isCalledSo || actions.some(isIn(OPENING)),
    isUnknown: [
      ...(isId(path.at(-2) ?? '') ? ended.filter(words => !words.some(isShowing)) : []),
      // Beside "action=show", "task=mail" only says where.
      ...(told.some(isShown) ? [] : parameters.filter(tellsDeed).flatMap(actionsIn)),
    ].some(words => words.join('').length > 1),
  }
}

/** The name of an ordinary file does nothing. */
function maxWordsOf(file: string): number {
  if (PROGRAM.test(file)) return 1
  return /\.\w+$/.test(file) ? 0 : MAX_PATH_WORDS
}

function isIn(list: ReadonlySet<string>): (words: Words) => boolean {
  return words => words.some(word => list.has(word))
}

function isShowing(word: string): boolean {
  return OPENING.has(word) || SHOWING.has(word) || SHOWING_START.test(word) || /(?:[^e]ed|[^s]s)$/.test(word)
}

/** Whether an action is known only to show something, or a form to fill in: "edit_memo", "groups_edit", "history". */
function isShown(words: Words): boolean {
  const [first = ''] = words
  return (
    OPENING.has(first) ||
    SHOWING_START.test(first) ||
    SHOWING_END.test(words.at(-1) ?? '') ||
    words.every(word => OPENING.has(word) || SHOWING.has(word))
  )
}

/** "mode=threaded" says how something is shown, and "task=7f3a" which one. */
function tellsDeed([name, value = '']: Parameter): boolean {
  return !/\d/.test(value) && !wordsOf(name).some(word => MANNERS.has(word))
}

function namesByKey([, value = '']: Parameter): boolean {
  return /^(?=.*\d)(?=.*[a-z])[\w-]{16,}$/i.test(value)
}

function namesOne([name, value = '']: Parameter): boolean {
  return /ids?\W*$/i.test(name) && isId(value)
}

/** A number, or what else a site calls its things by. */
function isId(part: string): boolean {
  return /^\d+$|^(?=\D*\d)[\da-z]{8,}$|^[\da-f]{8}-[\da-f-]{27}$/i.test(part)
}

/** The gravest of the actions. What is only opened isn't grave, as in "new_order", nor is a state such as "approved". */
function graveIn(
  actions: readonly Words[],
  table: typeof GRAVE_PARTS,
  fits: (word: string, grave: string) => boolean,
): ConsequenceClass | undefined {
  const commands = actions.flatMap(words => {
    const opened = words.findIndex(word => OPENING.has(word))
    return words.slice(0, opened < 0 ? words.length : opened).filter(word => !word.endsWith('ed'))
  })
  return table.find(([, grave]) => grave.some(each => commands.some(word => fits(word, each))))?.[0]
}

function actionsIn([name, value]: Parameter): readonly Words[] {
  const words = wordsOf(name)
  // "?thread-9.html" is called so.
  const isAction =
    (value === undefined && /^[a-z_]+$/i.test(name)) || words.some(word => ACTING_NAMES.has(word))
  const holdsAction =
    value !== undefined && words.some(word => ACTION_NAMES.has(word) || word.endsWith('action'))
  return [...(isAction ? [words] : []), ...(holdsAction ? [wordsOf(value)] : [])]
}

/** What only looks like a token, as shops and search engines put into many links, counts beside an action. */
function isToken([name, value = '']: Parameter, actions: readonly Words[]): boolean {
  if (TOKEN_NAME.test(name)) return value !== ''
  const isLong = value.length >= MIN_TOKEN && /^(?=.*\d)(?=.*[a-z])[a-z\d]+$/i.test(value)
  return (
    isLong && actions.flat().some(word => word.length > 2) && !wordsOf(name).some(word => NAMING.has(word))
  )
}

function partsOf(url: string): { readonly path: Words; readonly parameters: readonly Parameter[] } {
  const base = 'https://page.invalid'
  if (!URL.canParse(url, base)) return { path: [], parameters: [] }
  const { pathname, search } = new URL(url, base)
  const parameters = search.split(/[?&;]/).filter(Boolean)
  return {
    path: pathname.split('/').filter(Boolean).map(decoded),
    parameters: parameters.map(parameter => {
      const [name = '', ...value] = parameter.split('=')
      return [decoded(name), value.length > 0 ? decoded(value.join('=')) : undefined]
    }),
  }
}

function wordsOf(text: string): Words {
  return text
    .replace(/(\p{Ll})(?=\p{Lu})/gu, '$1 ')
    .toLowerCase()
    .split(/[^\p{L}]+/u)
    .filter(Boolean)
}
