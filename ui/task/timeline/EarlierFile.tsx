import { isRecord } from '@velmora/core/types'
import { useEffect, useState } from 'react'
import type { EarlierFileView, ToolCallView } from '../../../src/shared/bridge/index.ts'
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
  useEffect(() => {
    velmora.earlierFile(id).then(setFile, () => {})
  }, [id])
  if (!file) return null
  const { isBack, canUndo, until } = file
  return (
    <div className="step-offer">
      <span>
        {isBack
          ? 'What the file held before is back.'
          : `What the file held before can be put back until ${formatWhen(until)}.`}
      </span>
      {(!isBack || canUndo) && (
        <button
          type="button"
          className="button small"
          disabled={busy}
          onClick={() => act(async () => setFile(await velmora.putBack(id)))}
        >
          {isBack ? 'Undo' : 'Put back'}
        </button>
      )}
      <ErrorNote error={error} />
    </div>
  )
}
