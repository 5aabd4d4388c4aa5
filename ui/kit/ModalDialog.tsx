import {
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useEffectEvent,
  useInsertionEffect,
  useLayoutEffect,
  useRef,
} from 'react'
import { FOCUSABLE_SELECTOR } from './firstControl.ts'
import { focusedElement } from './focusedElement.ts'

export interface ModalDialogProps {
  readonly label: string
  readonly onClose: () => void
  readonly children: ReactNode
  readonly className?: string
}

/** A dialog over the whole page. Escape or a press outside closes it, and the focus goes back to where it was. */
export function ModalDialog({ label, onClose, children, className }: ModalDialogProps) {
  const dialog = useRef<HTMLDivElement>(null)
  useRestoreFocus()
  useLayoutEffect(() => {
    if (!dialog.current?.contains(document.activeElement)) dialog.current?.focus()
  }, [])
  useEscapeWithoutFocus(dialog, onClose)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the press outside is a shortcut; every dialog has a key or a button
    <div
      className="overlay"
      onMouseDown={event => {
        if (event.target !== event.currentTarget) return
        // The press itself would move the focus after the dialog has given it back.
        event.preventDefault()
        onClose()
      }}
    >
      <div
        ref={dialog}
        className={className ? `dialog ${className}` : 'dialog'}
        role="dialog"
        aria-modal
        aria-label={label}
        tabIndex={-1}
        onKeyDown={event => {
          if (event.key !== 'Escape' || event.defaultPrevented) return keepFocusInside(event)
          event.preventDefault()
          onClose()
        }}
      >
        {children}
      </div>
    </div>
  )
}

/**
 * Gives the focus back to the element that has it now when the calling component goes away; not when something
 * outside the dialog has taken it meanwhile.
 */
export function useRestoreFocus(): void {
  const before = useRef<Element>(null)
  // Later than the end of a dialog that this one replaces, earlier than this one's own focus.
  useInsertionEffect(() => {
    before.current = focusedElement()
  }, [])
  useLayoutEffect(
    () => () => {
      const now = document.activeElement
      const free = !now || now === document.body || now.closest('[aria-modal]') !== null
      const target = before.current
      if (free && target instanceof HTMLElement && target.isConnected) target.focus({ preventScroll: true })
    },
    [],
  )
}

/** Escape also closes the topmost dialog when the control with the focus has just been disabled, or has gone. */
function useEscapeWithoutFocus(dialog: RefObject<HTMLElement | null>, onClose: () => void): void {
  const close = useEffectEvent(onClose)
  useEffect(() => {
    const hear = (event: globalThis.KeyboardEvent) => {
      if (event.key !== 'Escape' || event.target !== document.body) return
      if ([...document.querySelectorAll('[aria-modal]')].at(-1) !== dialog.current) return
      event.preventDefault()
      close()
    }
    // Heard before the page's own keys, which leave what is claimed here.
    document.body.addEventListener('keydown', hear)
    return () => document.body.removeEventListener('keydown', hear)
  }, [dialog])
}

function keepFocusInside(event: KeyboardEvent<HTMLElement>): void {
  if (event.key !== 'Tab' || event.defaultPrevented) return
  const stops = [
    ...event.currentTarget.querySelectorAll<HTMLElement>(`${FOCUSABLE_SELECTOR}, summary`),
  ].filter(stop => stop.tabIndex >= 0 && stop.checkVisibility())
  const [from, to] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]]
  const leaving = event.target === from || event.target === event.currentTarget || stops.length === 0
  if (!leaving) return
  event.preventDefault()
  to?.focus()
}
