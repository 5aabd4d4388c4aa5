import { RadioGroup } from './RadioGroup.tsx'

export interface Choice<Value extends string = string> {
  readonly value: Value
  readonly title: string
  readonly hint: string
}

export interface ChoiceCardsProps<Value extends string> {
  readonly label: string
  readonly value: Value
  readonly options: readonly Choice<Value>[]
  readonly onChange: (value: Value) => void
}

/** One choice out of a few that each need a sentence. */
export function ChoiceCards<Value extends string>(props: ChoiceCardsProps<Value>) {
  return (
    <RadioGroup {...props} className="choice-cards">
      {({ title, hint }) => (
        <>
          <strong>{title}</strong>
          <span>{hint}</span>
        </>
      )}
    </RadioGroup>
  )
}
