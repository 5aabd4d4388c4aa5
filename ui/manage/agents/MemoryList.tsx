import { ErrorNote, singlePress } from '../../kit/index.ts'
import { useAction } from '../../store/useAction.ts'
import { useReload } from '../../store/useReload.ts'
import { formatWhen } from '../../text/index.ts'

interface MemoryListProps {
  /** Null for what is shared between agents. Give the list another key with another agent. */
  readonly agentId: string | null
  readonly label: string
}

/** What an agent remembers, which the user can share and delete. */
export function MemoryList({ agentId, label }: MemoryListProps) {
  const { value: memories, error: loadError, reload } = useReload(() => velmora.listMemories(agentId))
  const { busy, error, act } = useAction()
  const change = (run: () => Promise<unknown>) =>
    act(async () => {
      await run()
      await reload()
    })
  if (!memories)
    return (
      <div className="item-panel hint">{loadError ? <ErrorNote error={loadError} /> : 'Loading memory…'}</div>
    )
  return (
    <div className="item-panel">
      <ErrorNote error={error ?? loadError} />
      {memories.length === 0 && <p className="hint">Nothing remembered yet.</p>}
      <ul className="memories" aria-label={label} {...singlePress}>
        {memories.map(({ id, text, createdAt, promotedFrom }) => (
          <li key={id}>
            <div>
              <p className="item-text">{text}</p>
              <p className="hint">
                {formatWhen(createdAt)}
                {promotedFrom && ` · shared from ${promotedFrom}`}
              </p>
            </div>
            {agentId !== null && (
              <button
                type="button"
                className="button small quiet"
                title="Make it readable by agents with shared memory"
                disabled={busy}
                onClick={() => change(() => velmora.shareMemory(id))}
              >
                Share
              </button>
            )}
            <button
              type="button"
              className="button small quiet"
              disabled={busy}
              onClick={() => change(() => velmora.deleteMemory(id))}
            >
              Delete
            </button>
          </li>
        ))}
      </ul>
    </div>
  )
}
