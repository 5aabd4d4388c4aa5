import { useCallback, useEffect, useState } from 'react'
import type { AiStatus, ModelsFolderPreview, ModelsFolderView } from '../../src/shared/bridge/index.ts'
import { ConfirmButton, ErrorNote, Icon, ProgressBar, showWhole } from '../kit/index.ts'
import { useAction } from '../store/useAction.ts'
import { appStore } from '../store/useAppStore.ts'
import { shortenPath } from './modelWords.ts'
import { formatGb, formatSize } from './sizes.ts'

/** A folder that waits to be confirmed. */
type NewFolder = Pick<ModelsFolderPreview, 'path' | 'freeBytes' | 'moveBytes' | 'enoughToMove'>

/** Where model files are kept, and how they get to another drive. */
export function ModelsFolder({ ai }: { readonly ai: AiStatus }) {
  const [info, setInfo] = useState<ModelsFolderView | null>(null)
  const [chosen, setChosen] = useState<NewFolder | null>(null)
  const [move, setMove] = useState(true)
  const { busy: saving, error, act } = useAction()
  const moving = ai.modelsMoving !== null

  // A failed reading keeps what is shown.
  const read = useCallback(() => velmora.getModelsFolder().then(setInfo, () => {}), [])
  // When these change, so does what the folder holds, or its room.
  useEffect(() => {
    read()
  }, [read, ai.installed.length, ai.tasks.length, moving, ai.problem, ai.hardware?.freeDiskBytes])

  if (!info) return null
  const run = (work: () => Promise<void>) =>
    act(async () => {
      try {
        await work()
      } finally {
        await read()
      }
    })
  const change = () =>
    run(async () => {
      const preview = await velmora.chooseModelsFolder()
      if (!preview || preview.same) return setChosen(null)
      setChosen(preview)
      setMove(preview.moveBytes > 0 && preview.enoughToMove)
    })
  const apply = ({ path, moveBytes }: NewFolder) =>
    run(async () => {
      const choice = { move: move && moveBytes > 0, reset: path === info.defaultPath }
      appStore.setAi(await velmora.applyModelsFolder(choice))
      setChosen(null)
    })
  const removeLeftovers = (close: () => void) =>
    run(async () => {
      appStore.setAi(await velmora.removeModelLeftovers())
      close()
    })
  const chooseDefault = () =>
    setChosen({
      path: info.defaultPath,
      freeBytes: null,
      // What isn't there can't be moved.
      moveBytes: info.problem ? 0 : info.usedBytes,
      enoughToMove: true,
    })
  return (
    <>
      <div className="folder">
        <Icon name="folder" />
        <div>
          <p>
            Models are saved in{' '}
            <span className="code" title={info.path}>
              {shortenPath(info.path)}
            </span>
          </p>
          <p className="hint">{roomText(info)}</p>
        </div>
        {info.custom && !chosen && (
          <button
            type="button"
            className="button small quiet"
            title={info.defaultPath}
            disabled={saving || moving}
            onClick={chooseDefault}
          >
            Use the default
          </button>
        )}
        <button type="button" className="button small" disabled={saving || moving} onClick={change}>
          Change…
        </button>
      </div>
      <ErrorNote error={info.problem} />
      {chosen && (
        <ConfirmFolder
          folder={chosen}
          move={move}
          saving={saving}
          onMove={setMove}
          onApply={() => apply(chosen)}
          onCancel={() => setChosen(null)}
        />
      )}
      {ai.modelsMoving && <Moving move={ai.modelsMoving} />}
      {info.leftoverBytes > 0 && (
        <div className="folder">
          <div className="hint">
            {formatSize(info.leftoverBytes)} of stopped downloads, earlier engines and models no longer
            offered
          </div>
          <ConfirmButton
            label="Remove"
            confirmLabel={`Remove ${formatSize(info.leftoverBytes)}`}
            disabled={saving || moving}
            onConfirm={removeLeftovers}
          />
        </div>
      )}
      <ErrorNote error={error} />
    </>
  )
}

function roomText({ usedBytes, freeBytes, custom }: ModelsFolderView): string {
  const free = freeBytes === null ? 'free space unknown' : `${formatGb(freeBytes)} free on this drive`
  return `${formatGb(usedBytes)} of models here · ${free}${custom ? '' : ' · the default'}`
}

function ConfirmFolder(props: {
  readonly folder: NewFolder
  readonly move: boolean
  readonly saving: boolean
  readonly onMove: (move: boolean) => void
  readonly onApply: () => void
  readonly onCancel: () => void
}) {
  const { folder, move, saving, onMove, onApply, onCancel } = props
  const { path, freeBytes, moveBytes, enoughToMove } = folder
  return (
    <div ref={showWhole} className="well new-folder">
      <p>
        New models will download to <b className="code">{path}</b>
        {freeBytes !== null && ` · ${formatGb(freeBytes)} free there`}
      </p>
      {moveBytes > 0 && (
        <label className="check">
          <input
            type="checkbox"
            checked={move}
            disabled={!enoughToMove}
            onChange={event => onMove(event.target.checked)}
          />
          <span>
            Move the {formatGb(moveBytes)} of models already downloaded there too
            <span className="hint">
              {enoughToMove
                ? 'Running models stop while they move and start again after. Nothing downloads twice.'
                : 'There is not enough room there for them; they stay where they are and keep working.'}
            </span>
          </span>
        </label>
      )}
      <div className="actions">
        <button type="button" className="button small" disabled={saving} onClick={onApply}>
          {move && moveBytes > 0 ? 'Move and use this folder' : 'Use this folder'}
        </button>
        <button type="button" className="button small quiet" disabled={saving} onClick={onCancel}>
          Cancel
        </button>
      </div>
    </div>
  )
}

function Moving({ move }: { readonly move: NonNullable<AiStatus['modelsMoving']> }) {
  const { done, total, to } = move
  return (
    <div className="moving" role="status">
      <p>
        Moving models to <span className="code">{to}</span> ·{' '}
        {total > 0 ? `${formatGb(done)} of ${formatGb(total)}` : 'starting'}
      </p>
      <ProgressBar value={done} total={total} label="Models moved" />
    </div>
  )
}
