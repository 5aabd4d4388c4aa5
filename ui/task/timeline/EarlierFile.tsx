import { isRecord } from '@velmora/core/types'
import { useEffect, useState } from 'react'
import type { EarlierFileView, LaterTextView, ToolCallView } from '../../../src/shared/bridge/index.ts'
import { ErrorNote } from '../../kit/index.ts'
import { useAction } from '../../store/useAction.ts'
import { formatWhen } from '../../text/index.ts'

/** Where that is which a step replaced or deleted, and the way to have it back. */
export function EarlierFile({ call }: { readonly call: ToolCallView }) {
  const fate = isRecord(call.resultData) ? call.resultData.earlier : undefined
  if (fate === 'bin')
    return <p className="entry-line">What the file held before is in the bin of this computer.</p>
  return fate === 'kept' ? <PutBack id={call.id} /> : null
}

function PutBack({ id }: { readonly id: string }) {
  const { busy, error, act } = useAction()
  const [file, setFile] = useState<EarlierFileView | null>(null)
  const [later, setLater] = useState<LaterTextView | null>(null)
  useEffect(() => {
    velmora.earlierFile(id).then(setFile, () => {})
  }, [id])
  if (!file) return null
  const { isBack, canUndo } = file
  const putBack = () =>
    act(async () => {
      const done = await velmora.putBack(id, later?.version ?? null)
      const isDone = 'until' in done
      if (isDone) setFile(done)
      setLater(isDone ? null : done)
    })
  const label = isBack ? 'Undo' : 'Put back'
  return (
    <div className="step-offer">
      <span>
        {later
          ? `${file.files === 1 ? 'The file has' : 'Files have'} changed since then. This would go:`
          : whereItIs(file)}
      </span>
      {later && <pre className="well">{later.value}</pre>}
      {(!isBack || canUndo) && (
        <button
          type="button"
          className={`button small${later ? ' danger' : ''}`}
          disabled={busy}
          onClick={putBack}
        >
          {later ? `${label} all the same` : label}
        </button>
      )}
      {later && (
        <button type="button" className="button small quiet" disabled={busy} onClick={() => setLater(null)}>
          Keep it
        </button>
      )}
      <ErrorNote error={error} />
    </div>
  )
}

function whereItIs({ files, isBack, until }: EarlierFileView): string {
  const what = `What ${files === 1 ? 'the file' : `${files} files`} held before`
  return isBack ? `${what} is back.` : `${what} can be put back until ${formatWhen(until)}.`
}
