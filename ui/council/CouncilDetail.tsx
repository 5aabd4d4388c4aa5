import { useLayoutEffect, useState } from 'react'
import type { Council } from '../../src/shared/bridge/index.ts'
import { focusHeading } from '../app/useArrival.ts'
import { EmptyState, Icon, TabList, tabId } from '../kit/index.ts'
import { useAction } from '../store/useAction.ts'
import { appStore } from '../store/useAppStore.ts'
import { formatWhen, plural } from '../text/index.ts'
import { CouncilProgress } from './CouncilProgress.tsx'
import { SeatCard } from './SeatCard.tsx'
import { modelName } from './seatName.ts'
import { useCouncil } from './useCouncil.ts'
import { Verdict } from './Verdict.tsx'

/** One council, as it goes on. */
export function CouncilDetail({ councilId }: { readonly councilId: string }) {
  const { council, take } = useCouncil(councilId)
  if (council === undefined) return <p className="hint">Loading…</p>
  if (council === null) {
    return (
      <EmptyState
        title="This council is no longer here."
        action={
          <button type="button" className="button" onClick={() => appStore.go({ view: 'council' })}>
            New council
          </button>
        }
      />
    )
  }
  return (
    <article className="council">
      <Head council={council} onStopped={take} />
      <Verdict council={council} onChanged={take} />
      <Rounds council={council} />
    </article>
  )
}

function Head({
  council,
  onStopped,
}: {
  readonly council: Council
  readonly onStopped: (council: Council) => void
}) {
  const { id, question, createdAt, state } = council
  const { busy, act } = useAction()
  useLayoutEffect(focusHeading, [])
  const stop = () =>
    act(async () => {
      const stopped = await velmora.cancelCouncil(id)
      if (stopped) onStopped(stopped)
    })
  return (
    <header className="council-head">
      <button type="button" className="button quiet back" onClick={() => appStore.go({ view: 'council' })}>
        <Icon name="arrow-left" size={15} />
        All councils
      </button>
      <div>
        <Question text={question} />
        <p className="figures">
          {whoSits(council)} · {formatWhen(createdAt)}
          {state === 'cancelled' && ' · stopped'}
          {state === 'failed' && ' · did not finish'}
        </p>
      </div>
      {state === 'running' && (
        <button type="button" className="button small danger" disabled={busy} onClick={stop}>
          <Icon name="stop" size={13} />
          Stop
        </button>
      )}
      <CouncilProgress council={council} />
    </header>
  )
}

const LONG = 240

function Question({ text }: { readonly text: string }) {
  if (text.length <= LONG) return <h1 className="page-heading">{text}</h1>
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
    <h1 className="long-question" tabIndex={0}>
      {text}
    </h1>
  )
}

function whoSits({ singleModel, seats }: Council): string {
  return singleModel
    ? `Three perspectives on ${modelName(seats[0]) ?? 'one model'}`
    : plural(seats.length, 'model')
}

const ROUND_LABELS = { answer: 'Their own answers', review: 'After reading each other' } as const
const PANEL = 'council-round'

/** What each seat says. A round that begins is shown; until then the user's choice holds. */
function Rounds({ council }: { readonly council: Council }) {
  const { rounds, seats, state } = council
  const [choice, choose] = useState({ among: 0, index: 0 })
  const index = choice.among === rounds.length ? choice.index : rounds.length - 1
  const round = rounds[index]
  if (!round) return null
  const cards = (
    <div className="seats" data-seats={seats.length}>
      {seats.map((seat, place) => (
        <SeatCard
          key={seat.id}
          seat={seat}
          entry={round.entries[place]}
          isReview={round.kind === 'review'}
          isRunning={state === 'running'}
        />
      ))}
    </div>
  )
  if (rounds.length === 1) return cards
  return (
    <section>
      <TabList
        label="Round"
        tabs={rounds.map(({ kind }) => ({ id: kind, label: ROUND_LABELS[kind] }))}
        selected={round.kind}
        onSelect={kind =>
          choose({ among: rounds.length, index: rounds.findIndex(other => other.kind === kind) })
        }
        panelId={PANEL}
      />
      <div id={PANEL} role="tabpanel" aria-labelledby={tabId(PANEL, round.kind)}>
        {cards}
      </div>
    </section>
  )
}
