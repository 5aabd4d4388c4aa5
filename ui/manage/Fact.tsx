/** The longest fact that moves to the next line as a whole. */
const SHORT = 40

/** One of the facts that a card sums up in a line, apart from the one before it. */
export function Fact({
  label = '',
  value,
  first,
}: {
  readonly label?: string
  readonly value: string
  readonly first?: boolean
}) {
  return (
    <>
      {!first && ' · '}
      <span className={label.length + value.length <= SHORT ? 'whole' : undefined}>
        {label}
        <b>{value}</b>
      </span>
    </>
  )
}
