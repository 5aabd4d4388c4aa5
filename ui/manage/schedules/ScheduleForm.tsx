import {
  type AgentView,
  DEFAULT_AGENT_ID,
  REQUEST_LIMIT,
  SCHEDULE_LIMITS,
  type ScheduleInput,
  type ScheduleView,
  TASK_BUDGET_RANGE,
} from '@velmora/core/types'
import { ErrorNote, MoneyInput, SegmentedControl, Select } from '../../kit/index.ts'
import { useDraft } from '../../store/drafts.ts'
import { useAction } from '../../store/useAction.ts'
import { useAgents } from '../../store/useAgents.ts'
import { tooLongNote } from '../../text/index.ts'
import { Choice, ItemForm } from '../ItemForm.tsx'
import { TimetableChoice } from './TimetableChoice.tsx'
import { NEW_TIMETABLE, parseTimetable, type TimetableForm, timetableToCron } from './timetable.ts'
import { useTimetableDescription } from './useTimetableDescription.ts'

const MISSED = [
  { value: 'skip', label: 'Skip it' },
  { value: 'run_once', label: 'Run once when back' },
] as const

const AUTONOMY = [
  { value: 'guided', label: 'Guided — asks before consequential steps' },
  { value: 'suggest', label: 'Suggest — only looks and drafts' },
] as const

interface ScheduleFormProps {
  /** The schedule to change; absent for a new one. */
  readonly initial?: ScheduleView
  readonly defaultBudget: number
  /** Called when the form is to close: it was saved, or given up. */
  readonly onDone: () => void
}

/** Creates or changes a schedule. */
export function ScheduleForm({ initial, defaultBudget, onDone }: ScheduleFormProps) {
  const start = initial ? formOf(initial) : newForm(defaultBudget)
  const [form, write] = useDraft(`schedule/${initial?.id ?? NEW_SCHEDULE}`, start)
  const { name, missed, job } = form
  // A draft of an earlier version knows fewer timetables.
  const timetable = { ...NEW_TIMETABLE, ...form.timetable }
  const { busy, error, act } = useAction()
  const agents = useAgents() ?? []
  const choices = agentChoices(agents, initial?.agentId ?? DEFAULT_AGENT_ID)
  /** A specialist who does no more than that on a timetable. */
  const drafter = agents.find(
    ({ id, autonomy, builtIn }) => id === job.agentId && autonomy === 'suggest' && !builtIn,
  )
  const cron = timetableToCron(timetable)
  const description = useTimetableDescription(cron)

  const fill = (changed: Partial<Form>) => write({ ...form, ...changed })
  const change = (changed: Partial<Job>) => fill({ job: { ...job, ...changed } })
  const close = () => {
    write(start)
    onDone()
  }
  const save = () =>
    act(async () => {
      const { prompt, autonomy, budgetUsd, agentId } = job
      const input: ScheduleInput = { name, prompt, cron, missed, autonomy, budgetUsd, agentId }
      await (initial ? velmora.updateSchedule(initial.id, input) : velmora.createSchedule(input))
      close()
    })
  const isIncomplete = !name.trim() || !job.prompt.trim() || description?.ok === false
  return (
    <ItemForm
      kept
      label={initial ? `Edit ${initial.name}` : 'New schedule'}
      title={initial ? `Edit “${initial.name}”` : 'New schedule'}
      error={error}
      note={
        initial !== undefined &&
        isOtherJob(initial, job) &&
        'Changing what the job does turns the schedule off until it passes a new test run.'
      }
      buttons={
        <>
          <button type="button" className="button primary" disabled={busy || isIncomplete} onClick={save}>
            {initial ? 'Save changes' : 'Create schedule'}
          </button>
          <button type="button" className="button quiet" disabled={busy} onClick={() => act(close)}>
            Cancel
          </button>
        </>
      }
    >
      <label className="field">
        <span>Name</span>
        <input
          className="text-field"
          maxLength={SCHEDULE_LIMITS.name}
          placeholder="Morning downloads summary"
          value={name}
          onChange={event => fill({ name: event.target.value })}
        />
      </label>
      <label className="field">
        <span>What should each run do?</span>
        <textarea
          className="text-field area"
          rows={3}
          placeholder="Summarise the files that arrived in my Downloads folder since yesterday."
          value={job.prompt}
          onChange={event => change({ prompt: event.target.value })}
        />
      </label>
      <ErrorNote error={tooLongNote(job.prompt, REQUEST_LIMIT)} />
      <div className="choices">
        {choices.length > 1 && (
          <Choice
            label="Run by"
            control={
              <Select
                label="Run by"
                value={job.agentId}
                options={choices}
                onChange={agentId => change({ agentId })}
              />
            }
          />
        )}
        <TimetableChoice
          timetable={timetable}
          description={description}
          request={job.prompt}
          onChange={chosen => fill({ timetable: chosen })}
        />
        <Choice
          label="If a run is missed because Velmora was closed or the computer was asleep"
          control={
            <SegmentedControl
              label="Missed runs"
              value={missed}
              options={MISSED}
              onChange={chosen => fill({ missed: chosen })}
            />
          }
        />
        <Choice
          label="Autonomy"
          control={
            !drafter && (
              <SegmentedControl
                label="Autonomy"
                value={job.autonomy}
                options={AUTONOMY}
                onChange={autonomy => change({ autonomy })}
              />
            )
          }
        >
          <p className="hint">
            {drafter && `${drafter.name} is set to Suggest: it only looks and drafts, on a schedule too. `}
            Scheduled runs are never fully trusted. Approvals wait in Needs you (and on paired devices); a run
            that wants the mouse and keyboard asks first.
          </p>
        </Choice>
        <Choice
          label="Budget per run"
          control={
            <MoneyInput
              label="Budget per run"
              range={TASK_BUDGET_RANGE}
              value={job.budgetUsd ?? defaultBudget}
              onChange={budgetUsd => change({ budgetUsd })}
            />
          }
        />
      </div>
    </ItemForm>
  )
}

/** Names the form of a schedule that isn't there yet. */
export const NEW_SCHEDULE = 'new'

interface Form {
  readonly name: string
  readonly timetable: TimetableForm
  readonly missed: ScheduleView['missed']
  readonly job: Job
}

/** What a run does. A budget of null leaves it to the agent's own, until the user sets one. */
type Job = Pick<ScheduleView, 'prompt' | 'autonomy' | 'agentId' | 'budgetUsd'>

function newForm(budgetUsd: number): Form {
  const job: Job = { prompt: '', autonomy: 'guided', agentId: DEFAULT_AGENT_ID, budgetUsd }
  return { name: '', timetable: NEW_TIMETABLE, missed: 'skip', job }
}

function formOf({ name, cron, missed, prompt, autonomy, agentId, budgetUsd }: ScheduleView): Form {
  return { name, timetable: parseTimetable(cron), missed, job: { prompt, autonomy, agentId, budgetUsd } }
}

function isOtherJob(stored: Job, job: Job): boolean {
  return (
    stored.prompt !== job.prompt.trim() ||
    stored.autonomy !== job.autonomy ||
    stored.agentId !== job.agentId ||
    stored.budgetUsd !== job.budgetUsd
  )
}

/** The agents that are on, and the schedule's own in any case. */
function agentChoices(agents: readonly AgentView[], own: string) {
  return agents
    .filter(({ id, enabled }) => enabled || id === own)
    .map(({ id, name, enabled }) => ({ value: id, label: enabled ? name : `${name} (off)` }))
}
