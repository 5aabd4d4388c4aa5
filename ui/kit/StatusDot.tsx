import type { StatusInfo } from '../text/index.ts'

/** A lamp. It never stands alone: a word beside it says the same. */
export function StatusDot({ tone, lit, pulse, hollow }: Omit<StatusInfo, 'label'>) {
  const flags = [lit && 'lit', pulse && 'pulse', hollow && 'hollow'].filter(Boolean)
  return <span className={['status-dot', ...flags].join(' ')} data-tone={tone} aria-hidden />
}

export function StatusLabel({ info, label }: { readonly info: StatusInfo; readonly label?: string }) {
  const { label: usual, ...lamp } = info
  return (
    <span className="status-label" data-tone={info.tone}>
      <StatusDot {...lamp} />
      {label ?? usual}
    </span>
  )
}
