import type { Council } from '../../src/shared/bridge/index.ts'
import { CutNote, ErrorNote, Mark } from '../kit/index.ts'
import { Markdown } from '../kit/markdown/Markdown.tsx'
import { useAction } from '../store/useAction.ts'

interface VerdictProps {
  readonly council: Council
  readonly onChanged: (council: Council) => void
}

/** What the council comes to; until then, what it is doing. */
export function Verdict({ council, onChanged }: VerdictProps) {
  const { state, verdict } = council
  const isRunning = state === 'running'
  const mark = verdict?.state === 'done' ? 'idle' : isRunning ? 'running' : 'off'
  return (
    // Read out once it is whole, and not at every few words.
    <section className="verdict" aria-live="polite" aria-busy={isRunning && Boolean(verdict?.text)}>
      <Mark state={mark} />
      <h2>Verdict</h2>
      {verdict?.text ? (
        <>
          <Markdown text={verdict.text} {...(isRunning && { className: 'live' })} />
          {verdict.cut && <CutNote />}
        </>
      ) : (
        <Waiting council={council} />
      )}
      {hasUnheardAnswers(council) && <Conclude council={council} onStarted={onChanged} />}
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

/** The council ended without a verdict, but some of its members had answered. */
function hasUnheardAnswers({ state, rounds }: Council): boolean {
  return (
    (state === 'cancelled' || state === 'failed') &&
    rounds.some(({ entries }) => entries.some(({ text }) => text !== null))
  )
}

function Conclude({
  council,
  onStarted,
}: {
  readonly council: Council
  readonly onStarted: (council: Council) => void
}) {
  const { busy, error, act } = useAction()
  const conclude = () =>
    act(async () => {
      const started = await velmora.concludeCouncil(council.id)
      if (started) onStarted(started)
    })
  return (
    <>
      <ErrorNote error={error} />
      <div className="actions">
        <button type="button" className="button" disabled={busy} onClick={conclude}>
          Get a verdict from these answers
        </button>
      </div>
    </>
  )
}
