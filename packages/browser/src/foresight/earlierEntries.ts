import type { ApprovalDetail } from '@velmora/core/types'
import { takesText } from '../consequence/fields.ts'
import { decoded } from '../session/addresses.ts'
import type { KnownEntry } from '../session/Entries.ts'
import type { PageReading } from '../session/PageReading.ts'
import { rowAround } from '../session/rows.ts'
import { BETWEEN, rowText } from '../session/rowText.ts'
import { carriedBy, givesValue, isShort, standsIn } from '../trial/carriedBy.ts'
import type { SentRequest } from '../trial/SentRequest.ts'
import { aside, detail } from './detail.ts'
import { MAX_LABEL } from './fieldName.ts'
import { EMPTIED, insteadOf, isInvitation } from './insteadOf.ts'
import { sentBoxes } from './sentBoxes.ts'
import { amountIn } from './sums.ts'

/** Such lines aren't about what the step itself sends. */
export const EARLIER = 'Entered before'

export interface Origins {
  /** What the field is called that something was chosen in, where it has no name itself. */
  readonly nameOf?: (entry: KnownEntry) => string
  /** The thing that an entry was made for, where a dialog had been opened for one. */
  readonly thingOf?: (entry: KnownEntry) => string
  /** Whether it was made in a part of the page that has nothing to do with the button. */
  readonly isOfOther?: (entry: KnownEntry) => boolean
  /** Whether it was made in a dialog that led to the button. */
  readonly isOnWay?: (entry: KnownEntry) => boolean
  /** Whether its field stands nearer to another button, such as "Add note". */
  readonly hasOwnButton?: (entry: KnownEntry) => boolean
}

/**
 * What was entered or chosen on the way to a button, and isn't told yet. It stays on the cards until it has gone out. Many a
 * cell of a table is a field only while one writes in it, and the steps of a form show one after the other.
 */
export function earlierEntries(
  entries: readonly KnownEntry[],
  { elements }: Pick<PageReading, 'elements'>,
  told: readonly ApprovalDetail[],
  {
    nameOf = () => '',
    thingOf = () => '',
    isOfOther = () => false,
    isOnWay = () => false,
    hasOwnButton = () => false,
  }: Origins = {},
): readonly ApprovalDetail[] {
  const lines = told.flatMap(({ value }) => [value, ...value.split('\n')])
  const isTold = ({ label, value: typed, shownAs: value = typed, box }: KnownEntry) => {
    const row = box && rowAround(box)
    // What it selects is told by itself.
    if (box) return row !== undefined && lines.includes(rowText(row, box))
    // A single digit may count something else.
    const about = label && value.length < MIN_TELLING ? lines.filter(line => line.includes(label)) : lines
    return isAmong([...about, ...about.flatMap(line => line.split(/ · |, |: /))], value)
  }
  // What was refused may have been entered once more.
  const isAnew = ({ refusedAt, label, value }: KnownEntry) =>
    refusedAt !== undefined &&
    entries.some(each => each.refusedAt === undefined && each.label === label && each.value === value)
  const left = entries.filter(entry => !isTold(entry) && !isAnew(entry))
  // What still stands in a field elsewhere on the page has mostly nothing to do with the button, and neither has a tick or a
  // choice that the user refused in a form which has closed since.
  const isRefusedThere = (entry: KnownEntry) => entry.refusedAt !== undefined && hasOwnButton(entry)
  const isBeside = (entry: KnownEntry) =>
    entry.isForView === true ||
    (!entry.isPassed &&
      (elements.has(entry.ref)
        ? !(isTakenIn(entry, { elements }) && !isRefusedThere(entry)) && !(entry.isChoice && isOnWay(entry))
        : isOfOther(entry))) ||
    (entry.answer === 'no' && entry.refusedAt === undefined)
  const tell = (some: readonly KnownEntry[]) => {
    const things = new Map(some.map(entry => [entry, thingOf(entry)]))
    const said = [...new Set(things.values())].flatMap(thing => {
      const made = some.filter(entry => things.get(entry) === thing)
      const own = linesOf(made.map(entry => ({ ...entry, label: entry.label || nameOf(entry) })))
      return thing && !lines.some(line => line.includes(thing))
        ? own.map(line => thing + BETWEEN + line)
        : own
    })
    return detail(EARLIER, said.join('\n'))
  }
  return [...tell(left.filter(entry => !isBeside(entry))), ...aside(tell(left.filter(isBeside)))]
}

/**
 * A card without what the user has refused on another part of the page, and what goes out now doesn't hold: the page would have
 * sent it in the same words as before.
 */
export function withoutKeptBack(
  card: readonly ApprovalDetail[],
  entries: readonly KnownEntry[],
  requests: readonly SentRequest[],
): readonly ApprovalDetail[] {
  // Of a long one, only the beginning and the end are known.
  if (requests.length === 0 || requests.some(({ rest }) => rest)) return card
  const sent = new Set(requests.flatMap(request => carriedBy(request, entries)).map(({ value }) => value))
  // Many a program counts in cents.
  const isCounted = ({ value }: KnownEntry) =>
    amountIn(value) !== null && requests.some(({ body }) => body.includes(value.replace(/\D/g, '')))
  const isEmpty = requests.every(({ url, body }) => body === '' && !url.includes('?'))
  // Who reads it on a later card and agrees to that hasn't asked for it. Of a tick or a choice, no request tells whether it goes
  // along, unless that says nothing at all.
  const isKeptBack = ({ answer, refusedAt, isChoice, box }: KnownEntry) =>
    refusedAt !== undefined || (answer === 'no' && (isEmpty || !(isChoice || box)))
  const keptBack = entries.filter(entry => isKeptBack(entry) && !sent.has(entry.value) && !isCounted(entry))
  // A field without a name is called by what stands around it.
  const unnamed = keptBack.filter(({ label, isChoice, box }) => !label && !isChoice && !box)
  const lines = [...linesOf(keptBack), ...unnamed.map(entry => `: ${withReplaced(entry)}`)]
  return card.flatMap(each => {
    const value = each.label === EARLIER ? lines.reduce(withoutLine, each.value) : each.value
    return value ? [{ ...each, value }] : []
  })
}

/**
 * A card that shows at once what goes out now, also where that was entered in another part of the page. A button that saves may
 * first have the old thing deleted, and send the new one after that.
 */
export function withSentShown(
  card: readonly ApprovalDetail[],
  entries: readonly KnownEntry[],
  requests: readonly SentRequest[],
  isSaving = false,
): readonly ApprovalDetail[] {
  const isAside = ({ label, folds }: ApprovalDetail) => label === EARLIER && folds === true
  const lines = card.filter(isAside).flatMap(({ value }) => value.split('\n'))
  const sent = entries.filter(entry => requests.some(request => isSentIn(request, entry)))
  const isYetToCome = isSaving && sent.length === 0 && !requests.some(request => holdsAny(request, card))
  const following = isYetToCome
    ? entries.filter(({ isForView, answer }) => !isForView && answer !== 'no')
    : []
  const own = linesOf([...sent, ...following]).flatMap(text => text.split('\n'))
  // A list without a name of its own is called by what stands above it.
  const isOwn = (line: string) =>
    own.some(each => line === each || [BETWEEN, ': '].some(sign => line.endsWith(sign + each))) ||
    entries.some(entry => requests.some(request => isSentFor(request, entry, line)))
  if (!lines.some(isOwn)) return card
  const others = card.filter(each => !isAside(each))
  const told = others.find(({ label }) => label === EARLIER)
  const shown = [...(told ? [told.value] : []), ...lines.filter(isOwn)]
  return [
    ...others.filter(each => !each.folds && each !== told),
    ...detail(EARLIER, shown.join('\n')),
    ...others.filter(({ folds }) => folds),
    ...aside(detail(EARLIER, lines.filter(line => !isOwn(line)).join('\n'))),
  ]
}

/** Whether a request may hold what a card tells of its form. */
function holdsAny(request: SentRequest, card: readonly ApprovalDetail[]): boolean {
  const texts = card.flatMap(({ value }) => value.split('\n')).filter(({ length }) => length >= MIN_TELLING)
  const body = decoded(request.body).replaceAll('+', ' ')
  return Boolean(request.rest) || texts.some(text => body.includes(text))
}

/** Whether a request surely holds an entry. A short one may stand there by chance, unless what it took the place of is gone. */
function isSentIn(request: SentRequest, entry: KnownEntry): boolean {
  if (!isShort(entry)) return carriedBy(request, [entry]).length > 0
  const { value, before } = entry
  return Boolean(before) && !request.rest && givesValue(request, value) && !givesValue(request, before ?? '')
}

/** Whether a request gives an entry, however short, and names the thing that it was made for as its line does. */
function isSentFor(request: SentRequest, { value }: KnownEntry, line: string): boolean {
  const [thing = ''] = line.split(BETWEEN)
  const given = line.replace(/ \(instead of [^()]*\)$/, '')
  return (
    value !== '' &&
    thing.length >= MIN_PART &&
    given.endsWith(`: ${value}`) &&
    standsIn(request, thing) &&
    // "TRUE" may stand for true.
    [value, value.toLowerCase()].some(text => givesValue(request, text))
  )
}

/** Before it, the line may name the thing that it was entered for. */
function withoutLine(text: string, line: string): string {
  const at = `${text}\n`.indexOf(`${line}\n`)
  if (at < 0) return text
  const start = text.slice(0, at).lastIndexOf('\n') + 1
  return (text.slice(0, start) + text.slice(at + line.length + 1)).trimEnd()
}

/** Whether a tick selected a row that stands in the fields of a form by now, as "Edit" turns it into one. */
export function isFilledIn({ box }: KnownEntry, fields: readonly ApprovalDetail[]): boolean {
  const row = box && rowAround(box)
  const pieces = row ? rowText(row, box).split(BETWEEN) : []
  const telling = pieces.filter(({ length }) => length >= MIN_TELLING)
  const said = telling.filter(piece => fields.some(({ value }) => value.includes(piece)))
  return said.length > 1 && said.length * 2 > telling.length
}

/** Whether the page has made something else of it, such as a tag, and emptied its field for the next. */
export function isTakenIn(
  { ref, value, box }: KnownEntry,
  { elements }: Pick<PageReading, 'elements'>,
): boolean {
  const field = elements.get(ref)
  return !box && value !== '' && field !== undefined && takesText(field) && field.text === ''
}

function linesOf(entries: readonly KnownEntry[]): readonly string[] {
  const boxes = entries.flatMap(({ box }) => box ?? [])
  return [
    ...entries.flatMap(entry => {
      const { label, value: typed, shownAs: value = typed, before, isChoice, box } = entry
      if (box) return []
      if (isChoice && before) return `${before}, now “${value}”`
      return label ? `${label}: ${withReplaced(entry)}` : value
    }),
    ...sentBoxes(boxes, true).map(({ label, value }) => `${label}: ${value}`),
  ]
}

function withReplaced({ value: typed, shownAs: value = typed, before, isForNew }: KnownEntry): string {
  return (value || EMPTIED) + (isForNew ? '' : replacedBy(value, before))
}

/** Where one writes longer texts, a hint may have stood. */
function replacedBy(value: string, before = ''): string {
  const isLine = value.length <= MAX_LABEL && !value.includes('\n')
  return isLine && !isInvitation(before) ? insteadOf(before, value) : ''
}

const MIN_TELLING = 3

/** Shorter ones stand within many a text. */
const MIN_PART = 12

export function isAmong(texts: readonly string[], entry: string): boolean {
  const wanted = withOneBlank(entry)
  const amount = amountIn(wanted)
  return (
    texts.some(text => withOneBlank(text) === wanted || (amount !== null && amountIn(text) === amount)) ||
    (wanted.length >= MIN_PART && withOneBlank(texts.join(' ')).includes(wanted))
  )
}

function withOneBlank(text: string): string {
  return text.replace(/[\s,;]+/g, ' ').trim()
}
