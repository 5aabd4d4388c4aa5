import type { KeyboardEvent, ReactNode } from 'react'
import { ErrorNote, firstControl, showWhole, takeFocus } from '../kit/index.ts'

/**
 * A form in the place of a card. Its buttons stay at the window's lower edge, so nothing that appears moves them, and
 * Enter in a line of text presses the main one.
 */
export function ItemForm({
  label,
  title,
  children,
  error,
  buttons,
  note,
  kept,
}: {
  readonly label: string
  readonly title: string
  readonly children: ReactNode
  readonly error: string | null
  readonly buttons: ReactNode
  /** What saving would bring about. */
  readonly note?: string | false
  /** What is filled in is a draft, which outlives the form. */
  readonly kept?: true
}) {
  return (
    <section
      ref={enter}
      data-kept={kept}
      className="card item-form"
      aria-label={label}
      onKeyDown={saveOnEnter}
    >
      <h2>{title}</h2>
      {children}
      <footer className="form-foot">
        <ErrorNote error={error} />
        {buttons}
        {note && <p className="hint">{note}</p>}
      </footer>
    </section>
  )
}

/** The keyboard goes on in the form: at its first control, unless another one has taken the focus. */
function enter(form: HTMLElement | null): void {
  showWhole(form)
  if (form && !form.contains(document.activeElement)) takeFocus(firstControl(form))
}

/** Only in a line of text: at a checkbox or a list, the key is a choice. */
function saveOnEnter({ key, repeat, nativeEvent, target, currentTarget: form }: KeyboardEvent): void {
  if (key !== 'Enter' || repeat || nativeEvent.isComposing) return
  if (!(target instanceof HTMLInputElement && ['text', 'password'].includes(target.type))) return
  // Once the field has taken in what was typed.
  setTimeout(() => form.querySelector<HTMLElement>('.form-foot > .primary')?.click())
}

/** One thing to choose: its name, its control at the far side, and below them what explains it. */
export function Choice({
  label,
  control,
  children,
}: {
  readonly label: string
  readonly control?: ReactNode
  readonly children?: ReactNode
}) {
  return (
    <div className="choice">
      <span className="choice-label">{label}</span>
      {control}
      {children && <div className="below">{children}</div>}
    </div>
  )
}
