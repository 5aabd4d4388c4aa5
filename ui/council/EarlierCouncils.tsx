import { useState } from 'react'
import type { AppEvent, CouncilState } from '../../src/shared/bridge/index.ts'
import { StatusLabel } from '../kit/index.ts'
import { appStore } from '../store/useAppStore.ts'
import { useReload } from '../store/useReload.ts'
import { formatWhen, type StatusInfo } from '../text/index.ts'

const STATES: Readonly<Record<CouncilState, StatusInfo>> = {
  running: { label: 'In session', tone: 'live', lit: true, pulse: true },
  done: { label: 'Verdict', tone: 'ok' },
  cancelled: { label: 'Stopped', tone: 'idle' },
  failed: { label: 'Did not finish', tone: 'danger' },
}
const SHOWN = 12

export function EarlierCouncils() {
  const [on] = useState(stateChanges)
  const councils = useReload(() => velmora.listCouncils(), { on }).value ?? []
  if (councils.length === 0) return null
  return (
    <section aria-label="Earlier councils">
      <h2 className="section-heading">Earlier</h2>
      <ul className="earlier">
        {councils.slice(0, SHOWN).map(({ id, question, state, createdAt }) => (
          <li key={id}>
            <button
              type="button"
              className="row"
              onClick={() => appStore.go({ view: 'council', councilId: id })}
            >
              <span className="grow">{question}</span>
              <StatusLabel info={STATES[state]} />
              <span className="hint">{formatWhen(createdAt)}</span>
            </button>
          </li>
        ))}
      </ul>
    </section>
  )
}

/** A council tells of every few words that are written, but the list only shows its state. */
function stateChanges(): (event: AppEvent) => boolean {
  const known = new Map<string, CouncilState>()
  return event => {
    if (event.type !== 'council.updated') return false
    const { id, state } = event.council
    if (known.get(id) === state) return false
    known.set(id, state)
    return true
  }
}
