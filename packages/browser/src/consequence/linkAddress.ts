import { decoded } from '../session/addresses.ts'
import {
  ACTING_NAMES,
  ACTION_NAMES,
  FEED,
  GRAVE_PARTS,
  GRAVE_WORDS,
  NAMING,
  OPENING,
  PROGRAM,
  READING,
  SHOWING,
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

  const isPart = (word: string, part: string) => word.includes(part)
  const isWord = (word: string, grave: string) => word === grave
  const isShort = ({ length }: Words) => length <= MAX_WORDS
  const gravePart = graveIn(actions, GRAVE_PARTS, isPart)
  // "/join" leads to a form and "/mail/trash" to a folder; "/groups/7/join" does it.
  const graveWord =
    graveIn((isAboutOne ? actions : told).filter(isShort), GRAVE_WORDS, isWord) ??
    graveIn(told.filter(isShort), TOLD_WORDS, isWord)
  const called = [name, ...told, ...parameters.map(([parameter]) => wordsOf(parameter))]
  const isSmall = called.some(words => SMALL.has(words.join(' ')))
  return {
    grave: gravePart ?? graveWord,
    isVague: !gravePart && graveWord === 'communicate',
    isSmall: isSmall && !gravePart && (!graveWord || graveWord === 'communicate'),
    hasToken: !FEED.test(url) && !told.some(isIn(READING)) && parameters.some(each => isToken(each, told)),
    opens: isCalledSo || actions.some(isIn(OPENING)),
    isUnknown: [
      ...(isId(path.at(-2) ?? '') ? ended : []),
      // Beside "action=show", "task=mail" only says where.
      ...(isAboutOne && !told.some(isIn(OPENING)) ? told : []),
    ].some(words => words.join('').length > 1 && !words.some(isShowing)),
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
  const isAction = value === undefined || words.some(word => ACTING_NAMES.has(word))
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
