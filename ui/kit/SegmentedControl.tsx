import { RadioGroup } from './RadioGroup.tsx'

export interface SegmentOption<Value extends string = string> {
  readonly value: Value
  readonly label: string
}

export interface SegmentedControlProps<Value extends string> {
  readonly label: string
  readonly value: Value
  readonly options: readonly SegmentOption<Value>[]
  readonly onChange: (value: Value) => void
  readonly disabled?: boolean
}

/** One choice out of a few that all stay in sight. */
export function SegmentedControl<Value extends string>(props: SegmentedControlProps<Value>) {
  return (
    <RadioGroup {...props} className="segmented">
      {option => option.label}
    </RadioGroup>
  )
}
