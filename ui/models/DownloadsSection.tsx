import './running.css'
import type { AiStatus, DownloadTaskView } from '../../src/shared/bridge/index.ts'
import { ProgressBar, StatusLabel } from '../kit/index.ts'
import type { StatusInfo } from '../text/index.ts'
import { formatSize, formatSpeed, formatTimeLeft } from './sizes.ts'
import type { Act } from './useModelAction.ts'
import { withoutQuantisation } from './withoutQuantisation.ts'

interface DownloadsSectionProps {
  readonly ai: AiStatus
  readonly act: Act
}

/** Model files, and the engine that runs them, on their way to this computer. */
export function DownloadsSection({ ai, act }: DownloadsSectionProps) {
  const comesWithVelmora = ({ modelId }: DownloadTaskView) =>
    ai.models.some(({ id, builtIn }) => builtIn && id === modelId)
  return (
    <section aria-label="Downloads">
      <div className="section-head">
        <h2 className="section-heading">Downloads</h2>
      </div>
      <div className="runs">
        {ai.tasks.map(task => (
          <Download key={task.key} task={task} own={comesWithVelmora(task)} act={act} />
        ))}
      </div>
    </section>
  )
}

export function downloadPhaseText({ phase, stage, kind, error }: DownloadTaskView): string {
  switch (phase) {
    case 'paused':
      return 'Paused — the part already downloaded is kept'
    case 'error':
      return 'Stopped'
    case 'done':
      return kind === 'runtime' ? 'Installed and checked' : 'Downloaded and verified'
    case 'downloading':
      return error ? 'Waiting for the connection' : DOWNLOADING[stage]
  }
}

const DOWNLOADING: Readonly<Record<DownloadTaskView['stage'], string>> = {
  checking: 'Checking that the AI engine starts',
  runtime: 'Downloading the AI engine',
  model: 'Downloading, verifying as it goes',
}

const LAMPS: Readonly<Record<DownloadTaskView['phase'], Omit<StatusInfo, 'label'>>> = {
  downloading: { tone: 'live', lit: true },
  paused: { tone: 'idle', hollow: true },
  error: { tone: 'danger' },
  done: { tone: 'ok' },
}

const WAITING: Omit<StatusInfo, 'label'> = { tone: 'attention', lit: true }

function Download({
  task,
  own,
  act,
}: {
  readonly task: DownloadTaskView
  readonly own: boolean
  readonly act: Act
}) {
  const { key, label, phase, bytes, total, error } = task
  const waits = phase === 'downloading' && error !== null
  return (
    <div className="card download">
      <div className="line">
        <h3>{task.kind === 'runtime' ? 'AI engine' : withoutQuantisation(label)}</h3>
        {own && <span className="badge">Comes with Velmora</span>}
        <StatusLabel info={{ ...(waits ? WAITING : LAMPS[phase]), label: downloadPhaseText(task) }} />
        <span className="figures">{progressText(task)}</span>
        <span className="actions">
          {phase === 'downloading' && (
            <TaskButton label="Cancel" onPress={() => act('cancel', () => velmora.cancelAiDownload(key))} />
          )}
          {(phase === 'paused' || (phase === 'error' && error?.retryable)) && (
            <TaskButton
              label={phase === 'paused' ? 'Resume' : 'Retry'}
              onPress={() => act('retry', () => velmora.retryAiDownload(key))}
            />
          )}
          {phase !== 'downloading' && (
            <TaskButton
              label={phase === 'done' ? 'Close' : 'Not now'}
              onPress={() => act('dismiss', () => velmora.dismissAiDownload(key))}
            />
          )}
        </span>
      </div>
      {phase !== 'error' && <ProgressBar value={bytes} total={total} label={`${label} downloaded`} />}
      {error && (
        <p className={waits ? 'hint' : 'error-note'} role={waits ? 'status' : 'alert'} data-code={error.code}>
          {error.message}
        </p>
      )}
    </div>
  )
}

function TaskButton({ label, onPress }: { readonly label: string; readonly onPress: () => void }) {
  return (
    <button type="button" className="button small" onClick={onPress}>
      {label}
    </button>
  )
}

function progressText({ phase, bytes, total, speed }: DownloadTaskView): string {
  const amount = `${formatSize(bytes)} of ${formatSize(total)}`
  if (phase !== 'downloading') return amount
  return [amount, formatSpeed(speed), formatTimeLeft(total - bytes, speed)].filter(Boolean).join(' · ')
}
