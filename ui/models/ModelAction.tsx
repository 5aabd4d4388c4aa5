import type { DownloadTaskView, ModelView, VariantView } from '../../src/shared/bridge/index.ts'
import { Icon, StatusDot } from '../kit/index.ts'
import { percentOf, type StatusInfo } from '../text/index.ts'
import type { ModelControls } from './ModelControls.ts'
import { isRunning, variantKey } from './variants.ts'

export interface ModelActionProps {
  readonly model: ModelView
  readonly variant: VariantView
  /** The variant's download, while there is one. */
  readonly task: DownloadTaskView | undefined
  readonly controls: ModelControls
  /** For the page's main button: how much it downloads. */
  readonly primary?: string | undefined
}

/** The one thing to do with a variant now: get it or run it. What is under way is told instead. */
export function ModelAction({ model, variant, task, controls, primary }: ModelActionProps) {
  if (isRunning(variant)) return <Pill label="Running" tone="ok" lit />
  if (variant.installed) return <RunButtons {...{ model, variant, controls, primary }} />
  if (task && task.phase !== 'done') return <Pill {...downloadState(task)} />
  if (!variant.available) return <Pill label="Not available yet" tone="idle" hollow />
  if (variant.fit === 'no') return null
  const size = primary ? `Get it · ${primary}` : 'Get'
  return (
    <button
      type="button"
      className={primary ? 'button primary' : 'button small'}
      disabled={controls.busy !== null}
      onClick={() => controls.planDownload(model.id, variant.id)}
    >
      {variant.partialBytes > 0 ? 'Resume' : size}
    </button>
  )
}

/** The download of a variant, for its `ModelAction`. */
export function taskOf(
  tasks: readonly DownloadTaskView[],
  modelId: string,
  variantId: string,
): DownloadTaskView | undefined {
  const key = `model:${variantKey(modelId, variantId)}`
  return tasks.find(task => task.key === key)
}

function RunButtons({ model, variant, controls, primary }: Omit<ModelActionProps, 'task'>) {
  const { busy, mainState, companionStarting, act } = controls
  const beside = mainState === 'ready' || mainState === 'starting'
  const size = primary ? '' : ' small'
  return (
    <div className="actions">
      <button
        type="button"
        className={`button${primary ? ' primary' : size}`}
        disabled={busy !== null || mainState === 'starting'}
        onClick={() => act('load', () => velmora.loadModel(model.id, variant.id))}
      >
        {busy === 'load' ? 'Starting…' : beside ? 'Switch to it' : 'Run'}
      </button>
      {beside && (
        <button
          type="button"
          className={`button${size}`}
          title="Run it next to the model already running"
          disabled={busy !== null || companionStarting}
          onClick={() => act('companion', () => velmora.loadCompanionModel(model.id, variant.id))}
        >
          <Icon name="layers" size={primary ? 16 : 14} />
          Alongside
        </button>
      )}
    </div>
  )
}

function downloadState({ phase, bytes, total }: DownloadTaskView): StatusInfo {
  if (phase === 'paused') return { label: 'Paused', tone: 'idle', hollow: true }
  if (phase === 'error') return { label: 'Failed', tone: 'danger' }
  return { label: `${Math.round(percentOf(bytes, total))}%`, tone: 'live', lit: true }
}

function Pill({ label, ...lamp }: StatusInfo) {
  return (
    <span className="pill">
      <StatusDot {...lamp} />
      {label}
    </span>
  )
}
