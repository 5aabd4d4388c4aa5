import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'

export interface MenuItem {
  readonly label: string
  readonly danger?: boolean
  readonly run: () => void
}

interface PopupMenuProps {
  readonly label: string
  readonly items: readonly MenuItem[]
  /** Where what was pressed stands in the window. */
  readonly anchor: Pick<DOMRect, 'top' | 'bottom' | 'left'>
  readonly onClose: () => void
  /** What the actions are about, above them. */
  readonly children?: ReactNode
}

const GAP = 4

/** A few actions over the page, beside what was pressed. The browser hides it at a press elsewhere. */
export function PopupMenu({ label, items, anchor, onClose, children }: PopupMenuProps) {
  const menu = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const { current } = menu
    if (!current) return
    // Above everything, wherever the page is scrolled to. Before that, nothing in it could take the focus.
    current.showPopover()
    const { width, height } = current.getBoundingClientRect()
    const below = anchor.bottom + GAP + height < window.innerHeight
    current.style.top = `${below ? anchor.bottom + GAP : Math.max(GAP, anchor.top - GAP - height)}px`
    current.style.left = `${Math.min(anchor.left, window.innerWidth - width - GAP)}px`
    current.querySelector('button')?.focus()
  }, [anchor])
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
  return createPortal(
    <div
      ref={menu}
      className="menu popup-menu"
      popover="auto"
      role="menu"
      tabIndex={-1}
      aria-label={label}
      onMouseLeave={close}
      // Such as to the command palette, which would open below it.
      onBlur={event => event.currentTarget.contains(event.relatedTarget) || onClose()}
      onToggle={event => event.newState === 'closed' && onClose()}
      onKeyDown={event => {
        if (event.key === 'ArrowDown') move(1)
        else if (event.key === 'ArrowUp') move(-1)
        else if (event.key === 'Escape' || event.key === 'Tab') close()
        else return
        event.preventDefault()
      }}
    >
      {children}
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
    </div>,
    // Text may hold what opens it, but no menu.
    document.querySelector('main') ?? document.body,
  )
}
