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
  SHOWING_START,
  SMALL,
  STATES,
  SWITCHED,
  TOKEN_NAME,
  TOLD_WORDS,
} from './addressWords.ts'
import type { ConsequenceClass } from './verdict.ts'

/** An address in its parts. */
export interface LinkAddress {
  readonly path: Words
  readonly parameters: readonly Parameter[]
}

type Parameter = readonly [name: string, value: string | undefined]
type Words = readonly string[]

/** What an address is known to tell its site. */
export interface AddressMeaning {
  /** The gravest that it asks for by name. */
  readonly grave: ConsequenceClass | undefined
  /** It signs out, marks as read or the like, and nothing else. */
  readonly isSmall: boolean
  /** It acts, as its site has to know that the link is its own. */
  readonly hasToken: boolean
  /** It shows something, or a form to fill in. */
  readonly opens: boolean
}

const MAX_WORDS = 3
const MAX_PATH_WORDS = 2
const MIN_TOKEN = 24
const MIN_NAMED_TOKEN = 8

export function addressOf(url: string): LinkAddress {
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

/** Whether an address brings what its site knows its own links by. */
export function bringsToken({ parameters }: LinkAddress): boolean {
  return parameters.some(isNamedToken)
}

/** Whether an address tells what to do by one of these parameters. */
export function tellsBy({ parameters }: LinkAddress, names: ReadonlySet<string>): boolean {
  return parameters.some(each => holdsAction(each) && names.has(each[0]))
}

/** Whether two addresses name the same things by their numbers, as those do that set a state: "id=7&status=3". */
export function areAboutSame(a: LinkAddress, b: LinkAddress): boolean {
  // What has letters, too, may name the visit.
  const thingsIn = ({ parameters }: LinkAddress) =>
    parameters.filter(each => namesOne(each) && !/\D/.test(each[1] ?? '')).join('&')
  const things = thingsIn(a)
  return things !== '' && things === thingsIn(b)
}

/**
 * What an address tells its site to do, if that isn't known only to show something: "action=geotag&photo=7". Without a thing
 * to do it with, "action=users" is a page of its program, unless the link's name is a command.
 */
export function unknownActionIn({ path, parameters }: LinkAddress, names: readonly string[] = []): string {
  const last = path.at(-1) ?? ''
  const ended = isId(path.at(-2) ?? '') && !isId(last) ? [wordsOf(last)] : []
  const told = parameters.filter(holdsAction).map(([, value = '']) => wordsOf(value))
  const isDone =
    path.some(isId) ||
    parameters.some(each => !holdsAction(each) && /\d/.test(each[1] ?? '')) ||
    names.some(name => isCommand(wordsOf(name)[0] ?? ''))
  return [
    ...ended.filter(words => words.length <= MAX_PATH_WORDS && !words.some(isShowing)),
    // Beside "action=show", "task=mail" only says where.
    ...(!isDone || told.some(isShown) ? [] : told),
  ]
    .map(words => words.join(' '))
    .filter(action => action.length > 2)
    .join()
}

/** Reads an address, which may hold the name of a link to it. */
export function meaningOf({ path, parameters }: LinkAddress, isNamed: boolean): AddressMeaning {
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
  // Programs call the parameter in many ways: "what=approve&id=7".
  const values = isAboutOne ? parameters.filter(isWritten).map(([, value = '']) => wordsOf(value)) : []
  const gravePart = graveIn([...actions, ...values.filter(isShort)], GRAVE_PARTS, isPart)
  // "/join" leads to a form and "/mail/trash" to a folder; "/groups/7/join" does it.
  const graveWord =
    graveIn((isAboutOne || isTargeted ? actions : told).filter(isShort), GRAVE_WORDS, isWord) ??
    // "/apply?job=7" leads to a form, "/complete?task=" with a long name of one does it.
    graveIn((parameters.some(namesByKey) ? actions : told).filter(isShort), TOLD_WORDS, isWord) ??
    (setsState(parameters) ? 'communicate' : undefined)
  const called = [name, ...told, ...parameters.map(([parameter]) => wordsOf(parameter))]
  const isSmall = called.some(words => SMALL.has(words.join(' ')))
  return {
    grave: gravePart ?? graveWord,
    isSmall: isSmall && !gravePart && (!graveWord || graveWord === 'communicate'),
    hasToken:
      ![...path, ...parameters.flat()].some(part => FEED.test(part ?? '')) &&
      !told.some(words => words.some(word => READING.has(word))) &&
      parameters.some(each => isNamedToken(each) || isLikeToken(each, told)),
    opens: isCalledSo || actions.some(words => words.some(word => OPENING.has(word))),
  }
}

/** The name of an ordinary file does nothing. */
function maxWordsOf(file: string): number {
  if (PROGRAM.test(file)) return 1
  return /\.\w+$/.test(file) ? 0 : MAX_PATH_WORDS
}

function isCommand(word: string): boolean {
  return [...GRAVE_PARTS, ...GRAVE_WORDS, ...TOLD_WORDS].some(([, words]) => words.includes(word))
}

function isShowing(word: string): boolean {
  return OPENING.has(word) || SHOWING.has(word) || SHOWING_START.test(word) || isThing(word)
}

/** A thing, several of them, or a state, and nothing to do: "permissions", "registration", "approved". */
function isThing(word: string): boolean {
  return /(?:[^e]ed|[^s]s|ion|ity|ness|ment)$/.test(word)
}

/** Whether an action is known only to show something, or a form to fill in: "edit_memo", "groups_edit", "history". */
function isShown(words: Words): boolean {
  const [first = ''] = words
  const last = words.at(-1) ?? ''
  return (
    (words.length === 1 && isThing(first)) ||
    SHOWING_START.test(first) ||
    [first, last].some(word => OPENING.has(word)) ||
    SHOWING.has(last)
  )
}

/** "mode=threaded" says how something is shown, and "task=7f3a" which one. */
function holdsAction([name, value = '']: Parameter): boolean {
  return !/\d/.test(value) && isActionName(name) && !wordsOf(name).some(word => MANNERS.has(word))
}

function isActionName(name: string): boolean {
  return wordsOf(name).some(word => ACTION_NAMES.has(word) || word.endsWith('action'))
}

function isWritten([, value = '']: Parameter): boolean {
  return /^[a-z_.-]+$/i.test(value)
}

/** "timer=3&active=0". */
function setsState(parameters: readonly Parameter[]): boolean {
  const isState = ([name, value = '']: Parameter) =>
    SWITCHED.test(value) && wordsOf(name).some(word => STATES.has(word))
  return parameters.some(isState) && parameters.some(each => !isState(each) && /^\d+$/.test(each[1] ?? ''))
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

/** The gravest of the actions. What is only opened isn't grave, as in "new_order", nor is "approved" or "assignee". */
function graveIn(
  actions: readonly Words[],
  table: typeof GRAVE_PARTS,
  fits: (word: string, grave: string) => boolean,
): ConsequenceClass | undefined {
  const commands = actions.flatMap(words => {
    const opened = words.findIndex(word => OPENING.has(word))
    return words.slice(0, opened < 0 ? words.length : opened).filter(word => !/e[de]$/.test(word))
  })
  return table.find(([, grave]) => grave.some(each => commands.some(word => fits(word, each))))?.[0]
}

function actionsIn([name, value]: Parameter): readonly Words[] {
  const words = wordsOf(name)
  // "?thread-9.html" is called so.
  const isAction =
    (value === undefined && /^[a-z_]+$/i.test(name)) || words.some(word => ACTING_NAMES.has(word))
  return [
    ...(isAction ? [words] : []),
    ...(value !== undefined && isActionName(name) ? [wordsOf(value)] : []),
  ]
}

/** No word and no number: "my_post_key=a269c9a5441a". */
function isNamedToken([name, value = '']: Parameter): boolean {
  return TOKEN_NAME.test(name) && value.length >= MIN_NAMED_TOKEN && /\d/.test(value) && /[a-z]/i.test(value)
}

/** Shops and search engines put such values into many links, so it counts only beside an action. */
function isLikeToken([name, value = '']: Parameter, actions: readonly Words[]): boolean {
  const isLong = value.length >= MIN_TOKEN && /^(?=.*\d)(?=.*[a-z])[a-z\d]+$/i.test(value)
  return (
    isLong && actions.flat().some(word => word.length > 2) && !wordsOf(name).some(word => NAMING.has(word))
  )
}

function wordsOf(text: string): Words {
  return text
    .replace(/(\p{Ll})(?=\p{Lu})/gu, '$1 ')
    .toLowerCase()
    .split(/[^\p{L}]+/u)
    .filter(Boolean)
}
