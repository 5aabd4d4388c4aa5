import type { UpdateState, UpdateStatus } from '../../../src/shared/bridge/index.ts'
import { MAKER_SITE } from '../../../src/shared/makerSite.ts'
import { Notice, ProgressBar, StatusLabel } from '../../kit/index.ts'
import { useAppValue } from '../../store/useAppStore.ts'
import { formatWhen } from '../../text/index.ts'
import { formatUpdateSize } from './formatUpdateSize.ts'
import type { UpdateControls } from './UpdateControls.ts'

interface PhaseProps<Phase extends UpdateState['phase'] = UpdateState['phase']> {
  readonly state: Extract<UpdateState, { readonly phase: Phase }>
  readonly status: UpdateStatus
  readonly controls: UpdateControls
}

/** How far the update is, and the one step that comes next. */
export function UpdatePhase({ status, controls }: Omit<PhaseProps, 'state'>) {
  const { state } = status
  switch (state.phase) {
    case 'idle':
      return <p className="hint">No check yet.</p>
    case 'checking':
      return <StatusLabel info={{ label: 'Checking for updates…', tone: 'live', lit: true, pulse: true }} />
    case 'up_to_date':
      return (
        <div className="update">
          <StatusLabel info={{ label: 'Up to date', tone: 'ok' }} />
          <p className="hint">{state.message}</p>
        </div>
      )
    case 'available':
      return <Offer state={state} status={status} controls={controls} />
    case 'downloading':
      return <Downloading state={state} status={status} controls={controls} />
    case 'ready':
      return <Ready state={state} status={status} controls={controls} />
    case 'installing': {
      const label = `Installing ${state.version}… Velmora restarts by itself.`
      return <StatusLabel info={{ label, tone: 'live', lit: true, pulse: true }} />
    }
    case 'error':
      return (
        <Notice
          tone="danger"
          actions={
            state.retryable && (
              <button
                type="button"
                className="button small"
                disabled={controls.busy}
                onClick={() => controls.run(() => velmora.checkForUpdates())}
              >
                Try again
              </button>
            )
          }
        >
          {state.message}
        </Notice>
      )
  }
}

function Offer({ state, status: { channel }, controls: { busy, run } }: PhaseProps<'available'>) {
  const { version, publishedAt, size, notes, reinstall } = state
  return (
    <div className="update">
      <p>
        <strong>Velmora {version}</strong>{' '}
        <span className="hint">
          · {channel} · published {formatWhen(publishedAt)} · {formatUpdateSize(size)}
        </span>
      </p>
      <Notes notes={notes} />
      {reinstall && <p>{reinstall}</p>}
      <div className="actions">
        <button
          type="button"
          className="button primary"
          disabled={busy}
          onClick={() => run(() => velmora.downloadUpdate('offered'))}
        >
          Download {formatUpdateSize(size)}
        </button>
      </div>
    </div>
  )
}

function Downloading({ state, controls: { ask } }: PhaseProps<'downloading'>) {
  const { version, received, total } = state
  return (
    <div className="update">
      <p>
        Downloading Velmora {version}{' '}
        <span className="hint">
          {formatUpdateSize(received)} of {formatUpdateSize(total)}
        </span>
      </p>
      <ProgressBar value={received} total={total} label="Update downloaded" />
      <div className="actions">
        <button type="button" className="button" onClick={() => ask(() => velmora.cancelUpdateDownload())}>
          Cancel
        </button>
        <p className="hint">Cancelling keeps what was downloaded; the next download continues from there.</p>
      </div>
    </div>
  )
}

function Ready({ state, status, controls }: PhaseProps<'ready'>) {
  const { version, notes } = state
  const { canInstall, packaged } = status
  const { busy, run, confirming, confirm } = controls
  const label = `Velmora ${version} is downloaded and verified`
  return (
    <div className="update">
      <StatusLabel info={{ label, tone: 'ok', lit: true }} />
      {confirming === 'install' ? (
        <>
          <Notice tone="live">
            Velmora closes, the installer replaces the program and starts Velmora {version}. Your tasks,
            settings, keys and models are kept.
            <PausedTasks />
          </Notice>
          <div className="actions">
            <button
              type="button"
              className="button primary"
              disabled={busy || !canInstall}
              onClick={() => run(() => velmora.installUpdate())}
            >
              Restart now
            </button>
            <button type="button" className="button quiet" onClick={() => confirm(null)}>
              Not now
            </button>
          </div>
        </>
      ) : (
        <>
          <Notes notes={notes} />
          <div className="actions">
            <button
              type="button"
              className="button primary"
              disabled={!canInstall}
              onClick={() => confirm('install')}
            >
              Restart and update
            </button>
          </div>
        </>
      )}
      {!canInstall && (
        <p className="hint">
          {packaged
            ? `Updates install by themselves on Windows and on Macs with Apple silicon. For this computer, get new versions from ${MAKER_SITE}.`
            : 'This development build does not install updates.'}
        </p>
      )}
    </div>
  )
}

/** Those that stand still already are not interrupted. */
function PausedTasks() {
  const running = useAppValue('tasks').filter(
    ({ state }) => state === 'running' || state === 'planning',
  ).length
  if (running === 0) return null
  return ` ${running === 1 ? 'A running task is' : `${running} running tasks are`} paused and can be resumed afterwards.`
}

function Notes({ notes }: { readonly notes: readonly string[] }) {
  if (notes.length === 0) return null
  return (
    <ul className="update-list">
      {notes.map((note, index) => (
        <li key={index}>{note}</li>
      ))}
    </ul>
  )
}
