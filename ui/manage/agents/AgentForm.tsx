import { AGENT_LIMITS, type AgentInput, type AgentView } from '@velmora/core/types'
import type { Connection, ToolView } from '../../../src/shared/bridge/index.ts'
import { ErrorNote } from '../../kit/index.ts'
import { useDraft } from '../../store/drafts.ts'
import { useAction } from '../../store/useAction.ts'
import { splitLines, tooLongNote } from '../../text/index.ts'
import { Choice, ItemForm } from '../ItemForm.tsx'
import { agentForm, agentPlace, type FilledForm } from './agentForm.ts'
import { agentInput, BLANK_AGENT } from './agentInput.ts'
import { CheckList } from './CheckList.tsx'
import { ConductChoices } from './ConductChoices.tsx'
import { connectionOption, NO_CONNECTIONS } from './connectionOption.ts'
import { DraftNotes } from './DraftNotes.tsx'
import { FolderChoice } from './FolderChoice.tsx'
import { ToolChoices } from './ToolChoices.tsx'
import { savedTools } from './toolGrants.ts'

interface AgentFormProps {
  /** The specialist to change; absent for a new one. */
  readonly editing?: AgentView
  readonly tools: readonly ToolView[]
  readonly agents: readonly AgentView[]
  readonly connections: readonly Connection[]
  /** Called when the user begins to fill it in. */
  readonly onTouch: () => void
  /** Called when the form is to close: it was saved, or given up. */
  readonly onDone: (wasSaved: boolean) => void
}

/** Creates or changes a specialist: what it is for, and exactly what it may use. */
export function AgentForm(props: AgentFormProps) {
  const { editing, tools, agents, connections, onTouch, onDone } = props
  const initial = agentForm(editing ? agentInput(editing) : BLANK_AGENT)
  const [form, write, latest] = useDraft(agentPlace(editing), initial)
  const { input, apps, sites, criteria, draft } = form
  const { busy, error, act } = useAction()
  const { name, purpose, instructions = '', grants, accounts = [], delegation, outputFormat = '' } = input
  const targets = delegation?.canDelegateTo ?? []
  const others = agents.filter(({ id }) => id !== editing?.id)

  const fill = (changed: Partial<FilledForm>) => {
    onTouch()
    write({ ...latest(), ...changed })
  }
  const change = (changed: Partial<AgentInput>) => fill({ input: { ...latest().input, ...changed } })
  /** Made to the folders as they stand by then: choosing one takes a while, in which the rest can change. */
  const changeFolders = (changed: (folders: readonly string[]) => readonly string[]) => {
    const { grants } = latest().input
    change({ grants: { ...grants, directories: changed(grants?.directories ?? []) } })
  }
  const close = (wasSaved: boolean) => {
    write(initial)
    onDone(wasSaved)
  }
  const save = () =>
    act(async () => {
      const delegates = targets.length > 0
      const saved: AgentInput = {
        ...input,
        grants: {
          ...grants,
          tools: savedTools(grants?.tools ?? [], delegates),
          apps: splitLines(apps),
          domains: splitLines(sites),
        },
        successCriteria: splitLines(criteria),
        delegation: {
          canDelegateTo: targets,
          maxDepth: delegates ? Math.max(1, delegation?.maxDepth ?? 1) : 0,
        },
      }
      await (editing ? velmora.updateAgent(editing.id, saved) : velmora.createAgent(saved))
      close(true)
    })
  return (
    <ItemForm
      kept
      label={editing ? `Edit ${editing.name}` : 'New specialist'}
      title={editing ? `Edit “${editing.name}”` : 'New specialist'}
      error={error}
      buttons={
        <>
          <button type="button" className="button primary" disabled={busy || !name.trim()} onClick={save}>
            {editing ? 'Save changes' : 'Create specialist'}
          </button>
          <button
            type="button"
            className="button quiet"
            disabled={busy}
            onClick={() => act(() => close(false))}
          >
            Cancel
          </button>
        </>
      }
    >
      {draft && <DraftNotes draft={draft} />}
      {editing && (
        <p className="hint">
          Changing what it does (instructions, permissions, autonomy, memory, delegation) turns it off until
          it passes a new test run.
        </p>
      )}
      <div className="columns name-purpose">
        <label className="field">
          <span>Name</span>
          <input
            className="text-field"
            maxLength={AGENT_LIMITS.name}
            value={name}
            onChange={event => change({ name: event.target.value })}
          />
        </label>
        <label className="field">
          <span>Purpose</span>
          <input
            className="text-field"
            value={purpose}
            onChange={event => change({ purpose: event.target.value })}
          />
        </label>
      </div>
      <ErrorNote error={tooLongNote(purpose, AGENT_LIMITS.purpose, { readsFiles: false })} />
      <label className="field">
        <span>Instructions</span>
        <textarea
          className="text-field area"
          rows={4}
          value={instructions}
          onChange={event => change({ instructions: event.target.value })}
        />
      </label>
      <ErrorNote error={tooLongNote(instructions, AGENT_LIMITS.instructions)} />
      <ToolChoices
        tools={tools}
        grants={grants?.tools ?? []}
        onChange={tools => change({ grants: { ...grants, tools } })}
      />
      <div className="columns">
        <FolderChoice folders={grants?.directories ?? []} onChange={changeFolders} />
        {(tools.some(({ category }) => category === 'desktop') || apps !== '') && (
          <Lines
            label="Apps"
            aside="(one per line, e.g. notepad.exe)"
            rows={3}
            text={apps}
            onChange={apps => fill({ apps })}
          />
        )}
        <Lines
          label="Websites"
          aside="(one per line, e.g. example.com)"
          rows={3}
          text={sites}
          onChange={sites => fill({ sites })}
        />
      </div>
      <div className="choices">
        <ConductChoices input={input} change={change} />
        <Choice label="Connections it may use">
          {connections.length === 0 && <p className="hint">{NO_CONNECTIONS}</p>}
          <CheckList
            options={connections.map(connectionOption)}
            chosen={accounts}
            onChange={accounts => change({ accounts })}
          />
          <p className="hint">
            It gets exactly what a connection provides (its tools, sites, apps or folders) — nothing else.
            Work it does for another agent uses only connections both have.
          </p>
        </Choice>
        {others.length > 0 && (
          <Choice label="Can hand work to">
            <CheckList
              options={others.map(({ id, name }) => ({ value: id, label: name }))}
              chosen={targets}
              onChange={canDelegateTo => change({ delegation: { ...delegation, canDelegateTo } })}
            />
            <p className="hint">
              A specialist it hands work to gets only permissions both have, at most its autonomy, and a share
              of its budget.
            </p>
          </Choice>
        )}
      </div>
      <div className="columns">
        <Lines
          label="Output format"
          aside="(optional)"
          rows={2}
          text={outputFormat}
          onChange={outputFormat => change({ outputFormat })}
        />
        <Lines
          label="Success criteria — one per line"
          aside="(optional)"
          rows={2}
          text={criteria}
          onChange={criteria => fill({ criteria })}
        />
      </div>
      <ErrorNote error={tooLongNote(outputFormat, AGENT_LIMITS.outputFormat)} />
    </ItemForm>
  )
}

/** A text that becomes a list, or stays one text, when the form is saved. */
function Lines({
  label,
  aside,
  text,
  onChange,
  ...area
}: {
  readonly label: string
  readonly aside: string
  readonly text: string
  readonly onChange: (text: string) => void
  readonly rows: number
  readonly maxLength?: number
}) {
  return (
    <label className="field">
      <span>
        {label} <span className="aside">{aside}</span>
      </span>
      <textarea
        {...area}
        className="text-field area"
        value={text}
        onChange={event => onChange(event.target.value)}
      />
    </label>
  )
}
