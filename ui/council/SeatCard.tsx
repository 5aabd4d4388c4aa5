import { type CouncilEntry, type CouncilSeat, SILENCE_MINUTES } from '../../src/shared/bridge/index.ts'
import { CutNote, Icon } from '../kit/index.ts'
import { Markdown } from '../kit/markdown/Markdown.tsx'
import { modelName } from './seatName.ts'
import { splitChangedNote } from './splitChangedNote.ts'

interface SeatCardProps {
  readonly seat: CouncilSeat
  readonly entry: CouncilEntry | undefined
  readonly isReview: boolean
  /** The council is; a stopped one leaves entries that look as if they were. */
  readonly isRunning: boolean
}

/** What one seat says in one round. */
export function SeatCard({ seat, entry, isReview, isRunning }: SeatCardProps) {
  return (
    <section className="card seat" aria-label={seat.label}>
      <h3>
        {seat.role ?? seat.label}
        {seat.role && <span className="hint">{modelName(seat)}</span>}
      </h3>
      {entry?.text ? (
        <Reply
          text={entry.text}
          isReview={isReview}
          isDone={entry.state === 'done'}
          isLive={isRunning && entry.state === 'running'}
          isCut={entry.cut === true}
        />
      ) : (
        <Silence entry={entry} isRunning={isRunning} />
      )}
    </section>
  )
}

function Reply({
  text,
  isReview,
  isDone,
  isLive,
  isCut,
}: {
  readonly text: string
  readonly isReview: boolean
  readonly isDone: boolean
  readonly isLive: boolean
  readonly isCut: boolean
}) {
  const { body, changed } = isReview ? splitChangedNote(text) : { body: text }
  return (
    <>
      {changed ? (
        <p className="note">
          <Icon name="refresh" size={13} />
          {changed}
        </p>
      ) : (
        isReview &&
        isDone &&
        // What it changed would have stood at the end.
        !isCut && (
          <p className="note">
            <Icon name="check" size={13} />
            Kept its answer
          </p>
        )
      )}
      <Markdown text={body} {...(isLive && { className: 'live' })} />
      {isCut && <CutNote />}
    </>
  )
}

function Silence({ entry, isRunning }: Pick<SeatCardProps, 'entry' | 'isRunning'>) {
  if (entry?.state === 'failed') return <p className="error-note">{entry.error}</p>
  if (!isRunning) return <p className="hint">Stopped before it answered.</p>
  if (entry?.state === 'pending')
    return <p className="hint">Waiting its turn (one model answers one thing at a time)</p>
  return (
    <>
      <div className="answering" role="img" aria-label="Answering">
        <i />
        <i />
        <i />
      </div>
      <p className="hint">Left out if it says nothing for {SILENCE_MINUTES} minutes</p>
    </>
  )
}
