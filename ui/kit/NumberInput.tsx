import { useState } from 'react'

export interface NumberInputProps {
  readonly label: string
  readonly value: number
  readonly range: readonly [min: number, max: number]
  /** Gets a whole number within the limits for whatever is typed; the least one when it is no number. */
  readonly onChange: (value: number) => void
}

/** A field for a whole number. What is typed stays as it is until the user leaves it. */
export function NumberInput({ label, value, range: [min, max], onChange }: NumberInputProps) {
  const [typed, setTyped] = useState<string | null>(null)
  const type = (text: string) => {
    setTyped(text)
    onChange(Math.min(Math.max(Math.round(Number(text)) || min, min), max))
  }
  return (
    <input
      type="number"
      className="text-field number-field"
      aria-label={label}
      min={min}
      max={max}
      value={typed ?? value}
      onChange={event => type(event.target.value)}
      onBlur={() => setTyped(null)}
    />
  )
}
