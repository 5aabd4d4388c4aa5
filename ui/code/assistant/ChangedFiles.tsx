import { useMemo } from 'react'
import type { FileContent } from '../../../src/shared/bridge/index.ts'
import { Icon } from '../../kit/index.ts'
import { plural } from '../../text/index.ts'
import { countChanges } from '../editor/lineCounts.ts'
import { DiffCount } from '../files/DiffCount.tsx'
import { FileGlyph } from '../files/FileGlyph.tsx'
import { FileName } from '../files/FileName.tsx'
import { ignoreFailure } from '../ignoreFailure.ts'
import type { WorkbenchApi } from '../WorkbenchApi.ts'
import type { ChangedFile } from './conversation.ts'
import { withoutSteps } from './withoutSteps.ts'

interface Props {
  /** The request in which they were changed. */
  readonly chatId: string | null
  readonly files: readonly ChangedFile[]
  readonly api: WorkbenchApi
  readonly onUndone: (path: string) => void
}

/** What the agent changed, each file with a way to look through it and to take it back. */
export function ChangedFiles({ chatId, files, api, onUndone }: Props) {
  const undo = async (file: ChangedFile) => {
    if (!(await undoChange(file, api))) return
    if (chatId) await velmora.code('unstage', { chatId, path: file.path })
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
          <FileName path={file.path} />
          {file.after === null ? (
            <span className="diff-count">
              <i>deleted</i>
            </span>
          ) : (
            <OwnCounts steps={file.steps} />
          )}
          <div className="change-actions">
            <button
              type="button"
              className="button small"
              disabled={file.undone || file.after === null}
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

/** Of the agent's own changes. */
function OwnCounts({ steps }: Pick<ChangedFile, 'steps'>) {
  const counts = useMemo(
    () => steps.map(({ before, after }) => countChanges(before ?? '', after ?? '')),
    [steps],
  )
  const sum = (count: 'added' | 'removed') => counts.reduce((total, each) => total + each[count], 0)
  return <DiffCount added={sum('added')} removed={sum('removed')} />
}

/** Against the text without the agent's changes, so that only they can be taken back. */
async function reviewChange({ path, before, after, steps }: ChangedFile, api: WorkbenchApi): Promise<void> {
  const present = (await readFile(path))?.content ?? after ?? ''
  const original = withoutSteps(present, steps)
  const isNew = before === null && original === ''
  await api.review(path, present, isNew ? null : original, 'Changes the agent made')
}

/** Tells whether the change is gone. Nobody else's work on the file is lost on the way. */
async function undoChange({ path, before, steps }: ChangedFile, api: WorkbenchApi): Promise<boolean> {
  const file = await readFile(path)
  const [step, ...more] = steps
  if (step && more.length === 0 && (!file || file.version === step.version)) {
    if (step.before === null) {
      await velmora.code('remove', { path, withFolders: true })
      return true
    }
    const undone = { path, content: step.before, replaces: file?.version ?? null }
    const answer = await velmora.code('write', undone)
    if (!('present' in answer)) {
      // What the user has typed there since stays.
      await api.followEdit({
        path,
        before: file?.content ?? null,
        after: step.before,
        version: answer.version,
      })
      return true
    }
  }
  const present = file?.content ?? ''
  const rest = withoutSteps(present, steps)
  if (before !== null || rest !== '') {
    await api.review(path, rest, present, 'Without the agent’s changes')
    return false
  }
  const question = `${path} has changed since the agent created it. Delete it?`
  if (!(await api.confirm(question, 'Delete'))) return false
  await velmora.code('remove', { path, withFolders: true })
  return true
}

function readFile(path: string): Promise<FileContent | null> {
  return velmora.code('read', { path }).catch(() => null)
}
