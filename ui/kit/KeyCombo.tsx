import { Fragment } from 'react'

/** Keys that are pressed together, as key caps. */
export function KeyCombo({ keys }: { readonly keys: readonly string[] }) {
  return (
    <span className="key-combo">
      {keys.map((key, index) => (
        <Fragment key={key}>
          {index > 0 && '+'}
          <kbd>{key}</kbd>
        </Fragment>
      ))}
    </span>
  )
}
