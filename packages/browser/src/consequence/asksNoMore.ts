import { isOn, type SnapshotElement } from '../session/SnapshotElement.ts'
import { deletesSent, isDeletion, type SentForm } from './deletesSent.ts'
import { labelOf } from './fields.ts'
import { normalizeLabel, WITHOUT_BLANKS } from './phrases.ts'
import { ASSURES, BUTTON_VOCABULARY } from './words/index.ts'

/** What the user has read of a step, and agreed to. */
export interface AgreedStep extends ReadThings {
  /** What its button says: "Publish". */
  readonly name: string
}

export interface ReadThings {
  /** What else their question told, each thing for itself: "Garden party", "120 €". */
  readonly things: readonly string[]
  /** What went out for the step. */
  readonly sent?: readonly SentForm[]
}

/**
 * Whether a page only asks once more for what the user has just agreed to: "Are you sure?" or "Publish “Garden party”?", but not
 * "Publish it for everybody?".
 */
export function asksNoMore(question: string, { name, things }: AgreedStep): boolean {
  let rest = ` ${plain(question)} `
  const told = things.map(plain).filter(Boolean)
  for (const thing of told.toSorted((a, b) => b.length - a.length)) {
    rest = rest.replaceAll(WITHOUT_BLANKS.test(thing) ? thing : ` ${thing} `, ' ')
  }
  const named = plain(name)
  if (WITHOUT_BLANKS.test(named)) rest = rest.replaceAll(named, ' ')
  const own = named.split(' ')
  const words = rest.split(' ').filter(word => word && !own.includes(word))
  return words.length === 0 || ASSURES(words.join(' '))
}

/**
 * Whether a page asks about the very thing that it was already told to do: "Delete booking 7 of Mia Wolf?", once that was sent. It
 * must name the thing, since anything else may come next, and say nothing that the user hasn't read.
 */
export function asksForSame(
  lines: readonly string[],
  agreed: AgreedStep,
  /** What can be ticked there, as its page has it. */
  boxes: readonly SnapshotElement[],
): boolean {
  const { name, things } = agreed
  const question = lines.join('\n')
  const commands = lines.filter(isDeletion)
  if (commands.length > 0) {
    const isSame = agreed.sent?.some(request => deletesSent(commands, name, request)) === true
    return isSame && onlyLeadsTo(commands, lines, agreed)
  }
  // "Delete permanently" does no more unless it is ticked, but "Keep the invoices" does.
  const [deed = ''] = plain(name).split(' ')
  const isMore = (box: SnapshotElement) => !deed || isOn(box) || !plain(labelOf(box)).startsWith(`${deed} `)
  if (boxes.some(isMore)) return false
  const asked = ` ${plain(question)} `
  const numbers = plain(name).match(/\S*\p{N}\S*/gu) ?? []
  const isNamed = [...things.map(plain), ...numbers].some(thing => thing && asked.includes(` ${thing} `))
  // "Lind" is enough for "Lind Rosa", once it is clear which booking is meant.
  const names = things.flatMap(thing => thing.match(/\p{Lu}\p{L}+/gu) ?? [])
  return isNamed && asksNoMore(question, { name: [name, ...names].join(' '), things })
}

/**
 * Whether nothing stands beside SQL commands but the line that leads to them and the button, in whatever language: "Do you want to
 * execute the following query?", "Yes". The commands tell what will be done.
 */
function onlyLeadsTo(commands: readonly string[], lines: readonly string[], agreed: AgreedStep): boolean {
  const rest = lines.filter(line => !commands.includes(line))
  const isSilent = (line: string) =>
    asksNoMore(line, agreed) || !BUTTON_VOCABULARY.some(([, holds]) => holds(normalizeLabel(line)))
  return rest.length <= 2 && lines.indexOf(commands[0] ?? '') <= 1 && rest.every(isSilent)
}

function plain(text: string): string {
  return normalizeLabel(text)
    .replaceAll('’', "'")
    .replace(/[^\p{L}\p{N}\p{Sc}']+/gu, ' ')
    .trim()
}
