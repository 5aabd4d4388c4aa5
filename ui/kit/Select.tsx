import type { KeyboardEvent } from 'react'

export interface SelectProps<Value extends string> {
  readonly label: string
  readonly value: Value
  readonly options: readonly { readonly value: Value; readonly label: string }[]
  readonly onChange: (value: Value) => void
  readonly disabled?: boolean
}

/**
 * One choice out of many, which show when it is opened. Browsers would also choose by key while it is closed, although
 * a choice may act at once: here such a key opens it.
 */
export function Select<Value extends string>(props: SelectProps<Value>) {
  const { label, value, options, onChange, disabled } = props
  const choose = (chosen: string) => {
    const option = options.find(each => each.value === chosen)
    if (option) onChange(option.value)
  }
  return (
    <select
      className="select"
      aria-label={label}
      value={value}
      disabled={disabled}
      onChange={event => choose(event.target.value)}
      onKeyDown={openByKey}
    >
      {options.map(option => (
        <option key={option.value} value={option.value}>
          {option.label}
        </option>
      ))}
    </select>
  )
}

/** An open list hears its keys itself. */
function openByKey(event: KeyboardEvent<HTMLSelectElement>): void {
  const { key, ctrlKey, metaKey, altKey } = event
  const types = key.length === 1 && !ctrlKey && !metaKey && !altKey
  if (!types && !/^(Arrow|Page|Home$|End$)/.test(key)) return
  event.preventDefault()
  event.currentTarget.showPicker()
}
