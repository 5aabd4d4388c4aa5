import { type KeyboardEvent, useId, useState } from 'react'
import { formatBudget, parseAmount } from '../text/index.ts'

export interface MoneyInputProps {
  readonly id?: string
  readonly label: string
  readonly value: number
  readonly range: readonly [min: number, max: number]
  /** May return a promise; once that settles the field shows `value` again, which a refused amount left alone. */
  readonly onChange: (value: number) => unknown
}

/** A field for US dollars. It reports an amount when the user leaves it or presses Enter, and says where one ends. */
export function MoneyInput({ id, label, value, range, onChange }: MoneyInputProps) {
  const ownId = useId()
  const [shown, setShown] = useState<number | null>(value)
  const [text, setText] = useState(value.toFixed(2))
  const [invalid, setInvalid] = useState(false)
  const [bound, setBound] = useState('')
  if (shown !== value) {
    setShown(value)
    setText(value.toFixed(2))
    setInvalid(false)
  }

  const type = (typed: string) => {
    setText(typed)
    setBound('')
    setInvalid(parseAmount(typed, ...range) === null)
  }
  const commit = async () => {
    const [min, max] = range
    const typed = parseAmount(text, Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY) ?? value
    const amount = Math.min(Math.max(typed, min), max)
    if (typed < min) setBound(`${formatBudget(min)} is the least.`)
    if (typed > max) setBound(`${formatBudget(max)} is the most.`)
    setInvalid(false)
    setText(amount.toFixed(2))
    if (amount === value) return
    await onChange(amount)
    setShown(null)
  }
  const commitOnEnter = (event: KeyboardEvent) => {
    if (event.key === 'Enter') commit()
  }
  return (
    <>
      {bound && (
        <span className="hint" role="status">
          {bound}
        </span>
      )}
      <span className="money-field" title={`Between ${range.map(formatBudget).join(' and ')}`}>
        <span aria-hidden>$</span>
        <input
          id={id ?? ownId}
          aria-label={label}
          aria-invalid={invalid}
          inputMode="decimal"
          autoComplete="off"
          value={text}
          onChange={event => type(event.target.value)}
          onBlur={commit}
          onKeyDown={commitOnEnter}
        />
      </span>
    </>
  )
}
