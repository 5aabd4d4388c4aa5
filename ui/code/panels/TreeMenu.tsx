import { useLayoutEffect, useRef, useState } from 'react'
import { useRestoreFocus } from '../../kit/index.ts'

export interface TreeMenuItem {
  readonly label: string
  readonly danger?: boolean
  readonly run: () => void
}

interface Props {
  readonly label: string
  readonly items: readonly TreeMenuItem[]
}

/** What else can be done with an item, behind a small button. */
export function TreeMenu({ label, items }: Props) {
  const [place, setPlace] = useState<{ readonly top: number; readonly left: number } | null>(null)
  const close = () => setPlace(null)
  return (
    <>
      <button
        type="button"
        className="icon-button tree-more"
        aria-label={label}
        aria-haspopup="menu"
        aria-expanded={place !== null}
        onClick={({ currentTarget }) => {
          if (place) return close()
          const { bottom, left } = currentTarget.getBoundingClientRect()
          setPlace({ top: Math.min(bottom, window.innerHeight - 30 * items.length - 24), left })
        }}
      >
        ⋯
      </button>
      {place && <OpenMenu label={label} items={items} place={place} onClose={close} />}
    </>
  )
}

interface OpenMenuProps extends Props {
  readonly place: { readonly top: number; readonly left: number }
  readonly onClose: () => void
}

function OpenMenu({ label, items, place, onClose }: OpenMenuProps) {
  useRestoreFocus()
  const menu = useRef<HTMLDivElement>(null)
  // Above everything, wherever the tree is scrolled to.
  useLayoutEffect(() => menu.current?.showPopover(), [])
  const move = (by: number) => {
    const buttons = [...(menu.current?.querySelectorAll('button') ?? [])]
    const at = buttons.findIndex(button => button.matches(':focus'))
    buttons.at((at + by) % buttons.length)?.focus()
  }
  return (
    <div
      ref={menu}
      className="menu tree-menu"
      popover="manual"
      role="menu"
      tabIndex={-1}
      aria-label={label}
      style={place}
      onMouseLeave={onClose}
      onKeyDown={event => {
        if (event.key === 'ArrowDown') move(1)
        else if (event.key === 'ArrowUp') move(-1)
        else if (event.key === 'Escape' || event.key === 'Tab') onClose()
        else return
        event.preventDefault()
      }}
    >
      {items.map(({ label: name, danger, run }, index) => (
        <button
          key={name}
          type="button"
          role="menuitem"
          // biome-ignore lint/a11y/noAutofocus: a menu opens to be chosen from
          autoFocus={index === 0}
          className={danger ? 'row danger' : 'row'}
          onClick={() => {
            onClose()
            run()
          }}
        >
          {name}
        </button>
      ))}
    </div>
  )
}
