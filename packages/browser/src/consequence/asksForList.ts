import { deedsOf } from './commands.ts'
import { isSetOn, isSorting, type Parameter, wordsOf } from './linkAddress.ts'
import type { RequestSaying } from './toldCommands.ts'

/**
 * Whether a form asks for a list: it ticks the columns that are to be shown, and tells by which of them to sort, or leaves most of
 * what could narrow them down empty: "show_date=Y&show_name=Y&show_sum=Y&sort=date".
 */
export function asksForList({ brought, writing, isForm, isAboutOne }: RequestSaying): boolean {
  if (!isForm || isAboutOne || writing.length > 0) return false
  const columns = columnsIn(brought)
  if (columns.length < MIN_COLUMNS) return false
  const sorts = (each: Parameter) => isSorting(each) && columns.includes(each[1] ?? '')
  const isListing = ([, value = '']: Parameter) => value.includes('_') && lists(value)
  const isLeftEmpty = ([name, value]: Parameter) => value === '' && columns.includes(name)
  return brought.some(sorts) || (brought.some(isListing) && brought.filter(isLeftEmpty).length >= MIN_EMPTY)
}

const MIN_COLUMNS = 3
const MIN_EMPTY = 2

/** What most of the ticked boxes are called behind the word that all of them begin with. */
function columnsIn(parameters: readonly Parameter[]): readonly string[] {
  const columns = new Map<string, readonly string[]>()
  for (const each of parameters.filter(isSetOn)) {
    const [, kind = '', column = ''] = /^([a-z]+)_([a-z_]+)$/.exec(each[0]) ?? []
    if (column) columns.set(kind, [...(columns.get(kind) ?? []), column])
  }
  return [...columns.values()].toSorted((a, b) => b.length - a.length)[0] ?? []
}

/** "list_members" */
function lists(command: string): boolean {
  return deedsOf(wordsOf(command)[0] ?? '').some(({ sent }) => sent === 'lists')
}
