import { Select } from '../kit/index.ts'
import { GetModel } from '../models/GetModel.tsx'
import { useModelChoices } from './useModelChoices.ts'

interface ModelSelectProps {
  readonly disabled: boolean
  readonly onChoose: (choice: string) => void
}

/** What runs tasks, to be chosen from all that can. */
export function ModelSelect({ disabled, onChoose }: ModelSelectProps) {
  const { choices, current } = useModelChoices()
  if (choices.length === 0) {
    return <GetModel className="button small">Get a model</GetModel>
  }
  // A model that was removed may still be the one last chosen.
  const known = choices.some(({ value }) => value === current)
  return (
    <Select
      label="Model"
      value={known ? current : ''}
      options={known ? choices : [{ value: '', label: 'Choose a model' }, ...choices]}
      disabled={disabled}
      onChange={onChoose}
    />
  )
}
