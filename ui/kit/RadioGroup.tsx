import type { KeyboardEvent, ReactNode } from 'react'

export interface RadioGroupProps<Option extends { readonly value: string }> {
  readonly label: string
  readonly value: Option['value']
  readonly options: readonly Option[]
  readonly onChange: (value: Option['value']) => void
  readonly disabled?: boolean | undefined
  readonly className: string
  /** What an option's button shows. */
  readonly children: (option: Option) => ReactNode
}

const STEPS: Readonly<Record<string, number>> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }

/** Buttons of which one is chosen: the keyboard stops at that one, and the arrows choose the others in a circle. */
export function RadioGroup<Option extends { readonly value: string }>(props: RadioGroupProps<Option>) {
  const { label, value, options, onChange, disabled, className, children } = props
  const move = (event: KeyboardEvent<HTMLButtonElement>, from: number) => {
    const step = STEPS[event.key]
    if (step === undefined) return
    event.preventDefault()
    const to = (from + step + options.length) % options.length
    const option = options[to]
    if (option) onChange(option.value)
    const button = event.currentTarget.parentElement?.children[to]
    if (button instanceof HTMLElement) button.focus()
  }
  return (
    <div className={className} role="radiogroup" aria-label={label}>
      {options.map((option, index) => (
        // biome-ignore lint/a11y/useSemanticElements: arrow keys on native radio buttons don't wrap the same way
        <button
          key={option.value}
          type="button"
          role="radio"
          aria-checked={option.value === value}
          tabIndex={option.value === value ? 0 : -1}
          disabled={disabled}
          onClick={() => onChange(option.value)}
          onKeyDown={event => move(event, index)}
        >
          {children(option)}
        </button>
      ))}
    </div>
  )
}
