import { lstat } from 'node:fs/promises'
import { ifPresent, plainLine, textIn } from '@velmora/ground'
import { applied } from '../../applied.ts'
import type { ToolInput } from '../../contract.ts'
import { advised } from '../../problem.ts'
import { refusal } from '../../refusal.ts'
import type { EarlierFiles } from './EarlierFiles.ts'
import { type FileTool, fileTool, PATH_SCHEMA } from './fileTool.ts'
import { versionOf } from './fileVersion.ts'

export function filesRestore(earlier: EarlierFiles): FileTool {
  const find = (path: string, input: ToolInput, not?: string) =>
    earlier.find({ id: textIn(input, 'step') || undefined, path, ...(not && { not }) })
  return fileTool({
    name: 'files_restore',
    title: 'Put back file',
    description:
      'Put back what a file held before files_write, files_delete or git changed or deleted it, up to a month ago. Without "step" it undoes the latest step that changed that file, which may be one of files_restore. You are not shown what it held.',
    verb: 'put back',
    readOnly: false,
    idempotent: false,
    timeoutMs: 15_000,
    required: ['path'],
    properties: {
      path: PATH_SCHEMA,
      step: { type: 'string', maxLength: 64, description: 'The id of the call that changed the file.' },
    },
    action: path => ({
      class: 'write_local',
      summary: `Put back the file ${path}`,
      consequential: true,
      reversible: true,
    }),
    makesFolders: true,
    isUnread: true,
    replaces: () => true,
    async check(path, input, at) {
      if ((await ifPresent(lstat(at)))?.isDirectory()) return refusal(`"${path}" is a folder now.`)
      const found = await find(path, input)
      if (!found)
        return refusal(
          advised(`Nothing is kept of "${path}".`, 'Only what these tools changed or deleted there is.'),
        )
      // What is kept now is what they didn't want.
      return found.isBack ? refusal(`The user has already put back what "${path}" held before.`) : undefined
    },
    async foresee(path, input, at) {
      const found = await find(path, input)
      if (!found) return {}
      const goes = await earlier.whatGoes(found, at)
      const then = { label: 'As it was', value: `until ${WHEN.format(new Date(found.keptAt))}` }
      return { details: goes ? [then, goes] : [then] }
    },
    async run(path, input, ctx, at) {
      const found = await find(path, input, ctx.toolCallId)
      if (!found) throw new Error('it is no longer kept.')
      const version = await earlier.write(found, at, await versionOf(at))
      const done = plainLine(`Put back ${path}`)
      ctx.log(done)
      return applied(`${done}, as it was before the step ${found.id}.`, {
        path,
        step: found.id,
        ...(version && { version, isKnown: false }),
      })
    },
  })
}

/** With the month as a word: nobody can tell which comes first in 03/02. */
const WHEN = new Intl.DateTimeFormat('en-GB', { dateStyle: 'medium', timeStyle: 'medium' })
