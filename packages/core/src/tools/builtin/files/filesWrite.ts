import type { Stats } from 'node:fs'
import { stat } from 'node:fs/promises'
import {
  defaultRedactor,
  ifPresent,
  messageOf,
  plainLine,
  REDACTED,
  systemPath,
  textIn,
  writeFileAtomic,
  writeNew,
} from '@velmora/ground'
import type { CallVerification } from '../../../types/toolCall.ts'
import { applied } from '../../applied.ts'
import type { ToolInput } from '../../contract.ts'
import { refusal } from '../../refusal.ts'
import { append } from './append.ts'
import { charsetOf, decodeText, encodeText, MARK, withoutMark } from './charset.ts'
import { readPart } from './disk.ts'
import { MAX_READ_BYTES } from './filesRead.ts'
import { fileTool, PATH_SCHEMA } from './fileTool.ts'
import { openItself } from './heldPath.ts'
import { putSecretsBack } from './secretLines.ts'

/** Counted in characters, as schemas count a text. */
const MAX_WRITE_BYTES = 1_048_576
const MAX_SHOWN_CHARS = 500

const MODES = ['create', 'overwrite', 'append'] as const
type Mode = (typeof MODES)[number]

const VERBS: Readonly<Record<Mode, string>> = {
  create: 'Create',
  overwrite: 'Overwrite',
  append: 'Append to',
}

export const filesWrite = fileTool({
  name: 'files_write',
  title: 'Write file',
  description:
    'Write a UTF-8 text file. mode "create" fails if the file already exists; "overwrite" replaces its contents; "append" adds to the end (creating the file if needed). The file is never created outside a granted folder. After writing, the file is read back and compared as verification.',
  verb: 'write',
  readOnly: false,
  idempotent: false,
  timeoutMs: 15_000,
  required: ['path', 'content'],
  properties: {
    path: PATH_SCHEMA,
    content: { type: 'string', maxLength: MAX_WRITE_BYTES },
    mode: { type: 'string', enum: MODES },
  },
  action(path, input) {
    const mode = modeOf(input)
    const content = textIn(input, 'content')
    return {
      class: 'write_local',
      summary: `${VERBS[mode]} the file ${path}`,
      consequential: mode === 'overwrite',
      reversible: mode !== 'overwrite',
      text: defaultRedactor.beginningOf(content, MAX_SHOWN_CHARS, '…', 'decider'),
    }
  },
  async run(path, input, ctx, at) {
    const mode = modeOf(input)
    const existing = await ifPresent(stat(at))
    if (existing?.isDirectory()) return refusal(`"${path}" is a folder, not a file.`)
    if (!existing && !(await ifPresent(stat(systemPath().dirname(at)))))
      throw new Error('its folder does not exist, and files are written only into folders that do.')

    const content = await bytesFor(textIn(input, 'content'), mode, existing, at)
    if (mode === 'create') {
      if (!(await writeNew(at, content)))
        return refusal(`"${path}" already exists. Use mode "overwrite" or "append" to change it.`)
    } else if (existing && !existing.isFile()) {
      // Opening a pipe would wait for its reader, and replacing a device would break what uses it.
      throw new Error('it is not a regular file.')
    } else if (mode === 'overwrite') {
      // Who may read and run it stays as it was.
      await writeFileAtomic(at, content, existing && existing.mode & 0o777)
    } else if (existing || !(await writeNew(at, content))) {
      await append(at, content)
    }

    const done = plainLine(`${mode === 'append' ? 'Appended to' : 'Wrote'} ${path}`)
    ctx.log(done)
    const bytes = content.length
    return {
      ...applied(`${done} (${bytes} bytes).`, { path, mode, bytes }),
      verification: await verifyWrite(at, content, mode),
    }
  },
})

function modeOf(input: ToolInput): Mode {
  return MODES.find(mode => mode === input.mode) ?? 'overwrite'
}

/**
 * The text as the file will hold it: with the secrets that the model couldn't see, and in the character set of the
 * present file. The model knows no more of that than its beginning.
 */
async function bytesFor(text: string, mode: Mode, existing: Stats | undefined, at: string): Promise<Buffer> {
  const isPlain = !text.includes(REDACTED) && /^[\0-\x7f]*$/.test(text)
  // Of plain characters only a mark in front can tell how they are written there.
  const length = isPlain ? 3 : MAX_READ_BYTES
  const isKept = mode !== 'create' && existing?.isFile()
  const bytes = isKept ? await beginningOf(at, length) : Buffer.alloc(0)
  const found = charsetOf(bytes, bytes.length < length)
  const present = decodeText(bytes, found)
  // What holds null characters is no text, so there is nothing to keep.
  const [charset, before] = present.includes('\0') ? (['utf-8', ''] as const) : [found, present]
  const redact = (line: string) => defaultRedactor.redact(line, 'model')
  const whole = putSecretsBack(text, withoutMark(before), redact)
  const isMarked = mode === 'overwrite' && before.startsWith(MARK) && !text.startsWith(MARK)
  return encodeText(isMarked ? MARK + whole : whole, charset)
}

async function beginningOf(path: string, length: number): Promise<Buffer> {
  const file = await openItself(path)
  return readPart(file, 0, length).finally(() => file.close())
}

/** Reads no more than what was written: a log that grows by a line may be long. */
async function verifyWrite(path: string, content: Buffer, mode: Mode): Promise<CallVerification> {
  const method = 'read-back'
  try {
    const file = await openItself(path)
    try {
      const { size } = await file.stat()
      const { length } = content
      const end = await readPart(file, Math.max(size - length, 0), length)
      const passed = end.equals(content) && (mode === 'append' || size === length)
      const detail = passed
        ? `read back ${size} bytes; content matches what was written.`
        : `read-back did not match what was written (file now ${size} bytes).`
      return { passed, method, detail }
    } finally {
      await file.close()
    }
  } catch (error) {
    return { passed: false, method, detail: `could not read the file back: ${messageOf(error)}` }
  }
}
