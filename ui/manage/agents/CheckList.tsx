import type { ReactNode } from 'react'

export interface CheckOption<Value extends string> {
  readonly value: Value
  readonly label: ReactNode
  /** Its whole name, when the label counts on what stands around it. */
  readonly name?: string
  /** A tooltip. */
  readonly title?: string | undefined
  /** Ticked by something else, which has to go first. */
  readonly fixed?: boolean
}

/** Any number out of a few. A value that is ticked joins the end of the list. */
export function CheckList<Value extends string>({
  options,
  chosen,
  onChange,
}: {
  readonly options: readonly CheckOption<Value>[]
  readonly chosen: readonly Value[]
  readonly onChange: (chosen: readonly Value[]) => void
}) {
  if (options.length === 0) return null
  return (
    <div className="checks">
      {options.map(({ value, label, name, title, fixed = false }) => (
        <label key={value} className="check" title={title}>
          <input
            type="checkbox"
            aria-label={name}
            checked={fixed || chosen.includes(value)}
            disabled={fixed}
            onChange={event =>
              onChange(event.target.checked ? [...chosen, value] : chosen.filter(each => each !== value))
            }
          />
          {label}
        </label>
      ))}
    </div>
  )
}
