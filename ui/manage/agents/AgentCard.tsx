import { type AgentView, REQUEST_LIMIT } from '@velmora/core/types'
import { useState } from 'react'
import type { Connection, ToolView } from '../../../src/shared/bridge/index.ts'
import { ConfirmButton, ErrorNote, StatusLabel, Switch, takeFocus } from '../../kit/index.ts'
import { useDraft } from '../../store/drafts.ts'
import { useAction } from '../../store/useAction.ts'
import { appStore } from '../../store/useAppStore.ts'
import { type StatusInfo, tooLongNote } from '../../text/index.ts'
import { OpenTestRun } from '../OpenTestRun.tsx'
import { duringTest, untilTurnedOn } from '../schedules/scheduleLabels.ts'
import { AgentFacts } from './AgentFacts.tsx'
import { MemoryList } from './MemoryList.tsx'

interface AgentCardProps {
  readonly agent: AgentView
  readonly agents: readonly AgentView[]
  readonly tools: readonly ToolView[]
  readonly connections: readonly Connection[]
  /** It comes back from its form, with the keyboard. */
  readonly wasEdited: boolean
  readonly onEdit: () => void
}

/** One agent: what it may do, how its test went, and what it remembers. */
export function AgentCard({ agent, wasEdited, onEdit, ...world }: AgentCardProps) {
  const { id, name, purpose, builtIn, enabled, test } = agent
  const { busy, error, act } = useAction()
  const [request, setRequest] = useDraft(`agent-test/${id}`, purpose)
  const [testOpen, setTestOpen] = useState(request !== purpose)
  const [memoryShown, setMemoryShown] = useState(false)
  const runTest = () =>
    act(async () => {
      const task = await velmora.testAgent(id, request)
      setRequest(purpose)
      appStore.upsertTask(task)
      appStore.go({ view: 'task', taskId: task.id })
    })
  return (
    <article className="card item" data-agent={id}>
      <div className="item-head">
        <h2>{name}</h2>
        <StatusLabel info={agentStatusLabel(agent)} />
        {!builtIn && (
          <Switch
            label={`Turn ${enabled ? 'off' : 'on'} ${name}`}
            checked={enabled}
            disabled={busy || (!enabled && test.state !== 'passed')}
            onChange={on => act(() => velmora.setAgentEnabled(id, on))}
          />
        )}
      </div>
      <p className="item-text">{purpose || '—'}</p>
      <AgentFacts agent={agent} {...world} />
      <p className="hint">
        {noteOf(agent)} {!builtIn && <OpenTestRun test={test} />}
      </p>
      {testOpen && (
        <div className="test-request">
          <label className="field">
            <span>Test request</span>
            <textarea
              data-kept
              ref={takeFocus}
              className="text-field area"
              rows={2}
              value={request}
              onChange={event => setRequest(event.target.value)}
            />
          </label>
          <ErrorNote error={tooLongNote(request, REQUEST_LIMIT)} />
          <div className="actions">
            <button
              type="button"
              className="button small"
              disabled={busy || !request.trim()}
              onClick={runTest}
            >
              Run test now
            </button>
            <button
              type="button"
              className="button small quiet"
              onClick={() =>
                act(() => {
                  setRequest(purpose)
                  setTestOpen(false)
                })
              }
            >
              Cancel
            </button>
          </div>
        </div>
      )}
      <ErrorNote error={error} />
      <div className="actions">
        {!builtIn && !testOpen && (
          <button
            type="button"
            className="button small"
            disabled={busy || test.state === 'running'}
            onClick={() => setTestOpen(true)}
          >
            {test.state === 'passed' ? 'Test again' : 'Run a test'}
          </button>
        )}
        <button
          ref={wasEdited ? takeFocus : undefined}
          type="button"
          className="button small"
          disabled={busy}
          onClick={onEdit}
        >
          {builtIn ? 'Specialists and connections' : 'Edit'}
        </button>
        <button
          type="button"
          className="button small quiet"
          aria-expanded={memoryShown}
          onClick={() => setMemoryShown(!memoryShown)}
        >
          {memoryShown ? 'Hide memory' : 'Memory'}
        </button>
        {!builtIn && (
          <span className="end">
            <ConfirmButton
              label="Delete"
              confirmLabel="Yes, delete"
              disabled={busy}
              onConfirm={() => act(() => velmora.deleteAgent(id))}
            />
          </span>
        )}
      </div>
      {memoryShown && <MemoryList agentId={id} label={`Memory of ${name}`} />}
    </article>
  )
}

function agentStatusLabel({ builtIn, enabled, test }: AgentView): StatusInfo {
  if (builtIn || enabled) return { label: builtIn ? 'Built in' : 'On', tone: 'ok', lit: true }
  return untilTurnedOn(test)
}

function noteOf({ builtIn, test }: AgentView): string {
  if (builtIn)
    return 'The general operator. Its own permissions are in Settings → Permissions; here you choose which specialists it may hand work to and which connections it may use.'
  switch (test.state) {
    case 'passed':
      return 'Test run passed.'
    case 'running':
      return duringTest(test, 'specialist')
    case 'failed':
      return `${test.detail} Adjust it or test again.`
    case 'none':
      return 'Give it a small real request to run while you watch; it can be turned on after that test completes.'
  }
}
