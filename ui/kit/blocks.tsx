import type { ReactNode } from 'react'
import type { Tone } from '../text/status.ts'
import { StatusDot } from './status.tsx'

/** Why the last action failed, beside the control that started it; nothing without an error. */
export function ErrorNote({ error }: { readonly error: string | null | undefined }) {
  return error ? (
    <p className="error-note" role="alert">
      {error}
    </p>
  ) : null
}

/** A sentence that needs to be seen, with its lamp and, at the end, what can be done about it. */
export function Notice({
  tone,
  children,
  actions,
}: {
  readonly tone: Tone
  readonly children: ReactNode
  readonly actions?: ReactNode
}) {
  return (
    <div className="notice" data-tone={tone} role={tone === 'danger' ? 'alert' : undefined}>
      <StatusDot tone={tone} lit={tone === 'attention'} />
      <div className="notice-text">{children}</div>
      {actions}
    </div>
  )
}

/** What a list shows while it holds nothing: what will be here, and the one action that fills it. */
export function EmptyState({
  title,
  children,
  action,
}: {
  readonly title: string
  readonly children?: ReactNode
  readonly action?: ReactNode
}) {
  return (
    <div className="empty">
      <strong>{title}</strong>
      {children && <p>{children}</p>}
      {action}
    </div>
  )
}

/** One setting: its label and hint, and its control at the far side. */
export function SettingRow({
  label,
  hint,
  control,
}: {
  readonly label: string
  readonly hint?: ReactNode
  readonly control?: ReactNode
}) {
  return (
    <div className="setting-row">
      <div>
        <div className="setting-label">{label}</div>
        {hint && <p className="hint">{hint}</p>}
      </div>
      {control}
    </div>
  )
}
