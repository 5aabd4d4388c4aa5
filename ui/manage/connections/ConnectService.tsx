import { type FormEvent, useRef, useState } from 'react'
import type { Connection, ConnectionOption, ConnectionPlan } from '../../../src/shared/bridge/index.ts'
import { ErrorNote, StatusLabel, takeFocus } from '../../kit/index.ts'
import { useDraft } from '../../store/drafts.ts'
import { useAttempt } from '../../store/useAttempt.ts'
import { type BegunSetup, ConnectionSetup, Tested } from './ConnectionSetup.tsx'
import { CONNECTION_STATUS_LABELS } from './connectionLabels.ts'
import { setupForm } from './setupForm.ts'
import { useConnections } from './useConnections.ts'

/** Where the connection waits that the user has begun to set up. */
export const NEW_CONNECTION = 'new-connection'

interface Begun {
  readonly text: string
  readonly plan: ConnectionPlan | null
  readonly setup: BegunSetup | null
}

const NOTHING: Begun = { text: '', plan: null, setup: null }

/** Finds the ways to reach a service by its name, and sets one of them up. */
export function ConnectService({ onDone }: { readonly onDone: () => void }) {
  const [begun, write, latest] = useDraft(NEW_CONNECTION, NOTHING)
  const { text, plan, setup } = begun
  const [tested, setTested] = useState<Connection>()
  const connections = useConnections()
  const { error, attempt } = useAttempt()
  const change = (changed: Partial<Begun>) => write({ ...latest(), ...changed })
  const lookUps = useRef(0)

  const lookUp = (event: FormEvent) => {
    event.preventDefault()
    if (!text.trim()) return
    const turn = ++lookUps.current
    attempt(async () => {
      const found = await velmora.planConnection(text)
      // Only the latest question's answer counts, whichever comes last.
      if (turn === lookUps.current) change({ plan: found })
    })
  }
  const end = () => {
    write(NOTHING)
    onDone()
  }
  const result = tested && latestOf(tested, connections)
  if (result) return <Tested connection={result} onDone={onDone} />
  if (setup) {
    return (
      <ConnectionSetup
        begun={setup}
        onChange={changed => change({ setup: changed })}
        onTested={connection => {
          setTested(connection)
          write(NOTHING)
        }}
        onCancel={end}
      />
    )
  }
  return (
    <section className="card item-form" aria-label="Connect a service">
      <form className="field" onSubmit={lookUp}>
        <label htmlFor="service-name">Which app or service?</label>
        <div className="lookup">
          <input
            ref={takeFocus}
            data-kept
            id="service-name"
            className="text-field"
            placeholder="GitHub, Gmail, Outlook, wiki.example.com, notes.exe…"
            autoComplete="off"
            spellCheck={false}
            value={text}
            onChange={event => change({ text: event.target.value })}
          />
          <button type="submit" className="button primary" disabled={!text.trim()}>
            Find ways
          </button>
          <button type="button" className="button quiet" onClick={end}>
            Cancel
          </button>
        </div>
      </form>
      <ErrorNote error={error} />
      {plan && (
        <Ways
          plan={plan}
          onChoose={option =>
            change({ setup: { option, form: setupForm(plan.service, option), madeId: null } })
          }
        />
      )}
    </section>
  )
}

/** Its card on the same page may have changed, tested or removed it since. */
function latestOf(tested: Connection, connections: readonly Connection[] | null): Connection | undefined {
  if (!connections) return tested
  const listed = connections.find(({ id }) => id === tested.id)
  return listed && listed.updatedAt <= tested.updatedAt ? tested : listed
}

interface WaysProps {
  readonly plan: ConnectionPlan
  readonly onChoose: (option: ConnectionOption) => void
}

function Ways({ plan, onChoose }: WaysProps) {
  const { service, known, existing, options, notes } = plan
  return (
    <>
      {existing.length > 0 && (
        <p>
          Already set up:{' '}
          {existing
            .map(each => `${each.service} (${CONNECTION_STATUS_LABELS[each.status].label.toLowerCase()})`)
            .join(', ')}
          .
        </p>
      )}
      <p className="hint" role="status">
        {known
          ? `Ways to reach ${service}, safest and most reliable first:`
          : `Velmora has no ready-made connection for “${service}”. Ways it could work, safest first:`}
      </p>
      <ul className="ways">
        {options.map(option => (
          <li key={`${option.method} ${option.title}`}>
            <strong>{option.title}</strong>
            <StatusLabel info={CONNECTION_STATUS_LABELS[option.status]} />
            <div>
              <p>{option.what}</p>
              {option.needs.length > 0 && <p className="hint">Needs: {option.needs.join(' ')}</p>}
            </div>
            <button
              type="button"
              className="button small"
              aria-label={`Set up: ${option.title}`}
              disabled={option.status === 'unsupported'}
              onClick={() => onChoose(option)}
            >
              Set up
            </button>
          </li>
        ))}
      </ul>
      {notes.map(note => (
        <p key={note} className="hint">
          {note}
        </p>
      ))}
    </>
  )
}
