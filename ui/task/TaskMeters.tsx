import type { Autonomy } from '@velmora/core/types'
import type { TaskDetailView } from '../../src/shared/bridge/index.ts'
import { LedStrip } from '../kit/index.ts'
import { useSeconds } from '../store/useSeconds.ts'
import {
  formatBudget,
  formatCost,
  formatDuration,
  isFinishedTask,
  ledsFor,
  plural,
  stepSummary,
} from '../text/index.ts'
import { activeTimeMs, countActions, reachText } from './taskFacts.ts'

const MODES: Readonly<Record<Autonomy, string>> = { suggest: 'Suggest', guided: 'Guided', trusted: 'Trusted' }

/** What a task costs, how long it has worked and how far it got. */
export function TaskMeters({ detail }: { readonly detail: TaskDetailView }) {
  const { task, agentName, toolCalls } = detail
  const { usage, budget, autonomy, execution } = task
  const now = useSeconds(task.state === 'running' || task.state === 'planning')
  const { leds, hidden } = ledsFor(task.state, toolCalls)
  return (
    <div className="task-meters">
      <dl>
        <Meter label="Agent" value={agentName} />
        <Meter
          label={isFinishedTask(task.state) ? 'Cost' : 'Cost so far'}
          value={`${formatCost(usage.costUsd)} of ${formatBudget(budget.maxCostUsd)}`}
          code
        />
        <Meter label="Active time" value={formatDuration(activeTimeMs(detail, now))} code />
        <Meter label="Steps" value={`${usage.modelCalls} model · ${usage.toolCalls} tool`} code />
        <Meter label="Mode" value={`${MODES[autonomy]} · ${reachText(execution)}`} />
      </dl>
      <p className="task-progress">
        <LedStrip leds={leds} label={`Progress: ${stepSummary(toolCalls)}`} />
        <span className="hint">
          {hidden > 0 && `+${hidden} earlier · `}
          {plural(countActions(toolCalls), 'action')}
        </span>
      </p>
    </div>
  )
}

function Meter({
  label,
  value,
  code = false,
}: {
  readonly label: string
  readonly value: string
  /** Figures stand in the code face. */
  readonly code?: boolean
}) {
  return (
    <div>
      <dt>{label}</dt>
      <dd className={code ? 'code' : undefined}>{value}</dd>
    </div>
  )
}
