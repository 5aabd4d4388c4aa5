import '../items.css'
import './agents.css'
import { AGENT_LIMITS, type AgentDraft, type AgentView } from '@velmora/core/types'
import { useRef, useState } from 'react'
import { EmptyState, takeFocus } from '../../kit/index.ts'
import { drafts, useDraft } from '../../store/drafts.ts'
import { useUnsaved } from '../../store/unsaved.ts'
import { useAction } from '../../store/useAction.ts'
import { useAgents } from '../../store/useAgents.ts'
import { useReload } from '../../store/useReload.ts'
import { useConnections } from '../connections/useConnections.ts'
import { SettingsPanel } from '../settings/SettingsPanel.tsx'
import type { SettingsSectionProps } from '../settings/SettingsSectionProps.ts'
import { AgentCard } from './AgentCard.tsx'
import { AgentForm } from './AgentForm.tsx'
import { AGENT_FORMS, agentForm, agentPlace, type FilledForm, NEW_AGENT } from './agentForm.ts'
import { BLANK_AGENT } from './agentInput.ts'
import { DescribeCard } from './DescribeCard.tsx'
import { MemoryList } from './MemoryList.tsx'
import { OperatorHandoffForm } from './OperatorHandoffForm.tsx'

/** What is open besides the cards: at most one thing. */
type Mode = { readonly kind: 'none' | 'describe' | 'new' } | { readonly kind: 'edit'; readonly id: string }

const AGENT_EXAMPLES = [
  {
    label: 'Drafts replies to requests',
    description:
      'An agent that reviews incoming requests in my Requests folder each morning and drafts replies — never sends anything.',
  },
  {
    label: 'Sums up new downloads',
    description:
      'An agent that looks at what arrived in my Downloads folder and writes a short summary of each new file.',
  },
  {
    label: 'Tidies a report folder',
    description:
      'An agent that sorts the files in my Reports folder into subfolders by month — and asks before moving anything.',
  },
]

/** The built-in operator and the specialists that it can hand work to. */
export function AgentsPage({ label }: SettingsSectionProps) {
  const agents = useAgents()
  const tools = useReload(() => velmora.listTools()).value ?? []
  const connections = useConnections() ?? []
  const { mode, open, fillIn, touch, draftArrived } = useMode(agents)
  const [description, setDescription] = useDraft(DESCRIPTION, '')
  const drafting = useAction()
  useUnsaved(drafting.busy)
  const closing = useAction()
  /** What closed last. The keyboard goes on where it was opened. */
  const [closed, setClosed] = useState<Mode>()
  const close = () => {
    setClosed(mode)
    open({ kind: 'none' })
  }
  const draft = () => drafting.act(async () => draftArrived(await velmora.draftAgent(description)))

  const world = { agents: agents ?? [], tools, connections }
  const form = { ...world, onTouch: touch, onDone: close }
  return (
    <SettingsPanel
      title={label}
      lede="Your operator and the specialists it can hand work to. Each specialist has its own permissions, budget and memory, and is tested once before it is turned on."
      action={
        mode.kind === 'none' && (
          <button
            ref={closed && closed.kind !== 'edit' ? takeFocus : undefined}
            type="button"
            className="button primary"
            data-anchor="new-specialist"
            onClick={() => open({ kind: 'describe' })}
          >
            New specialist
          </button>
        )
      }
    >
      <div className="items agents">
        {mode.kind === 'describe' && (
          <DescribeCard
            description={description}
            onDescribe={setDescription}
            drafting={drafting}
            onDraft={draft}
            onFillIn={() => {
              const purpose = description.trim().slice(0, AGENT_LIMITS.purpose)
              fillIn(agentForm({ ...BLANK_AGENT, purpose }))
            }}
            onCancel={() => {
              setDescription('')
              closing.act(close)
            }}
          />
        )}
        {mode.kind === 'new' && (
          <AgentForm
            {...form}
            onDone={wasSaved => {
              if (wasSaved) setDescription('')
              close()
            }}
          />
        )}
        {!agents && <p className="hint">Loading agents…</p>}
        {agents?.map(agent => (
          <div key={agent.id}>
            {mode.kind !== 'edit' || mode.id !== agent.id ? (
              <AgentCard
                {...world}
                agent={agent}
                wasEdited={mode.kind === 'none' && closed?.kind === 'edit' && closed.id === agent.id}
                onEdit={() => open({ kind: 'edit', id: agent.id })}
              />
            ) : agent.builtIn ? (
              <OperatorHandoffForm {...form} operator={agent} />
            ) : (
              <AgentForm {...form} editing={agent} />
            )}
          </div>
        ))}
        {agents?.length === 1 && mode.kind === 'none' && (
          <EmptyState
            title="No specialists yet."
            action={
              <div className="examples">
                {AGENT_EXAMPLES.map(example => (
                  <button
                    key={example.label}
                    type="button"
                    className="chip"
                    title={example.description}
                    onClick={() => {
                      setDescription(example.description)
                      open({ kind: 'describe' })
                    }}
                  >
                    {example.label}
                  </button>
                ))}
              </div>
            }
          >
            Describe a job and Velmora drafts a specialist with only the access it needs. Nothing is saved
            until you review it, and it runs once while you watch before it can be turned on.
          </EmptyState>
        )}
        <SharedMemory />
      </div>
    </SettingsPanel>
  )
}

/**
 * A draft opens its form when it arrives, whatever the user did meanwhile; but one that they are filling in stays, and
 * the draft follows it.
 */
function useMode(agents: readonly AgentView[] | null) {
  const [opened, setMode] = useState(begun)
  const [, writeNew] = useDraft(agentPlace(), agentForm(BLANK_AGENT))
  const touched = useRef(opened.kind !== 'none')
  const waiting = useRef<AgentDraft>(undefined)
  const fillIn = (form: FilledForm) => {
    writeNew(form)
    touched.current = false
    setMode({ kind: 'new' })
  }
  const open = (next: Mode) => {
    const draft = next.kind === 'none' ? waiting.current : undefined
    touched.current = false
    if (!draft) return setMode(next)
    waiting.current = undefined
    fillIn(agentForm(draft.input, draft))
  }
  const draftArrived = (draft: AgentDraft) => {
    if (touched.current) waiting.current = draft
    else fillIn(agentForm(draft.input, draft))
  }
  const touch = () => {
    touched.current = true
  }
  const isGone = opened.kind === 'edit' && agents?.some(({ id }) => id === opened.id) === false
  const mode: Mode = isGone ? { kind: 'none' } : opened
  return { mode, open, fillIn, touch, draftArrived }
}

const DESCRIPTION = 'new specialist'

/** What the user was at when they left the page. */
function begun(): Mode {
  const form = drafts.findIn(AGENT_FORMS)
  if (form === NEW_AGENT) return { kind: 'new' }
  if (form !== undefined) return { kind: 'edit', id: form }
  return { kind: drafts.findIn(DESCRIPTION) === undefined ? 'none' : 'describe' }
}

function SharedMemory() {
  const [shown, setShown] = useState(false)
  return (
    <section className="shared-memory" aria-label="Shared memory" data-anchor="shared-memory">
      <div className="item-head">
        <h2>Shared memory</h2>
        <button
          type="button"
          className="button small quiet"
          aria-expanded={shown}
          onClick={() => setShown(!shown)}
        >
          {shown ? 'Hide' : 'Show'}
        </button>
      </div>
      <p className="hint">
        What you chose to share between agents. Only agents with shared memory access can read it.
      </p>
      {shown && <MemoryList agentId={null} label="Shared memory" />}
    </section>
  )
}
