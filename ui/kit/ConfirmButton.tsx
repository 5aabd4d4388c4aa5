import { useState } from 'react'

export interface ConfirmButtonProps {
  /** What the button reads before it asks. */
  readonly label: string
  /** The button that does it: "Delete", "Yes, remove". */
  readonly confirmLabel: string
  /** The button that takes the question back. */
  readonly keepLabel?: string
  /** Only the way back can still be pressed. */
  readonly disabled?: boolean
  /** The question can be opened also while it is disabled. */
  readonly asksMeanwhile?: boolean
  /** Runs once confirmed. The question stays, so that a failure can be tried again, until `close` is called. */
  readonly onConfirm: (close: () => void) => void
  readonly className?: string
}

/** An action that can't be undone: the first press only asks, in place. */
export function ConfirmButton(props: ConfirmButtonProps) {
  const { label, confirmLabel, keepLabel = 'Keep', disabled, asksMeanwhile, onConfirm } = props
  const { className = 'button small quiet' } = props
  const [asking, setAsking] = useState(false)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape only repeats what "Keep" does
    <span
      className="confirm-button"
      onKeyDown={event => {
        if (event.key !== 'Escape' || !asking) return
        event.preventDefault()
        setAsking(false)
      }}
    >
      {asking && (
        <button
          type="button"
          className="button small danger confirm"
          disabled={disabled}
          onClick={() => onConfirm(() => setAsking(false))}
        >
          {confirmLabel}
        </button>
      )}
      {/* One button, so that it keeps the focus, and a double press changes nothing. */}
      <button
        type="button"
        className={asking ? 'button small quiet' : className}
        disabled={disabled && !asking && !asksMeanwhile}
        onClick={() => setAsking(!asking)}
      >
        {asking ? keepLabel : label}
      </button>
    </span>
  )
}
