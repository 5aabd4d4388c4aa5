import { useLayoutEffect, useRef, useState } from 'react'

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
  const menu = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    // Above everything, wherever the tree is scrolled to. Before that, nothing in it could take the focus.
    menu.current?.showPopover()
    menu.current?.querySelector('button')?.focus()
  }, [])
  const close = () => {
    // Gives the focus back at once, before what was chosen takes it.
    menu.current?.hidePopover()
    onClose()
  }
  const move = (by: number) => {
    const buttons = [...(menu.current?.querySelectorAll('button') ?? [])]
    const at = buttons.findIndex(button => button.matches(':focus'))
    buttons.at((at + by) % buttons.length)?.focus()
  }
  return (
    <div
      ref={menu}
      className="menu tree-menu"
      popover="auto"
      role="menu"
      tabIndex={-1}
      aria-label={label}
      style={place}
      onMouseLeave={close}
      // The browser itself hides it at a press elsewhere, also on another menu's button.
      onToggle={event => event.newState === 'closed' && onClose()}
      onKeyDown={event => {
        if (event.key === 'ArrowDown') move(1)
        else if (event.key === 'ArrowUp') move(-1)
        else if (event.key === 'Escape' || event.key === 'Tab') close()
        else return
        event.preventDefault()
      }}
    >
      {items.map(({ label: name, danger, run }) => (
        <button
          key={name}
          type="button"
          role="menuitem"
          className={danger ? 'row danger' : 'row'}
          onClick={() => {
            close()
            run()
          }}
        >
          {name}
        </button>
      ))}
    </div>
  )
}
