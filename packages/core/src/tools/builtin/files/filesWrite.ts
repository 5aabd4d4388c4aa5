import { open, stat } from 'node:fs/promises'
import {
  defaultRedactor,
  ifPresent,
  messageOf,
  plainLine,
  textIn,
  writeFileAtomic,
  writeNew,
} from '@velmora/ground'
import type { CallVerification } from '../../../types/toolCall.ts'
import type { ToolInput } from '../../contract.ts'
import { refusal } from '../../refusal.ts'
import { append } from './append.ts'
import { readPart } from './disk.ts'
import { fileTool, PATH_SCHEMA } from './fileTool.ts'

const MAX_WRITE_CHARS = 1_048_576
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
    content: { type: 'string', maxLength: MAX_WRITE_CHARS },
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
  async run(path, input, ctx) {
    const mode = modeOf(input)
    const content = textIn(input, 'content')
    const existing = await ifPresent(stat(path))
    if (existing?.isDirectory()) return refusal(`"${path}" is a folder, not a file.`)

    if (mode === 'create') {
      if (!(await writeNew(path, content)))
        return refusal(`"${path}" already exists. Use mode "overwrite" or "append" to change it.`)
    } else if (existing && !existing.isFile()) {
      // Opening a pipe would wait for its reader, and replacing a device would break what uses it.
      throw new Error('it is not a regular file.')
    } else if (mode === 'overwrite') {
      // Who may read and run it stays as it was.
      await writeFileAtomic(path, content, existing && existing.mode & 0o777)
    } else if (existing || !(await writeNew(path, content))) {
      await append(path, content)
    }

    const done = plainLine(`${mode === 'append' ? 'Appended to' : 'Wrote'} ${path}`)
    ctx.log(done)
    const bytes = Buffer.byteLength(content)
    return {
      ok: true,
      content: [{ type: 'text', text: `${done} (${bytes} bytes).` }],
      data: { path, mode, bytes },
      sideEffect: 'applied',
      untrusted: false,
      verification: await verifyWrite(path, content, mode),
    }
  },
})

function modeOf(input: ToolInput): Mode {
  return MODES.find(mode => mode === input.mode) ?? 'overwrite'
}

/** Reads no more than what was written: a log that grows by a line may be long. */
async function verifyWrite(path: string, content: string, mode: Mode): Promise<CallVerification> {
  const method = 'read-back'
  try {
    const file = await open(path)
    try {
      const { size } = await file.stat()
      const length = Buffer.byteLength(content)
      const end = await readPart(file, Math.max(size - length, 0), length)
      const passed = end.toString('utf8') === content && (mode === 'append' || size === length)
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
