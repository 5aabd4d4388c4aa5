import { useState } from 'react'
import { type MenuItem, PopupMenu } from '../../kit/index.ts'

interface Props {
  readonly label: string
  readonly items: readonly MenuItem[]
}

/** What else can be done with an item, behind a small button. */
export function TreeMenu({ label, items }: Props) {
  const [anchor, setAnchor] = useState<DOMRect | null>(null)
  const close = () => setAnchor(null)
  return (
    <>
      <button
        type="button"
        className="icon-button tree-more"
        aria-label={label}
        aria-haspopup="menu"
        aria-expanded={anchor !== null}
        onClick={({ currentTarget }) => setAnchor(anchor ? null : currentTarget.getBoundingClientRect())}
      >
        ⋯
      </button>
      {anchor && <PopupMenu label={label} items={items} anchor={anchor} onClose={close} />}
    </>
  )
}
