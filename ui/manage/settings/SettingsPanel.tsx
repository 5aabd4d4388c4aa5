import type { ReactNode } from 'react'
import { Notice } from '../../kit/index.ts'

/** A section's page: what it is about, what went wrong in it, and its blocks. */
export function SettingsPanel({
  title,
  lede,
  error,
  action,
  children,
}: {
  readonly title: string
  readonly lede: string
  /** The one button that the page is for. */
  readonly action?: ReactNode
  readonly error?: string | null
  readonly children?: ReactNode
}) {
  return (
    <>
      <header>
        <h1 className="page-heading">{title}</h1>
        {action}
        <p className="lede">{lede}</p>
      </header>
      {error && <Notice tone="danger">{error}</Notice>}
      {children}
    </>
  )
}

/** A titled block of settings. Searches and links find it by its anchor. */
export function SettingsSection({
  title,
  description,
  anchor,
  children,
}: {
  readonly title: string
  readonly description?: string | undefined
  readonly anchor?: string
  readonly children?: ReactNode
}) {
  return (
    <section className="settings-section" aria-label={title} data-anchor={anchor}>
      <h2 className="section-heading">{title}</h2>
      {description && <p className="section-description">{description}</p>}
      {children}
    </section>
  )
}
