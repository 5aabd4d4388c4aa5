import type { Dirent } from 'node:fs'
import { lstat, readdir, stat } from 'node:fs/promises'
import { systemPath } from '@velmora/ground'
import { localDay } from '../../../observation/localDay.ts'
import { found } from '../../found.ts'
import { refusal } from '../../refusal.ts'
import { typeOf } from './disk.ts'
import { fileTool, observation, PATH_SCHEMA } from './fileTool.ts'

const MAX_LIST_ENTRIES = 500

export const filesList = fileTool({
  name: 'files_list',
  title: 'List folder',
  description:
    'List the entries of a folder (name, type, size, last-modified time). Observation only. Results are capped; very large folders are summarised.',
  verb: 'list',
  readOnly: true,
  idempotent: true,
  timeoutMs: 10_000,
  required: ['path'],
  properties: { path: PATH_SCHEMA },
  action: path => observation(`List the folder ${path}`),
  async check(path, _input, at) {
    return (await stat(at)).isDirectory() ? undefined : refusal(`"${path}" is not a folder.`)
  },
  async run(path, _input, _ctx, at) {
    const all = await readdir(at, { withFileTypes: true })
    const shown = all.sort(foldersFirst).slice(0, MAX_LIST_ENTRIES)
    const entries = await Promise.all(shown.map(entry => describe(at, entry)))

    const total = all.length
    const truncated = total > entries.length
    const count = truncated
      ? `${total} entries, showing the first ${entries.length}`
      : `${total} ${total === 1 ? 'entry' : 'entries'}`
    const lines = entries.map(({ name, type, size, modified }) =>
      [`${type.padEnd(9)} ${String(size ?? '-').padStart(12)}`, userTime(modified).padEnd(19), name].join(
        '  ',
      ),
    )
    return found([`${path} — ${count}:`, ...lines].join('\n'), { path, total, truncated, entries })
  },
})

/** By the user's own clock, so that "today" means what they mean. */
function userTime(modified: string | null): string {
  if (modified === null) return '-'
  const time = new Date(modified)
  return `${localDay(time)} ${time.toTimeString().slice(0, 8)}`
}

const byName = new Intl.Collator().compare

function foldersFirst(a: Dirent, b: Dirent): number {
  return Number(b.isDirectory()) - Number(a.isDirectory()) || byName(a.name, b.name)
}

async function describe(folder: string, entry: Dirent) {
  const status = await lstat(systemPath().join(folder, entry.name)).catch(() => undefined)
  return {
    name: entry.name,
    type: typeOf(entry),
    size: status && !entry.isDirectory() ? status.size : null,
    modified: status?.mtime.toISOString() ?? null,
  }
}
