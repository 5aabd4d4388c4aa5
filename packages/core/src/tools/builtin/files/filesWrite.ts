import { isAscii } from 'node:buffer'
import type { Stats } from 'node:fs'
import { access, constants, stat } from 'node:fs/promises'
import {
  bytesOfFile,
  defaultRedactor,
  ifPresent,
  messageOf,
  PLAIN_FORM,
  plainLine,
  REDACTED,
  replaceFile,
  systemPath,
  type TextForm,
  textIn,
  withoutMark,
  writeNew,
} from '@velmora/ground'
import { isPlainText } from '@velmora/programs'
import type { ApprovalDetail } from '../../../types/approval.ts'
import type { CallVerification } from '../../../types/toolCall.ts'
import { CHANGED_SINCE_READ } from '../../../types/toolCall.ts'
import { applied } from '../../applied.ts'
import type { ToolContext, ToolInput, ToolResult } from '../../contract.ts'
import { AdvisedError, advised, type Problem } from '../../problem.ts'
import { refusal } from '../../refusal.ts'
import { append } from './append.ts'
import { readPart } from './disk.ts'
import { type FileTool, type Foreseen, fileTool, NEW_FOLDER, NOTE, PATH_SCHEMA } from './fileTool.ts'
import { ABSENT, mustBe, versionOf, versionOfBytes } from './fileVersion.ts'
import { openItself } from './heldPath.ts'
import { missingFolders } from './newFolders.ts'
import { type Before, EMPTY, presentFile, type Rewritten, rewrite } from './rewrite.ts'
import type { TextsBefore } from './textsBefore.ts'
import { REPLACES, whatGoes } from './whatGoes.ts'

/** Counted in characters, as schemas count a text. */
const MAX_WRITE_BYTES = 1_048_576
const MAX_SHOWN_CHARS = 500
/** Longer files would take too long to change in one place. */
const MAX_CHANGED_BYTES = 8 * 1_048_576

const MODES = ['create', 'overwrite', 'append'] as const
type Mode = (typeof MODES)[number]

const VERBS: Readonly<Record<Mode, string>> = {
  create: 'Create',
  overwrite: 'Overwrite',
  append: 'Append to',
}

export const filesWrite = (texts: TextsBefore): FileTool =>
  fileTool({
    name: 'files_write',
    title: 'Write file',
    description:
      'Write a UTF-8 text file. mode "create", the usual one, fails if the file already exists; "overwrite" replaces its contents; "append" adds to the end, on a line of its own (creating the file if needed). The file is never created outside a granted folder; a folder that it lacks is made with it. After writing, the file is read back and compared as verification.',
    verb: 'write',
    makesFolders: true,
    replaces: input => modeOf(input) === 'overwrite',
    adds: input => modeOf(input) === 'append',
    readOnly: false,
    idempotent: false,
    timeoutMs: 15_000,
    required: ['path', 'content'],
    properties: {
      path: PATH_SCHEMA,
      content: {
        type: 'string',
        maxLength: MAX_WRITE_BYTES,
        description: `Where a file that you read says ${REDACTED}, a secret is hidden from you. Copy that whole line exactly, and it is put back.`,
      },
      mode: { type: 'string', enum: MODES },
      replace: {
        type: 'string',
        minLength: 1,
        maxLength: MAX_WRITE_BYTES,
        description:
          'A passage of the present file, exactly as it stands there and found only once: content takes its place, and the rest stays as it is. For changes to long files.',
      },
    },
    action(path, input) {
      const mode = modeOf(input)
      const passage = textIn(input, 'replace')
      const content = withoutMark(textIn(input, 'content'))
      const texts = passage ? [passage, content].filter(Boolean) : [content]
      return {
        class: 'write_local',
        summary: `${passage ? 'Change a passage in' : VERBS[mode]} the file ${path}`,
        consequential: mode === 'overwrite' || !isPlainText(path),
        // The passage stays known.
        reversible: mode !== 'overwrite' || passage !== '',
        inEachRun: inEachRun(path, mode),
        ...(mode === 'create' && isPlainText(path) && { createsIn: systemPath().dirname(path) }),
        texts: texts.map(text => defaultRedactor.beginningOf(text, MAX_SHOWN_CHARS, '…', 'decider')),
      }
    },
    async check(path, input, at, ctx) {
      const existing = await ifPresent(stat(at))
      if (existing?.isDirectory()) return refusal(`"${path}" is a folder, not a file.`)
      if (existing && modeOf(input) === 'create') return refusal(existsAlready(path))
      if (existing) await access(at, constants.W_OK).catch(refuseProtected)
      await contentFor(input, at, existing, () => texts.find(ctx))
      if (!existing) await missingFolders(at)
      return outdated(path, input, at, ctx)
    },
    async foresee(path, input, at, ctx) {
      const { details = [], ...foreseen } = await foreseeText(path, input, at)
      const existing = await ifPresent(stat(at))
      // When that fails, `check` says why.
      const { secretsFrom } = textIn(input, 'content').includes(REDACTED)
        ? await contentFor(input, at, existing, () => texts.find(ctx)).catch(() => NO_SECRETS)
        : NO_SECRETS
      return { ...foreseen, details: secretsFrom.size > 0 ? [...details, putBack(secretsFrom)] : details }
    },
    async run(path, input, ctx, at) {
      const mode = modeOf(input)
      const [present, seen] = [await versionOf(at), ctx.versionSeen?.(path)]
      const existing = await ifPresent(stat(at))
      const { bytes: content } = await contentFor(input, at, existing, () => texts.find(ctx))
      const isAppended = mode === 'append' && existing !== undefined
      const isWhole = !isAppended && !textIn(input, 'replace')
      if (mode === 'create') {
        if (!(await writeNew(at, content))) return refusal(existsAlready(path))
      } else if (mode === 'overwrite') {
        await replaceFile(at, content, () => mustBe((isWhole && seen) || present, at))
      } else if (existing || !(await writeNew(at, content))) {
        await append(at, content)
      }

      const done = plainLine(`${mode === 'append' ? 'Appended to' : 'Wrote'} ${path}`)
      ctx.log(done)
      const bytes = content.length
      const version = isAppended ? await versionOf(at) : versionOfBytes(content)
      const isKnown = isWhole || present === seen
      return {
        ...applied(`${done} (${bytes} bytes).`, {
          path,
          mode,
          bytes,
          ...(version && { version }),
          ...(!isKnown && { isKnown }),
        }),
        verification: await verifyWrite(at, content, mode),
      }
    },
  })

async function foreseeText(path: string, input: ToolInput, at: string): Promise<Foreseen> {
  const [passage, content] = [textIn(input, 'replace'), textIn(input, 'content')]
  if (passage) {
    return {
      details: [
        { label: 'Replace', value: passage },
        { label: 'With', value: content || '(nothing)' },
      ],
    }
  }
  const existing = await ifPresent(stat(at))
  if (!existing) {
    // When that fails, `check` says why.
    const missing = await missingFolders(at).catch(() => [])
    return {
      action: { summary: `Create the file ${path}`, consequential: false, reversible: true },
      details: missing.length > 0 ? [{ label: NEW_FOLDER, value: missing.join('\n') }] : [],
    }
  }
  if (modeOf(input) === 'create' && existing.isFile())
    return { details: [{ label: NOTE, value: `There is already a ${systemPath().basename(path)}.` }] }
  return modeOf(input) === 'overwrite' && existing.isFile()
    ? { details: await whatChanges(at, existing, content) }
    : {}
}

const NO_SECRETS: Pick<Rewritten, 'secretsFrom'> = { secretsFrom: new Set() }

function putBack(files: ReadonlySet<string>): ApprovalDetail {
  const names = [...files].map(plainLine).join('\n')
  return {
    label: `Where it says ${REDACTED}`,
    value: `The file gets the secret itself, which the agent can't see, from\n${names}`,
  }
}

/** What a run creates, the next one finds and changes, unless it has a date in its name. */
function inEachRun(path: string, mode: Mode): readonly [string, ...string[]] {
  const write = `Write and replace the file ${path}`
  if (mode === 'append') return [`Add to the file ${path}`, write]
  const { dirname, basename, join } = systemPath()
  const name = basename(path)
  const alike = join(dirname(path), name.replace(/\d/g, '#'))
  return mode === 'create' && /\d/.test(name)
    ? [`Create files such as ${alike}, with any digits for #`, write]
    : [write]
}

function modeOf(input: ToolInput): Mode {
  if (textIn(input, 'replace')) return 'overwrite'
  return MODES.find(mode => mode === input.mode) ?? 'create'
}

/** What the user loses by another text, and that text beside it. */
async function whatChanges(at: string, { size }: Stats, content: string): Promise<readonly ApprovalDetail[]> {
  const goes = await whatGoes(at, size, content)
  if (!goes) return []
  return goes.label === REPLACES || !content ? [goes] : [goes, { label: 'The new text', value: content }]
}

/** What the agent goes by is no longer so. A passage is looked for in the present text. */
async function outdated(
  path: string,
  input: ToolInput,
  at: string,
  { versionSeen }: Pick<ToolContext, 'versionSeen'>,
): Promise<ToolResult | undefined> {
  const mode = modeOf(input)
  const seen = mode === 'create' || textIn(input, 'replace') ? undefined : versionSeen?.(path)
  const present = seen && (await versionOf(at))
  if (!present || present === seen) return undefined
  if (present === ABSENT)
    return refusal(
      advised(
        `"${path}" is no longer there.`,
        'It may have another name now: look for it. Only mode "create" makes a new file.',
      ),
    )
  return mode === 'append' ? undefined : refusal(advised(CHANGED_SINCE_READ, 'Read it again.'))
}

/** "Permission denied" would sound as if Velmora had refused. */
function refuseProtected(): never {
  throw new AdvisedError('it is write-protected.', 'The user can lift that in the properties of the file.')
}

function existsAlready(path: string): Problem {
  return advised(`"${path}" already exists.`, 'Use mode "overwrite" or "append" to change it.')
}

/** What to write there. Throws when that can't work. */
async function contentFor(
  input: ToolInput,
  at: string,
  existing: Stats | undefined,
  before: () => Promise<Before>,
): Promise<Rewritten> {
  const [mode, passage] = [modeOf(input), textIn(input, 'replace')]
  const isKept = existing && mode !== 'create'
  // Opening a pipe would wait for its reader, and replacing a device would break what uses it.
  if (isKept && !existing.isFile()) throw new Error('it is not a regular file.')
  if (passage && !existing) throw new Error('it does not exist, so there is nothing to replace.')
  const content = textIn(input, 'content')
  const present = isKept
    ? await presentFile(at, passage ? MAX_CHANGED_BYTES : MAX_WRITE_BYTES)
    : { ...EMPTY, form: formOfNew(at, content) }
  const isAppended = mode === 'append' && existing !== undefined
  const written = await rewrite(present, { content, passage, isAppended }, before)
  if (!isAppended || !existing?.size || /^\r?\n/.test(content)) return written
  const bytesOf = (text: string) => bytesOfFile(text, { ...present.form, isMarked: false })
  if (!(await endsInLine(at, existing.size, bytesOf('\n')))) return written
  return { ...written, bytes: Buffer.concat([bytesOf(present.form.lineEnd), written.bytes]) }
}

/** Excel knows UTF-8 by the mark alone. On Linux, where scripts read most tables, it would be taken for text. */
function formOfNew(path: string, content: string): TextForm {
  const isForExcel = process.platform !== 'linux' && /\.csv$/i.test(path)
  return { ...PLAIN_FORM, isMarked: isForExcel && !isAscii(Buffer.from(content)) }
}

/** Whether the file's last line has no end yet: what is added there would go on in it. */
async function endsInLine(at: string, size: number, feed: Buffer): Promise<boolean> {
  const file = await openItself(at)
  try {
    return !(await readPart(file, size - feed.length, feed.length)).equals(feed)
  } finally {
    await file.close()
  }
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
