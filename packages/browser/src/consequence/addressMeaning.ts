import { adds, beginsToShow, type Deed, deedsOf } from './commands.ts'
import {
  holdsAction,
  isAboutOne,
  isAboutThing,
  isActionName,
  isFile,
  isId,
  isToken,
  type LinkAddress,
  type Parameter,
  PROGRAM,
  type Words,
  wordsOf,
} from './linkAddress.ts'
import { showsRows } from './queries.ts'
import { type ConsequenceVerdict, mostSevere, verdictOf } from './verdict.ts'

/** What an address is known to tell its site. */
export interface AddressMeaning {
  /** The gravest that it asks for by name. */
  readonly grave: ConsequenceVerdict | undefined
  /** It signs out, marks as read or the like, and nothing else. */
  readonly isSmall: boolean
  /** It acts, as its site has to know that the link is its own. */
  readonly hasToken: boolean
  /** It shows something, or a form to fill in. */
  readonly opens: boolean
}

const MAX_WORDS = 3
const MAX_PATH_WORDS = 2
const MAX_PARTS = 10
const FEED = /\b(?:rss|atom|feed|ics|ical)\b/i

/** Reads an address, which may hold the name of a link to it. */
export function meaningOf(address: LinkAddress, isNamed: boolean): AddressMeaning {
  const { path, parameters } = address
  const file = path.findLast(part => !isId(part)) ?? ''
  const name = wordsOf(file.replace(/\.\w+$/, ''))
  // "/files/delete-me/7" is called so, "/files/delete_file/7" and "/files/7/delete-file" do it.
  const isCommanded = endsInCommand(path)
  const isCalledSo = isNamed && !isCommanded && !(isAboutOne(address) && file.includes('_'))
  const isEnded = isCommanded || (!isCalledSo && name.length <= maxWordsOf(file))
  // Alone, the program's own page says nothing of what its code makes of a press.
  const isStart = parameters.length === 0 && /^index\.\w+$/.test(file)
  // "/app/installations" shows them.
  const ended = isEnded && !isStart && !name.every(isThing) ? [name] : []
  const commands = parameters.filter(([name]) => isActionName(name)).map(([, value = '']) => value)
  // Above a list with ticks, nothing was chosen to be done.
  const isIdle = commands.length > 0 && commands.every(value => value === '-1')
  // "action=approve&delete_comments[]=7" approves what could also be deleted; "action=save&delete_images[]=7" does both.
  const isSaid = isIdle || commands.flatMap(wordsOf).some(word => does(word, 'does'))
  const told = parameters
    .filter(each => (!isSaid || !/\[\d*\]$/.test(each[0])) && !isOneOfRights(each, parameters))
    .flatMap(actionsIn)
  const gravePart = gravePartIn(address, [...ended, ...told])
  const graveWord = graveWordIn(address, ended, told)
  const called = [name, ...told, ...parameters.map(([parameter]) => wordsOf(parameter))]
  // "add_favorite=1"
  const isLittle = (words: readonly string[]) => does(words.join(' '), 'does little')
  const isSmall = called.some(words => isLittle(words) || isLittle(words.filter(word => !adds(word))))
  return {
    grave: gravest([gravePart, graveWord]) ?? (switchesOne(path) ? verdictOf('communicate') : undefined),
    isSmall: isSmall && !gravePart && (!graveWord || graveWord.cls === 'communicate'),
    hasToken:
      !isIdle &&
      // Some sign the command, so that nobody else can give it.
      !showsRows(address) &&
      ![...path, ...parameters.flat()].some(part => FEED.test(part ?? '')) &&
      !told.some(words => words.some(word => does(word, 'opens'))) &&
      parameters.some(isToken),
    opens: isCalledSo || [...ended, ...told].some(words => words.some(opens)),
  }
}

/** "/door/open", "/lamp/turn_off" and "/on", but "/tickets/open" lists those that are. */
export function switchesOne(path: Words): boolean {
  const [thing = '', end = ''] = [path.at(-2), path.at(-1)]
  const words = wordsOf(end)
  const isSwitch = SWITCHES.test(words.at(-1) ?? '') && words.slice(0, -1).every(word => word === 'turn')
  if (!isSwitch || /[^a-z_-]/i.test(end)) return false
  return thing === '' ? ALONE.test(words.at(-1) ?? '') : !isThing(wordsOf(thing).at(-1) ?? 's')
}

const SWITCHES =
  /^(?:on|off|toggle|open|close|up|down|left|right|arm|disarm|trigger|unlock|stop|reboot|restart)$/
const ALONE = /^(?:on|off|toggle)$/

function gravePartIn(address: LinkAddress, actions: readonly Words[]): ConsequenceVerdict | undefined {
  const { path, parameters } = address
  // Programs call the parameter in many ways: "what=approve&id=7".
  const values = isAboutOne(address)
    ? parameters.filter(isWritten).map(([, value = '']) => wordsOf(value))
    : []
  const above = wordsOf(path.at(-2) ?? '')
  return (
    graveIn([...actions, ...values.filter(isShort)], 'does') ??
    // "/delete/garden-party". What stands below "/install" explains it.
    (above.length === 1 && !above.some(isThing) && graveIn([above], 'does')?.cls === 'delete'
      ? verdictOf('delete')
      : undefined)
  )
}

function graveWordIn(
  address: LinkAddress,
  ended: readonly Words[],
  told: readonly Words[],
): ConsequenceVerdict | undefined {
  const { path, parameters } = address
  const isLong = ended.some(words => words.length > 1)
  // "/join" leads to a form, "/mail/trash" to a folder, and "/clear-cache" may explain it. "/groups/7/join" and
  // "/clear-cache?type=main" do it.
  const isDone = isAboutOne(address) || (isLong && parameters.length > 0)
  const grave = graveIn([...(isDone ? ended : []), ...told].filter(isShort), 'does to one')
  // "action=order" is a page of its program, and "/jobs/7/apply" leads to a form; "action=order&id=7" does it.
  if (grave || !isAboutThing(address)) return grave
  return graveIn([...(isLong && endsInCommand(path) ? ended : []), ...told].filter(isShort), 'does if told')
}

function isShort({ length }: Words): boolean {
  return length <= MAX_WORDS
}

/** The name of an ordinary file does nothing. */
function maxWordsOf(file: string): number {
  if (PROGRAM.test(file)) return 1
  return isFile(file) ? 0 : MAX_PATH_WORDS
}

/** What an address tells its site to do, if that isn't known only to show something: "action=geotag". */
export function unknownActionIn(address: LinkAddress, actionPlaces: ReadonlySet<string>): string {
  const { path, parameters } = address
  const last = path.at(-1) ?? ''
  // "/bookings/3/change" leads to a form for that.
  const isForm = (words: Words) => last === 'change' && words.join() === last
  const isPart = isFile(last) || isForm([last]) || does(wordsOf(last).at(-1) ?? '', 'shows a part')
  const ended = followsThing(path) && !isId(last) && !isPart ? [wordsOf(last)] : []
  const told = parameters
    .filter(holdsAction)
    .map(([, value = '']) => (/\d/.test(value) ? ['number', value] : wordsOf(value)))
  return [
    ...ended.filter(words => words.length <= MAX_PATH_WORDS && !words.some(isShowing)),
    // Beside "action=show", "task=mail" only says where.
    ...(told.some(isShown) ? [] : told),
    ...wordPlaces(address)
      .filter(([place, words]) => actionPlaces.has(place) && !isForm(words))
      .filter(([, words]) => !isKnownAction(words) && !words.some(isShowing))
      .map(([, words]) => words),
  ]
    .map(words => words.join(' '))
    .filter(action => action.length > 2)
    .join()
}

/**
 * What stands around the known actions of a page's addresses, as around "edit" in "/quotes/edit/7". "active" may be one of the
 * columns of a table: "?field=active", "?field=wage" and "?field=name".
 */
export function knownActionPlaces(addresses: readonly LinkAddress[]): ReadonlySet<string> {
  const [known, others] = [new Map<string, Set<string>>(), new Map<string, Set<string>>()]
  for (const [place, words] of addresses.flatMap(wordPlaces)) {
    const found = isKnownAction(words) ? known : others
    found.set(place, (found.get(place) ?? new Set()).add(words.join(' ')))
  }
  return new Set(
    [...known].filter(([place, { size }]) => size >= (others.get(place)?.size ?? 0)).map(([place]) => place),
  )
}

function isKnownAction([first = '']: Words): boolean {
  return opens(first) || isCommandWord(first)
}

/** The words of an address, each with what stands around them. */
function wordPlaces({ path, parameters }: LinkAddress): readonly (readonly [place: string, words: Words])[] {
  const parts = [...path.map(part => part.replace(PROGRAM, '')), ...parameters.map(([, value = '']) => value)]
  if (parts.length < 2 || parts.length > MAX_PARTS) return []
  const names = parameters.map(([name]) => name).join()
  return parts
    .map((part, index) => [`${names} ${parts.with(index, '*').join('/')}`, wordsOf(part)] as const)
    .filter(([, words], index) => {
      const isTitle = followsDate(parts.slice(0, index))
      return words.length > 0 && isShort(words) && !isTitle && !/[\d.]/.test(parts[index] ?? '')
    })
}

function endsInCommand(path: Words): boolean {
  const words = wordsOf(path.at(-1) ?? '')
  return followsThing(path) && words.length <= MAX_WORDS && isCommandWord(words[0] ?? '')
}

/** Whether the end of a path stands after a thing. */
function followsThing(path: Words): boolean {
  return isId(path.at(-2) ?? '') && !followsDate(path.slice(0, -1))
}

/** After a date, as in "/2026/12/31/buy-local/", stands a title. */
function followsDate(path: Words): boolean {
  return isId(path.at(-1) ?? '') && isId(path.at(-2) ?? '')
}

/** Whether a word is a command, also in the name of a link. */
export function isCommandWord(word: string): boolean {
  return deedsOf(word).some(({ asLink }) => asLink.startsWith('does') && asLink !== 'does little')
}

/** Whether a command also names a folder, where it isn't told what to work on. */
export function namesAlone(word: string): boolean {
  return does(word, 'does to one')
}

/** Whether a command also names what it leads to: "Archive" or "Report", where nothing stands beside it. */
export function isAlsoName(command: string): boolean {
  return deedsOf(command).some(({ cls, byCode }) => cls === 'communicate' && byCode === 'does or names')
}

function does(word: string, asLink: Deed['asLink']): boolean {
  return deedsOf(word).some(deed => deed.asLink === asLink)
}

function opens(word: string): boolean {
  return does(word, 'opens') || adds(word)
}

function isShowing(word: string): boolean {
  return opens(word) || does(word, 'ends in what shows') || beginsToShow(word) || isThing(word)
}

/** Ends a thing, several of them, or a state, and nothing to do: "permissions", "registration", "approved". */
export const THING = /(?:.[^e]ed|[^s]s|ion|ity|ness|[^m]ment)$/

export function isThing(word: string): boolean {
  return THING.test(word)
}

/** Whether an action is known only to show something, or a form to fill in: "edit_memo", "groups_edit", "history". */
function isShown(words: Words): boolean {
  const [first = ''] = words
  const last = words.at(-1) ?? ''
  return (
    (words.length === 1 && isThing(first)) ||
    beginsToShow(first) ||
    [first, last].some(opens) ||
    does(last, 'ends in what shows')
  )
}

function isWritten([, value = '']: Parameter): boolean {
  return /^[a-z_.-]+$/i.test(value)
}

function arranges(words: string): boolean {
  return deedsOf(words).some(({ sent }) => sent === 'arranges')
}

/**
 * The gravest of the actions. What is only opened isn't grave, as in "new_order", nor is "approved", "assignee" or the order of
 * what a menu shows.
 */
function graveIn(actions: readonly Words[], asLink: Deed['asLink']): ConsequenceVerdict | undefined {
  const commands = actions.flatMap(words => {
    const opened = words.findIndex(opens)
    const isDone = (word: string, index: number) =>
      !/e[de]$/.test(word) && !arranges(`${words[index - 1]} ${word}`)
    return words.slice(0, opened < 0 ? words.length : opened).filter(isDone)
  })
  const done = commands.flatMap(deedsOf).filter(deed => deed.asLink === asLink)
  return gravest(done.map(({ cls, isAmbiguous }) => cls && verdictOf(cls, !isAmbiguous)))
}

function gravest(verdicts: readonly (ConsequenceVerdict | undefined)[]): ConsequenceVerdict | undefined {
  const known = verdicts.filter(each => each !== undefined)
  return known.length > 0 ? mostSevere(known) : undefined
}

function actionsIn([name, value]: Parameter): readonly Words[] {
  const words = wordsOf(name)
  // "?thread-9.html" is called so.
  const isTold = (word: string, at: number) =>
    isActingName(word) && !words.slice(0, at).some(each => ONLY_NAMES.test(each))
  // What holds an address says where, such as "url-remove-order".
  const isAction =
    value === undefined ? /^[a-z_]+$/i.test(name) : !/^false$|\?.*=/.test(value) && words.some(isTold)
  return [
    ...(isAction ? [words] : []),
    ...(value !== undefined && isActionName(name) ? [wordsOf(value)] : []),
  ]
}

/** "on_delete" says what is to happen then, and "grants[delete]=1" who may do it. */
const ONLY_NAMES = /^(?:on|can|may|grants?|rights?|permissions?|perms?|privileges?|capabilities|acl)$/

/** As many are no buttons, of which only the pressed one is sent. */
const MIN_RIGHTS = 3

/** "Select_priv=Y", "Insert_priv=Y" and "Delete_priv=Y" say who may do it, and "insert=1", "update=1" and "delete=1" what is noted. */
function isOneOfRights([name, value]: Parameter, parameters: readonly Parameter[]): boolean {
  const [, end, ...more] = wordsOf(name)
  const isDeed = (word: string) => deedsOf(word).some(({ cls }) => cls)
  const isAlike = ([other, its]: Parameter) => {
    const words = wordsOf(other)
    return end ? words.length === 2 && words[1] === end : words.every(isDeed) && its === value
  }
  return more.length === 0 && parameters.filter(isAlike).length >= MIN_RIGHTS
}

/** "deleted=0" filters. */
function isActingName(word: string): boolean {
  return deedsOf(word).some(({ isNamed }) => isNamed) && !isThing(word) && !/e[de]$/.test(word)
}
