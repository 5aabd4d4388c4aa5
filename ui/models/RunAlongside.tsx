import { useState } from 'react'
import { type AiStatus, MAX_COMPANIONS } from '../../src/shared/bridge/index.ts'
import { Icon, Select } from '../kit/index.ts'
import type { ModelControls } from './ModelControls.ts'
import { formatGb } from './sizes.ts'
import { findVariant, isRunning, variantKey } from './variants.ts'

/** Starts one more of the installed models; absent when none is left, or no more can run. */
export function RunAlongside({ ai, controls }: { readonly ai: AiStatus; readonly controls: ModelControls }) {
  const [choice, setChoice] = useState('')
  const idle = ai.installed.filter(({ modelId, variantId, loaded }) => {
    const variant = findVariant(ai, modelId, variantId)?.variant
    return variant ? !isRunning(variant) : !loaded
  })
  if (idle.length === 0 || ai.companions.length >= MAX_COMPANIONS) return null

  const chosen = idle.find(({ modelId, variantId }) => variantKey(modelId, variantId) === choice)
  const run = async () => {
    if (!chosen) return
    const { modelId, variantId } = chosen
    if (await controls.act('companion', () => velmora.loadCompanionModel(modelId, variantId))) setChoice('')
  }
  const options = idle.map(({ modelId, variantId, name, sizeBytes }) => ({
    value: variantKey(modelId, variantId),
    label: `${name} · ${formatGb(sizeBytes)}`,
  }))
  return (
    <div className="card run alongside">
      <Icon name="layers" />
      <div>
        <h3>Run another model alongside</h3>
        <p className="hint">
          Use a small coder for autocomplete next to a big chat model, or seat several in the AI Council.
        </p>
      </div>
      <Select
        label="Model to run alongside"
        value={chosen ? choice : ''}
        options={[{ value: '', label: 'Choose a model' }, ...options]}
        onChange={setChoice}
      />
      <button
        type="button"
        className="button"
        disabled={!chosen || controls.busy !== null || controls.companionStarting}
        onClick={run}
      >
        {controls.companionStarting ? 'Starting…' : 'Run it'}
      </button>
    </div>
  )
}
