import type { CodeModelOption } from '../../../src/shared/bridge/index.ts'
import { Icon, StatusDot } from '../../kit/index.ts'

interface Props {
  readonly models: readonly CodeModelOption[]
  readonly chosen: CodeModelOption | undefined
  readonly onChoose: (model: CodeModelOption) => void
}

/** The model that answers. The system draws the list; what stands in its place is ours. */
export function ModelPicker({ models, chosen, onChoose }: Props) {
  const choose = (key: string) => {
    const model = models.find(each => each.key === key)
    if (model) onChoose(model)
  }
  const local = models.filter(model => model.source === 'local')
  return (
    <label className="model-picker" title={chosen?.label}>
      {chosen?.source === 'local' && chosen.running && <StatusDot tone="ok" />}
      <span className="grow" aria-hidden>
        {chosen?.label ?? 'Pick a model'}
      </span>
      <Icon name="chevron-down" size={14} />
      <select aria-label="Model" value={chosen?.key ?? ''} onChange={event => choose(event.target.value)}>
        {!chosen && <option value="">Pick a model</option>}
        {local.length > 0 && (
          <optgroup label="On this computer">
            {local.map(({ key, label, running, coding, uncensored }) => (
              <option key={key} value={key}>
                {`${running ? '● ' : ''}${label}${coding ? ' · code' : ''}${uncensored ? ' · uncensored' : ''}`}
              </option>
            ))}
          </optgroup>
        )}
        <optgroup label="Claude (your Anthropic key)">
          {models
            .filter(model => model.source === 'anthropic')
            .map(({ key, label, available }) => (
              <option key={key} value={key} disabled={!available}>
                {available ? label : `${label} (add your key)`}
              </option>
            ))}
        </optgroup>
      </select>
    </label>
  )
}
