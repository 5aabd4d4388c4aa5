import {
  bytesOfFile,
  defaultRedactor,
  PLAIN_FORM,
  REDACTED,
  type TextForm,
  textOfFile,
  withLineEnds,
} from '@velmora/ground'
import { AdvisedError } from '../../problem.ts'
import { omissionMarkIn } from '../../resultText.ts'
import { readPart } from './disk.ts'
import { openItself } from './heldPath.ts'
import { mustStayHidden } from './mustStayHidden.ts'
import { type Known, type PutBack, putSecretsBack, type ReadText } from './secretLines.ts'
import { asSeen, type SeenText, seenLine, seenLines } from './seenText.ts'
import { withoutStoredNote } from './storedNote.ts'

export interface PresentFile {
  readonly text: string
  readonly form: TextForm
  readonly isWhole: boolean
}

export const EMPTY: PresentFile = { text: '', form: PLAIN_FORM, isWhole: true }

interface Change {
  readonly content: string
  /** What the content takes the place of; empty where it is the whole file, or its end. */
  readonly passage: string
  readonly isAppended: boolean
}

/** The file's text, or its beginning. What holds null characters is no text, so there is nothing to keep. */
export async function presentFile(path: string, maxBytes: number): Promise<PresentFile> {
  const file = await openItself(path)
  const bytes = await readPart(file, 0, maxBytes + 1).finally(() => file.close())
  const isWhole = bytes.length <= maxBytes
  const { text, form } = textOfFile(bytes, isWhole)
  return text.includes('\0') ? EMPTY : { text, form, isWhole }
}

const NOTHING: SeenText = { kept: [], seen: [] }

const NOWHERE: ReadonlySet<string> = new Set()

export interface Rewritten {
  readonly bytes: Buffer
  /** The other files whose secrets they hold. */
  readonly secretsFrom: ReadonlySet<string>
}

/** Where else the secrets may come from that the model has read as marks. */
export type Before = Pick<Known, 'others' | 'isHiddenIn'>

/**
 * The bytes to write: in the character set and with the line ends of the present file, and with the secrets that the
 * model couldn't see. Throws when the model writes back a text that it has read in part only.
 */
export async function rewrite(
  { text, form, isWhole }: PresentFile,
  { content, passage, isAppended }: Change,
  before: () => Promise<Before>,
): Promise<Rewritten> {
  const mark = omissionMarkIn(content)
  if (mark && !text.includes(mark)) throw leftOut(mark)
  if (passage && !isWhole) throw new Error('it is too long to be changed in one place.')
  const written = withLineEnds(withoutStoredNote(content), form.lineEnd)
  const complete = await (passage
    ? withPassage(text, passage, written, before)
    : withSecrets(text, written, isAppended, before))
  const bytes = bytesOfFile(complete.text, isAppended ? { ...form, isMarked: false } : form)
  return { bytes, secretsFrom: complete.from }
}

async function withSecrets(
  text: string,
  written: string,
  isAppended: boolean,
  before: () => Promise<Before>,
): Promise<PutBack> {
  if (!written.includes(REDACTED)) return { text: written, from: NOWHERE }
  const present = await asSeen(text)
  const known = await before()
  const others = isAppended ? [elsewhere(present), ...known.others] : known.others
  const own = isAppended ? NOTHING : present
  const complete = putSecretsBack(written, { ...known, own, others, redact: seenLine })
  await mustStayHidden(isAppended ? `${text}\n${complete.text}` : complete.text, [present, ...others])
  return complete
}

async function withPassage(
  text: string,
  passage: string,
  written: string,
  before: () => Promise<Before>,
): Promise<PutBack> {
  const seen = await defaultRedactor.redactLong(text, 'model')
  // What the model can't see, it can't look for either.
  const place = onlyPlace(seen, passage)
  const isMarked = passage.includes(REDACTED) || written.includes(REDACTED)
  if (!isMarked && seen === text) return { text: replaced(text, place, written), from: NOWHERE }

  const whole = seenLines(text, seen, seenLine)
  const { kept, seen: lines } = whole
  // Where the model sees more or fewer lines, none is found by its number.
  const isByLine = linesIn(seen) === kept.length
  const begin = isByLine ? seen.slice(0, place.begin).lastIndexOf('\n') + 1 : 0
  const end = isByLine ? (seen.indexOf('\n', place.end) + 1 || seen.length + 1) - 1 : seen.length
  const around = seen.slice(begin, end)
  const [first, count] = [linesIn(seen.slice(0, begin)) - 1, isByLine ? linesIn(around) : kept.length]
  const own = { kept: kept.slice(first, first + count), seen: lines.slice(first, first + count) }
  if (!isMarked) {
    const complete = replaced(text, onlyPlace(text, passage), written)
    await mustStayHidden(complete, [whole], { own, written })
    return { text: complete, from: NOWHERE }
  }
  const known = await before()
  const others = [elsewhere(whole), ...known.others]
  const changed = replaced(around, { begin: place.begin - begin, end: place.end - begin }, written)
  const { text: putBack, from } = putSecretsBack(changed, {
    ...known,
    own,
    isPart: isByLine,
    others,
    redact: seenLine,
  })
  const complete = [...kept.slice(0, first), putBack, ...kept.slice(first + count)].join('\n')
  await mustStayHidden(complete, [whole, ...others], { own, written })
  return { text: complete, from }
}

function elsewhere(text: SeenText): ReadText {
  return { ...text, path: '', earlier: [] }
}

function linesIn(text: string): number {
  return text.split('\n').length
}

interface Place {
  readonly begin: number
  readonly end: number
}

function replaced(text: string, { begin, end }: Place, content: string): string {
  return text.slice(0, begin) + content + text.slice(end)
}

function onlyPlace(text: string, passage: string): Place {
  const found = [passage, withLineEnds(passage, '\r\n')].find(each => text.includes(each))
  if (found === undefined) {
    throw new AdvisedError(
      'the passage to replace is not in it. Nothing was changed.',
      'Read that part of the file again, and copy the passage exactly.',
    )
  }
  const pieces = text.split(found)
  const begin = pieces[0]?.length ?? 0
  if (pieces.length === 2) return { begin, end: begin + found.length }
  throw new AdvisedError(
    `the passage to replace stands in it ${pieces.length - 1} times. Nothing was changed.`,
    'Give more of the text around the one that you mean.',
  )
}

function leftOut(mark: string): AdvisedError {
  return new AdvisedError(
    'a part of the text is missing. Nothing was changed.',
    `The text holds "${mark}", which stands where Velmora left out a part of what you read. To change a long file in one place, give the old passage as "replace" and the new one as "content".`,
  )
}
