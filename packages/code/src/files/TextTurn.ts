import { basename } from 'node:path'
import { bytesOfFile, messageOf, PLAIN_FORM, UserError } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import type { FileVersion } from '../types/index.ts'
import { withLineEndsOf } from './lineEnds.ts'
import type { StartHook, Turn, Written } from './SavedFile.ts'
import { editableText, MAX_READ } from './text.ts'

/** What one may do with a text while nobody else changes its file. */
export interface TextTurn {
  /** None when there is no file, or no text in it that can be read. */
  readonly text: string | null
  /** None without a file. */
  readonly version: FileVersion | null
  /** Whether nobody but plug-ins has changed the file since that version. */
  holds(version: FileVersion): boolean
  /** Whether the file would stay as it is. */
  isText(text: string): boolean
  /** Writes the text with the character set and the line ends that the file has. */
  write(text: string): Promise<TextSaved>
}

export interface TextSaved extends Written {
  readonly before: string | null
  readonly after: string
  /** None when there was no file. */
  readonly replaced: FileVersion | null
}

interface Collaborators {
  readonly file: string
  readonly makeFolder: () => Promise<void>
  readonly startHook: StartHook
}

export function textTurn(
  { present, holds, write }: Turn,
  { file, makeFolder, startHook }: Collaborators,
): TextTurn {
  const found = editableText(present?.bytes)
  // One that has grown too long to be read is still written in its own form.
  const text = present && present.status.size <= MAX_READ ? (found?.text ?? null) : null
  const version = present?.version ?? null
  const inForm = (changed: string) => withLineEndsOf(found?.text ?? '', changed)
  return {
    text,
    version,
    holds,
    isText: other => inForm(other) === found?.text,
    async write(changed) {
      const after = inForm(changed)
      try {
        const content = bytesOfFile(after, found?.form ?? PLAIN_FORM)
        await makeFolder()
        return { before: text, after, replaced: version, ...(await write(content, startHook)) }
      } catch (error) {
        const reason = (isRecord(error) && REASONS[String(error.code)]) || messageOf(error)
        throw new UserError(`${basename(file)} was not saved: ${reason}`, { cause: error })
      }
    },
  }
}

const DENIED = 'the system does not allow it. Check the permissions of the file and its folder.'
const FULL = 'the disk is full. Free some space, then try again.'
const REASONS: Readonly<Record<string, string>> = {
  ENOSPC: FULL,
  EDQUOT: FULL,
  EACCES: DENIED,
  EPERM: DENIED,
  EROFS: 'its drive can only be read.',
}
