import { randomBytes } from 'node:crypto'
import type { Stats } from 'node:fs'
import { open, rename, rm, stat } from 'node:fs/promises'
import { isRecord } from '../../../types/json.ts'
import type { CallVerification } from '../../../types/toolCall.ts'
import { textIn } from '../../../util/members.ts'
import { messageOf } from '../../../util/messageOf.ts'
import { systemPath } from '../../../util/operatingSystem.ts'
import { plainLine } from '../../../util/plainText.ts'
import type { ToolInput } from '../../contract.ts'
import { refusal } from '../refusal.ts'
import { ifPresent, readPart } from './disk.ts'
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
      text: content.length > MAX_SHOWN_CHARS ? `${content.slice(0, MAX_SHOWN_CHARS)}…` : content,
    }
  },
  async run(path, input, ctx) {
    const mode = modeOf(input)
    const content = textIn(input, 'content')
    const existing = await ifPresent(stat(path))
    if (existing?.isDirectory()) return refusal(`"${path}" is a folder, not a file.`)

    if (mode === 'overwrite') {
      await writeViaRename(path, content, existing && permissionsOf(existing))
    } else if (mode === 'append') {
      // Opening a pipe would wait for its reader.
      if (existing && !existing.isFile()) throw new Error('it is not a regular file.')
      if (existing || !(await writeNew(path, content))) await append(path, content)
    } else if (!(await writeNew(path, content))) {
      return refusal(`"${path}" already exists. Use mode "overwrite" or "append" to change it.`)
    }

    const done = `${mode === 'append' ? 'Appended to' : 'Wrote'} ${path}`
    ctx.log(done)
    const bytes = Buffer.byteLength(content)
    return {
      ok: true,
      content: [{ type: 'text', text: plainLine(`${done} (${bytes} bytes).`) }],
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

/**
 * Whoever reads the file meanwhile sees the old content or the new, never a part. Who may read and run it stays
 * as it was.
 */
async function writeViaRename(target: string, content: string, permissions?: number): Promise<void> {
  const { basename, dirname, join } = systemPath()
  const suffix = randomBytes(6).toString('hex')
  const draft = join(dirname(target), `.${basename(target)}.velmora-${suffix}.tmp`)
  await writeNew(draft, content, permissions)
  await rename(draft, target).catch(error => removeAfter(error, draft))
}

/** Gives false when the file exists already. One that can't be written whole is removed again. */
async function writeNew(path: string, content: string, permissions?: number): Promise<boolean> {
  const file = await open(path, 'wx', permissions).catch(error => {
    if (isRecord(error) && error.code === 'EEXIST') return undefined
    throw error
  })
  if (!file) return false
  const write = async () => {
    // Only where they differ: on drives that know no permissions, setting them is refused.
    const differs = permissions !== undefined && permissionsOf(await file.stat()) !== permissions
    if (differs) await file.chmod(permissions)
    await file.writeFile(content)
  }
  const writing = write().finally(() => file.close())
  await writing.catch(error => removeAfter(error, path))
  return true
}

/** When the disk is full a part may have been written, so the file gets its old end back. */
async function append(path: string, content: string): Promise<void> {
  const file = await open(path, 'a')
  try {
    const { size } = await file.stat()
    await file.writeFile(content).catch(async error => {
      await file.truncate(size).catch(() => {})
      throw error
    })
  } finally {
    await file.close()
  }
}

function permissionsOf({ mode }: Stats): number {
  return mode & 0o777
}

async function removeAfter(error: unknown, path: string): Promise<never> {
  await rm(path, { force: true }).catch(() => {})
  throw error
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
