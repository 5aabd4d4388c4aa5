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
import { putSecretsBack, seenLines } from './secretLines.ts'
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

/**
 * The bytes to write: in the character set and with the line ends of the present file, and with the secrets that the
 * model couldn't see. Throws when the model writes back a text that it has read in part only.
 */
export async function rewrite(
  { text, form, isWhole }: PresentFile,
  { content, passage, isAppended }: Change,
): Promise<Buffer> {
  const mark = omissionMarkIn(content)
  if (mark && !text.includes(mark)) throw leftOut(mark)
  if (passage && !isWhole) throw new Error('it is too long to be changed in one place.')
  const written = withLineEnds(withoutStoredNote(content), form.lineEnd)
  const complete = await (passage ? withPassage(text, passage, written) : withSecrets(written, text))
  return bytesOfFile(complete, isAppended ? { ...form, isMarked: false } : form)
}

async function withSecrets(written: string, text: string): Promise<string> {
  if (!written.includes(REDACTED)) return written
  return putSecretsBack(written, seenLines(text, await seenText(text), seenLine), seenLine)
}

async function withPassage(text: string, passage: string, written: string): Promise<string> {
  const seen = await seenText(text)
  // What the model can't see, it can't look for either.
  const place = onlyPlace(seen, passage)
  const isBesideSecrets = !passage.includes(REDACTED) && !written.includes(REDACTED)
  if (isBesideSecrets) return replaced(text, onlyPlace(text, passage), written)

  const { kept, seen: lines } = seenLines(text, seen, seenLine)
  // Where the model sees more or fewer lines, none is found by its number.
  if (linesIn(seen) !== kept.length)
    return putSecretsBack(replaced(seen, place, written), { kept, seen: lines }, seenLine)
  const begin = seen.slice(0, place.begin).lastIndexOf('\n') + 1
  const end = (seen.indexOf('\n', place.end) + 1 || seen.length + 1) - 1
  const around = seen.slice(begin, end)
  const changed = replaced(around, { begin: place.begin - begin, end: place.end - begin }, written)
  const [first, count] = [linesIn(seen.slice(0, begin)) - 1, linesIn(around)]
  const own = { kept: kept.slice(first, first + count), seen: lines.slice(first, first + count) }
  return [...kept.slice(0, first), putSecretsBack(changed, own, seenLine), ...kept.slice(first + count)].join(
    '\n',
  )
}

function linesIn(text: string): number {
  return text.split('\n').length
}

function seenText(text: string): Promise<string> {
  return defaultRedactor.redactLong(text, 'model')
}

function seenLine(line: string): string {
  return defaultRedactor.redact(line, 'model')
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
