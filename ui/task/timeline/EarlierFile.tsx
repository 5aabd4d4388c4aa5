import { type AlikeStep, isRecord } from '@velmora/core/types'
import { useEffect, useState } from 'react'
import type { EarlierFileView, LaterTextView, ToolCallView } from '../../../src/shared/bridge/index.ts'
import { ErrorNote } from '../../kit/index.ts'
import { type Action, useAction } from '../../store/useAction.ts'
import { formatWhen, plural } from '../../text/index.ts'
import { dueOf, setKept, useDue, useKept } from './keptFiles.ts'

interface EarlierFileProps {
  readonly call: ToolCallView
  /** The steps that the user approved with this one. */
  readonly alike: readonly AlikeStep[]
}

/** Where that is which a step replaced or deleted, and the way to have it back. */
export function EarlierFile({ call, alike }: EarlierFileProps) {
  const fate = isRecord(call.resultData) ? call.resultData.earlier : undefined
  if (fate === 'bin')
    return <p className="entry-line">What the file held before is in the bin of this computer.</p>
  // One that was cut off may have done its work, and has kept the file first.
  return fate === 'kept' || call.state === 'uncertain' ? <PutBack id={call.id} alike={alike} /> : null
}

function PutBack({ id, alike }: { readonly id: string; readonly alike: readonly AlikeStep[] }) {
  const { busy, error, act } = useAction()
  const file = useKept(id)
  const [later, setLater] = useState<LaterTextView | null>(null)
  useEffect(() => {
    velmora.earlierFile(id).then(
      found => found && setKept(id, found),
      () => {},
    )
  }, [id])
  if (!file) return null
  const { isBack, canUndo } = file
  const putBack = () =>
    act(async () => {
      const done = await velmora.putBack(id, later?.version ?? null)
      const isDone = 'until' in done
      if (isDone) setKept(id, done)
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
      {alike.length > 0 && !later && (
        <PutBackAll ids={[id, ...alike.map(({ toolCallId }) => toolCallId)]} busy={busy} act={act} />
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

interface PutBackAllProps extends Pick<Action, 'busy' | 'act'> {
  readonly ids: readonly string[]
}

/** One press has deleted them, so one has them back. */
function PutBackAll({ ids, busy, act }: PutBackAllProps) {
  const due = useDue(ids)
  const putBackAll = () =>
    act(async () => {
      let left = 0
      for (const id of dueOf(ids)) {
        const done = await velmora.putBack(id, null)
        if ('until' in done) setKept(id, done)
        else left++
      }
      if (left > 0)
        throw new Error(
          `${plural(left, 'file has', 'files have')} changed since then. Put back ${left === 1 ? 'that one by itself' : 'those one by one'}.`,
        )
    })
  if (due < 2) return null
  return (
    <button type="button" className="button small" disabled={busy} onClick={putBackAll}>
      Put back {due === 2 ? 'both' : `all ${due}`}
    </button>
  )
}

function whereItIs({ files, isBack, until }: EarlierFileView): string {
  const what = `What ${files === 1 ? 'the file' : `${files} files`} held before`
  return isBack ? `${what} is back.` : `${what} can be put back until ${formatWhen(until)}.`
}
