import { lstat, unlink } from 'node:fs/promises'
import { ifPresent, plainLine } from '@velmora/ground'
import { applied } from '../../applied.ts'
import type { ToolResult } from '../../contract.ts'
import { advised } from '../../problem.ts'
import { refusal } from '../../refusal.ts'
import { fileTool, PATH_SCHEMA } from './fileTool.ts'
import { ABSENT, stampOf } from './fileVersion.ts'

export const filesDelete = fileTool({
  name: 'files_delete',
  title: 'Delete file',
  description:
    'Delete a single file. This always needs approval. It does not delete folders or their contents. It is idempotent: deleting a file that is already gone succeeds and reports it was absent.',
  verb: 'delete',
  readOnly: false,
  idempotent: true,
  timeoutMs: 10_000,
  required: ['path'],
  properties: { path: PATH_SCHEMA },
  action: path => ({
    class: 'delete',
    summary: `Delete the file ${path}`,
    consequential: true,
    reversible: false,
  }),
  ofLinks: true,
  replaces: () => true,
  async check(path, _input, at) {
    const entry = await ifPresent(lstat(at))
    if (!entry) {
      const text = `"${path}" was already absent; nothing to delete.`
      return outcome(text, { path, deleted: false, absent: true }, 'the file is absent.')
    }
    if (!entry.isDirectory()) return undefined
    const advice = 'files_delete removes single files only; it does not delete folders.'
    return refusal(advised(`"${path}" is a folder.`, advice))
  },
  async foresee(_path, _input, at) {
    const entry = await ifPresent(lstat(at))
    return entry ? { version: stampOf(entry) } : {}
  },
  async run(path, _input, ctx, at) {
    // The bin may have taken it already.
    await ifPresent(unlink(at))
    ctx.log(plainLine(`Deleted ${path}`))
    const absent = await ifPresent(lstat(at)).then(
      entry => !entry,
      () => false,
    )
    const detail = absent ? 'the file is absent after delete.' : 'the file is still present after delete.'
    return outcome(`Deleted ${path}.`, { path, deleted: true, absent, version: ABSENT }, detail)
  },
})

type Deletion = {
  readonly path: string
  readonly deleted: boolean
  readonly absent: boolean
  readonly version?: typeof ABSENT
}

function outcome(text: string, deletion: Deletion, detail: string): ToolResult {
  return {
    ...applied(plainLine(text), deletion),
    sideEffect: deletion.deleted ? 'applied' : 'none',
    verification: { passed: deletion.absent, method: 'read-back', detail },
  }
}
