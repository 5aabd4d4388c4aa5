import { Icon } from '../../kit/index.ts'
import { plural } from '../../text/index.ts'
import { FileGlyph } from '../files/FileGlyph.tsx'
import { linesOf } from '../files/linesOf.ts'
import { ignoreFailure } from '../ignoreFailure.ts'
import type { WorkbenchApi } from '../WorkbenchApi.ts'
import type { ChangedFile } from './conversation.ts'

interface Props {
  readonly files: readonly ChangedFile[]
  readonly api: WorkbenchApi
  readonly onUndone: (path: string) => void
}

/** What the agent changed, each file with a way to look through it and to take it back. */
export function ChangedFiles({ files, api, onUndone }: Props) {
  const undo = async (file: ChangedFile) => {
    if (!(await undoChange(file, api))) return
    onUndone(file.path)
    await api.reloadIfClean(file.path)
  }
  return (
    <section className="changes">
      <h3>
        <Icon name="file" size={15} />
        Changed {plural(files.length, 'file')}
      </h3>
      {files.map(file => (
        <div key={file.path} className="change">
          <FileGlyph name={file.path} />
          <span className="grow" title={file.path}>
            {file.path}
          </span>
          <DiffCount before={file.before ?? ''} after={file.after} />
          <div className="change-actions">
            <button
              type="button"
              className="button small"
              disabled={file.undone}
              onClick={() => ignoreFailure(reviewChange(file, api))}
            >
              Review
            </button>
            <button
              type="button"
              className="button small quiet"
              disabled={file.undone}
              onClick={() => ignoreFailure(undo(file))}
            >
              {file.undone ? 'Undone' : 'Undo'}
            </button>
          </div>
        </div>
      ))}
    </section>
  )
}

/** Lines that only one of two texts has. */
export function countChanges(
  before: string,
  after: string,
): { readonly added: number; readonly removed: number } {
  const [old, now] = [linesOf(before), linesOf(after)]
  const only = (lines: readonly string[], others: readonly string[]) => {
    const known = new Set(others)
    return lines.filter(line => !known.has(line)).length
  }
  return { added: only(now, old), removed: only(old, now) }
}

function DiffCount({ before, after }: { readonly before: string; readonly after: string }) {
  const { added, removed } = countChanges(before, after)
  return (
    <span className="diff-count">
      <b>+{added}</b> <i>−{removed}</i>
    </span>
  )
}

/** What was done to the file since stays in the proposal. */
async function reviewChange({ path, before, after }: ChangedFile, api: WorkbenchApi): Promise<void> {
  await api.review(path, (await presentText(path)) ?? after, before, 'Changes the agent made')
}

/** Tells whether the change is gone. Later work on the file is never lost on the way. */
async function undoChange({ path, before, after }: ChangedFile, api: WorkbenchApi): Promise<boolean> {
  const present = await presentText(path)
  if (before === null) {
    const question = `${path} has changed since the agent created it. Delete it?`
    if (present !== after && !(await api.confirm(question, 'Delete'))) return false
    await velmora.code('remove', { path })
    return true
  }
  if (present === after) {
    await velmora.code('write', { path, content: before })
    return true
  }
  await api.review(path, before, present, 'The text before the agent’s change')
  return false
}

async function presentText(path: string): Promise<string | null> {
  try {
    return (await velmora.code('read', { path })).content
  } catch {
    return null
  }
}
