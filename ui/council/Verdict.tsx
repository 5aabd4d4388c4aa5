import type { Council } from '../../src/shared/bridge/index.ts'
import { ErrorNote, Mark, Markdown } from '../kit/index.ts'

/** What the council comes to; until then, what it is doing. */
export function Verdict({ council }: { readonly council: Council }) {
  const { state, verdict } = council
  const isRunning = state === 'running'
  const mark = verdict?.state === 'done' ? 'idle' : isRunning ? 'running' : 'off'
  return (
    // Read out once it is whole, and not at every few words.
    <section className="verdict" aria-live="polite" aria-busy={isRunning && Boolean(verdict?.text)}>
      <Mark state={mark} />
      <h2>Verdict</h2>
      {verdict?.text ? (
        <Markdown text={verdict.text} {...(isRunning && { className: 'live' })} />
      ) : (
        <Waiting council={council} />
      )}
    </section>
  )
}

function Waiting({ council: { state, verdict, rounds, error } }: { readonly council: Council }) {
  if (state === 'running') {
    return (
      <p className="waiting">
        <span className="dots" aria-hidden>
          <i />
          <i />
          <i />
        </span>
        {verdict
          ? 'Writing the verdict from what they said'
          : rounds.length > 1
            ? 'Each member is improving its answer after reading the others'
            : 'Each member is answering on its own. The verdict comes after.'}
      </p>
    )
  }
  if (error) return <ErrorNote error={error} />
  return <p className="waiting">{state === 'cancelled' ? 'Stopped before a verdict.' : 'No verdict.'}</p>
}
