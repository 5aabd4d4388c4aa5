import './dialogs.css'
import { type ReactNode, useState } from 'react'
import type { DownloadPlan, LicenseView } from '../../src/shared/bridge/index.ts'
import { ErrorNote, ModalDialog, StatusLabel, takeFocus } from '../kit/index.ts'
import { useAction } from '../store/useAction.ts'
import { appStore } from '../store/useAppStore.ts'
import { useReload } from '../store/useReload.ts'
import { fitLabel, quantLabel } from './modelWords.ts'
import { openModelLink } from './openModelLink.ts'
import { formatGb, formatSize, roomAdvice } from './sizes.ts'

interface DownloadDialogProps {
  readonly plan: DownloadPlan | null
  readonly onClose: () => void
  /** The download has started, and the dialog closes. */
  readonly onStarted?: () => void
}

/** What a planned download takes, before anything is fetched. */
export function DownloadDialog({ plan, ...props }: DownloadDialogProps) {
  return plan && <PlanDialog key={plan.token} plan={plan} {...props} />
}

function PlanDialog({ plan, onClose, onStarted }: DownloadDialogProps & { readonly plan: DownloadPlan }) {
  const { model, license, enoughDisk, totalBytes } = plan
  const [accepted, setAccepted] = useState(false)
  const { busy, error, act } = useAction()
  const title = model ? `Get ${model.name}?` : 'Install the AI engine?'
  const confirm = () =>
    act(async () => {
      appStore.setAi(await velmora.startAiDownload(plan.token, accepted))
      onClose()
      onStarted?.()
    })
  return (
    <ModalDialog label={title} className="get-dialog" onClose={onClose}>
      <header>
        <h2>{title}</h2>
        <p className="hint">
          {model
            ? 'Nothing is downloaded until you confirm. The file is checked before it is used.'
            : 'The engine runs the models on this computer. It is checked, and must start here, before it is used.'}
        </p>
      </header>
      <div className="middle">
        <Terms plan={plan} />
        {license && <License license={license} modelId={model?.id} />}
      </div>
      <footer>
        {license?.requiresAcceptance && (
          <label className="check">
            <input type="checkbox" checked={accepted} onChange={event => setAccepted(event.target.checked)} />
            I have read the {license.name} and accept its conditions.
          </label>
        )}
        <ErrorNote error={error} />
        <div className="actions">
          <button type="button" className="button" onClick={onClose}>
            Cancel
          </button>
          <button
            ref={takeFocus}
            type="button"
            className="button primary"
            disabled={busy || !enoughDisk || (license?.requiresAcceptance && !accepted)}
            onClick={confirm}
          >
            {busy ? 'Starting…' : `Download ${formatSize(totalBytes)}`}
          </button>
        </div>
      </footer>
    </ModalDialog>
  )
}

function Terms({ plan }: { readonly plan: DownloadPlan }) {
  const { model, runtime, fit, modelBytes, totalBytes } = plan
  const { value: folder } = useReload(() => velmora.getModelsFolder())
  const resumed = model ? model.sizeBytes - modelBytes : 0
  return (
    <dl className="terms">
      {model && <Term name="From">{model.publisher}</Term>}
      {model && (
        <Term name="Size" note={resumed > 0 && `${formatSize(resumed)} already here, it resumes`}>
          {quantLabel(model.quant)} · {formatGb(model.sizeBytes)}
        </Term>
      )}
      {runtime && (
        <Term name="AI engine" note={model && 'Needed once, for every model.'}>
          {formatSize(runtime.bytes)}
        </Term>
      )}
      {fit && (
        <Term name="Here" note={fit.reasons[0]}>
          <StatusLabel info={fitLabel(fit.fit)} />
        </Term>
      )}
      <Term name="Download">{formatSize(totalBytes)}</Term>
      <Disk plan={plan} />
      {model && folder && (
        <Term name="Saved in" note="Change it in Models → This computer.">
          <span className="code">{folder.path}</span>
        </Term>
      )}
    </dl>
  )
}

function Disk({ plan }: { readonly plan: DownloadPlan }) {
  const { freeDiskBytes, freeAfterBytes, enoughDisk } = plan
  return (
    <Term name="Disk">
      {freeDiskBytes === null
        ? 'Free space unknown'
        : `${formatGb(freeDiskBytes)} free now → about ${formatGb(Math.max(0, freeAfterBytes ?? 0))} after`}
      {!enoughDisk && <small className="error-note">{roomAdvice(plan)}</small>}
    </Term>
  )
}

function Term(props: { readonly name: string; readonly note?: ReactNode; readonly children: ReactNode }) {
  const { name, note, children } = props
  return (
    <>
      <dt>{name}</dt>
      <dd>
        {children}
        {note && <small>{note}</small>}
      </dd>
    </>
  )
}

function License({
  license: { name, summary, restrictions },
  modelId,
}: {
  readonly license: LicenseView
  readonly modelId: string | undefined
}) {
  return (
    <div className="well license">
      <p>
        <b>{name}.</b> {summary}{' '}
        {modelId && (
          <button type="button" className="link" onClick={() => openModelLink('license', modelId)}>
            Read the full license
          </button>
        )}
      </p>
      {restrictions.length > 0 && (
        <ul>
          {restrictions.map(restriction => (
            <li key={restriction}>{restriction}</li>
          ))}
        </ul>
      )}
    </div>
  )
}
