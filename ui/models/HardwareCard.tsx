import './performance.css'
import type { AiStatus } from '../../src/shared/bridge/index.ts'
import type { ModelControls } from './ModelControls.ts'
import { ModelsFolder } from './ModelsFolder.tsx'
import { BACKEND_LABELS } from './modelWords.ts'
import { formatGb } from './sizes.ts'

/** What this computer has for models, and where their files are kept. */
export function HardwareCard({ ai, controls }: { readonly ai: AiStatus; readonly controls: ModelControls }) {
  const { act, busy, retryEngine } = controls
  const { detecting, hardwareProblem, runtime } = ai
  return (
    <section className="card panel" aria-label="This computer">
      <div className="panel-head">
        <h3>This computer</h3>
        <button
          type="button"
          className="button small quiet"
          disabled={detecting}
          onClick={() => act('detect', () => velmora.refreshHardware())}
        >
          {detecting ? 'Reading…' : 'Read again'}
        </button>
      </div>
      {ai.hardware ? <Hardware ai={ai} /> : <p className="hint">{hardwareProblem ?? 'Reading…'}</p>}
      <ModelsFolder ai={ai} />
      {runtime && runtime.failures.length > 0 && (
        <p className="hint">
          The faster engine did not start here, so models use the{' '}
          {BACKEND_LABELS[runtime.active?.backend ?? 'cpu']}.{' '}
          <button type="button" className="link" disabled={busy !== null} onClick={retryEngine}>
            Try the faster one again
          </button>
        </p>
      )}
    </section>
  )
}

function Hardware({ ai: { hardware, runtime, server } }: { readonly ai: AiStatus }) {
  if (!hardware) return null
  const backend = server.backend ?? runtime?.active?.backend
  return (
    <dl className="terms">
      <dt>Processor</dt>
      <dd>
        {hardware.cpu} <small>{hardware.cores} threads</small>
      </dd>
      <dt>Memory</dt>
      <dd>{formatGb(hardware.ramBytes)}</dd>
      <dt>Graphics</dt>
      <dd>
        {hardware.gpus.length === 0 && 'None found'}
        {hardware.gpus.map(({ name, vramBytes }, index) => (
          <div key={index}>
            {name}{' '}
            <small>
              {vramBytes === null ? 'graphics memory unknown' : `${formatGb(vramBytes)} graphics memory`}
            </small>
          </div>
        ))}
      </dd>
      <dt>Models run on</dt>
      <dd>{backend ? `The ${BACKEND_LABELS[backend]}` : 'Not set up yet'}</dd>
    </dl>
  )
}
