import type { AgreedPrograms } from '@velmora/git'
import { realpathEffective } from '@velmora/ground'
import { InvalidInput, oneOf, record2, str } from '@velmora/ground/validate'
import { relPath } from '../inputs.ts'
import type { Answers } from '../operations.ts'
import type { Plugins } from '../plugins/Plugins.ts'
import type { FileVersion } from '../types/index.ts'
import { tryPattern } from './tryPattern.ts'
import type { Workspace } from './Workspace.ts'

interface Collaborators {
  /** The open project, or a refusal. */
  readonly need: () => Workspace
  readonly reveal: (path: string) => Promise<void>
  readonly plugins: Pick<Plugins, 'heldBack'>
  readonly agreed: Pick<AgreedPrograms, 'writes'>
}

type FileOperation =
  | 'list'
  | 'files'
  | 'locate'
  | 'read'
  | 'isGone'
  | 'write'
  | 'reviewed'
  | 'create'
  | 'rename'
  | 'bin'
  | 'remove'
  | 'reveal'
  | 'search'
  | 'tryPattern'

const MAX_CONTENT = 5_000_000

/** The files of the open project. Whether there is one is asked before the fields are looked at, except for `write`. */
export function fileOperations({ need, reveal, plugins, agreed }: Collaborators): Answers<FileOperation> {
  return {
    list(input) {
      const { dir } = record2(input, 'The folder', ['dir'])
      return need().list(relPath(dir, 'The folder'))
    },
    files: () => need().files(),
    locate(input) {
      const { path } = record2(input, 'The file', ['path'])
      const workspace = need()
      return { path: workspace.rel(workspace.resolve(relPath(path))) }
    },
    read(input) {
      const { path, known } = record2(input, 'The file', ['path', 'known'])
      return need().read(relPath(path), typeof known === 'number' ? known : undefined)
    },
    isGone(input) {
      const { path } = record2(input, 'The file', ['path'])
      return need().isGone(relPath(path))
    },
    async write(input) {
      const fields = record2(input, 'The file', ['path', 'content', 'replaces'])
      const path = relPath(fields.path)
      const content = contentOf(fields.content)
      const workspace = need()
      const saved = await workspace.write(path, content, versionOf(fields.replaces))
      if ('present' in saved) return saved
      const { mtime, version, hook } = saved
      const heldBack = hook ? undefined : await plugins.heldBack(workspace, path)
      return { mtime, version, ranOnSave: hook?.name ?? null, ...(heldBack && { heldBack }) }
    },
    async reviewed(input) {
      const fields = record2(input, 'The file', ['path', 'version', 'original'])
      const path = relPath(fields.path)
      const original = fields.original === null ? null : contentOf(fields.original)
      const workspace = need()
      const place = await realpathEffective(workspace.resolve(path))
      const { version } = await workspace.read(path)
      if (place !== undefined && version === fields.version) agreed.writes.read(place, original)
      return null
    },
    create(input) {
      const { path, kind } = record2(input, 'The new item', ['path', 'kind'])
      return need().create(relPath(path), oneOf(kind, 'The kind', ['file', 'dir']))
    },
    async rename(input) {
      const { from, to } = record2(input, 'The rename', ['from', 'to'])
      await need().rename(relPath(from), relPath(to))
      return null
    },
    bin(input) {
      const { path } = record2(input, 'The item', ['path'])
      return need().moveToBin(relPath(path))
    },
    async remove(input) {
      const { path, withFolders } = record2(input, 'The item', ['path', 'withFolders'])
      await need().remove(relPath(path), withFolders === true)
      return null
    },
    async reveal(input) {
      const { path } = record2(input, 'The item', ['path'])
      await reveal(need().resolve(relPath(path)))
      return null
    },
    search(input) {
      const fields = record2(input, 'The search', ['query', 'regex', 'caseSensitive'])
      const workspace = need()
      const query = str(fields.query, 'The search', { max: 500, trim: false })
      const options = { regex: fields.regex === true, caseSensitive: fields.caseSensitive === true }
      return workspace.search(query, options)
    },
    tryPattern(input) {
      const fields = record2(input, 'The search', ['pattern', 'caseSensitive', 'text'])
      const pattern = str(fields.pattern, 'The search', { max: 4_000, trim: false })
      return tryPattern({
        pattern,
        caseSensitive: fields.caseSensitive === true,
        text: contentOf(fields.text),
      })
    },
  }
}

function versionOf(value: unknown): FileVersion | null | undefined {
  return value === undefined || value === null ? value : str(value, 'The version', { max: 80 })
}

function contentOf(value: unknown): string {
  if (typeof value !== 'string' || value.length > MAX_CONTENT)
    throw new InvalidInput('The file content must be text under 5 MB.')
  return value
}
