import {
  bytesOfFile,
  defaultRedactor,
  PLAIN_FORM,
  type TextForm,
  textOfFile,
  withLineEnds,
} from '@velmora/ground'
import { omissionMarkIn } from '../../resultText.ts'
import { readPart } from './disk.ts'
import { openItself } from './heldPath.ts'
import { putSecretsBack } from './secretLines.ts'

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
export function rewrite(present: PresentFile, { content, passage, isAppended }: Change): Buffer {
  const { text, form, isWhole } = present
  const redact = (line: string) => defaultRedactor.redact(line, 'model')
  const mark = omissionMarkIn(content)
  if (mark && !text.includes(mark)) throw new Error(leftOut(mark))

  const written = withLineEnds(content, form.lineEnd)
  if (passage && !isWhole) throw new Error('it is too long to be changed in one place.')
  const whole = passage ? replaceOnce(redact(text), passage, written) : written
  const complete = putSecretsBack(whole, text, redact)
  return bytesOfFile(complete, isAppended ? { ...form, isMarked: false } : form)
}

function replaceOnce(text: string, passage: string, content: string): string {
  const found = [passage, withLineEnds(passage, '\r\n')].find(each => text.includes(each))
  if (found === undefined) {
    throw new Error(
      'the passage to replace is not in it. Nothing was changed. Read that part of the file again, and copy the passage exactly.',
    )
  }
  const pieces = text.split(found)
  if (pieces.length === 2) return pieces.join(content)
  throw new Error(
    `the passage to replace stands in it ${pieces.length - 1} times. Nothing was changed. Give more of the text around the one that you mean.`,
  )
}

function leftOut(mark: string): string {
  return `the text holds "${mark}", which stands where Velmora left out a part of what you read. Nothing was changed. To change a long file in one place, give the old passage as "replace" and the new one as "content".`
}
