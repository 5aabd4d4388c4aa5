import {
  type ActionClass,
  AGENT_RANGES,
  type AgentInput,
  budgetWith,
  EFFORTS,
  NEW_SPECIALIST,
} from '@velmora/core/types'
import { MoneyInput, NumberInput, SegmentedControl, Select } from '../../kit/index.ts'
import { Choice } from '../ItemForm.tsx'
import { CheckList } from './CheckList.tsx'

const MINUTE = 60_000
const [SHORTEST, LONGEST] = AGENT_RANGES.maxDurationMs
const ON_OWN_MODEL = budgetWith({ id: 'local' }, '', NEW_SPECIALIST.budget)

const SCOPES = [
  { value: 'strict', label: 'Refused — only what is listed' },
  { value: 'open', label: 'Asks you on first use' },
] as const

const AUTONOMIES = [
  { value: 'suggest', label: 'Suggest' },
  { value: 'guided', label: 'Guided' },
  { value: 'trusted', label: 'Trusted' },
] as const

const AUTONOMY_HINTS = {
  suggest: 'Only looks and drafts; nothing is changed.',
  guided: 'Consequential steps ask you first.',
  trusted:
    'Steps covered by an exact trusted-workflow rule run without asking. Buying, installing and security changes always ask.',
}

const ALWAYS_ASK_OPTIONS: readonly { readonly value: ActionClass; readonly label: string }[] = [
  { value: 'write_local', label: 'saving or changing files' },
  { value: 'execute', label: 'running programs' },
  { value: 'input', label: 'typing and clicking in apps' },
  { value: 'navigate', label: 'opening apps and websites' },
]

const MEMORY = [
  { value: 'private', label: 'Private' },
  { value: 'shared_read', label: 'Read shared' },
  { value: 'shared_write', label: 'Read + write shared' },
] as const

const EFFORT_LEVELS = EFFORTS.map(value => ({ value, label: value }))

const NOTICES = [
  { value: 'onComplete', label: 'finishes' },
  { value: 'onApproval', label: 'needs my approval or an answer' },
  { value: 'onFailure', label: 'fails or stops' },
] as const

interface ConductChoicesProps {
  readonly input: AgentInput
  readonly change: (changed: Partial<AgentInput>) => void
}

/** How far an agent may go on its own, what it may spend, and when the user hears of it. */
export function ConductChoices({ input, change }: ConductChoicesProps) {
  const { grants, alwaysAsk = [], model } = input
  const { autonomy = NEW_SPECIALIST.autonomy, memoryScope = NEW_SPECIALIST.memoryScope } = input
  const budget = { ...NEW_SPECIALIST.budget, ...input.budget }
  const notices = { ...NEW_SPECIALIST.notifications, ...input.notifications }
  return (
    <>
      <Choice
        label="Anything else"
        control={
          <SegmentedControl
            label="Scope"
            value={grants?.scope ?? NEW_SPECIALIST.scope}
            options={SCOPES}
            onChange={scope => change({ grants: { ...grants, scope } })}
          />
        }
      />
      <Choice
        label="Autonomy"
        control={
          <SegmentedControl
            label="Autonomy"
            value={autonomy}
            options={AUTONOMIES}
            onChange={autonomy => change({ autonomy })}
          />
        }
      >
        <p className="hint">
          {AUTONOMY_HINTS[autonomy]} Work it does for another agent never gets more autonomy than that agent
          has.
        </p>
        <div className="always-ask">
          <span>Always ask before:</span>
          <CheckList
            options={ALWAYS_ASK_OPTIONS.map(option => ({
              ...option,
              name: `Always ask before: ${option.label}`,
            }))}
            chosen={alwaysAsk}
            onChange={alwaysAsk => change({ alwaysAsk })}
          />
        </div>
      </Choice>
      <Choice
        label="Memory"
        control={
          <SegmentedControl
            label="Memory"
            value={memoryScope}
            options={MEMORY}
            onChange={memoryScope => change({ memoryScope })}
          />
        }
      />
      <Choice
        label="Thinking effort"
        control={
          <Select
            label="Thinking effort"
            value={model?.effort ?? NEW_SPECIALIST.effort}
            options={EFFORT_LEVELS}
            onChange={effort => change({ model: { ...model, effort } })}
          />
        }
      />
      <Choice
        label="Budget"
        control={
          <div className="amounts">
            <span>
              <MoneyInput
                label="Per run"
                range={AGENT_RANGES.perRunUsd}
                value={budget.perRunUsd}
                onChange={perRunUsd => change({ budget: { ...input.budget, perRunUsd } })}
              />
              per run
            </span>
            <span>
              <MoneyInput
                label="Per day"
                range={AGENT_RANGES.perDayUsd}
                value={budget.perDayUsd}
                onChange={perDayUsd => change({ budget: { ...input.budget, perDayUsd } })}
              />
              per day
            </span>
          </div>
        }
      />
      <Choice
        label="Limits for each run"
        control={
          <div className="amounts">
            <span>
              <NumberInput
                label="Step limit"
                range={AGENT_RANGES.maxSteps}
                value={budget.maxSteps}
                onChange={maxSteps => change({ budget: { ...input.budget, maxSteps } })}
              />
              steps
            </span>
            <span>
              <NumberInput
                label="Time limit in minutes"
                range={[SHORTEST / MINUTE, LONGEST / MINUTE]}
                value={Math.round(budget.maxDurationMs / MINUTE)}
                onChange={minutes => change({ budget: { ...input.budget, maxDurationMs: minutes * MINUTE } })}
              />
              minutes of active work
            </span>
          </div>
        }
      >
        <p className="hint">
          A run that reaches a limit pauses and tells you; you can resume it. With a model on this computer,
          it may take {ON_OWN_MODEL.maxSteps} steps and work for {ON_OWN_MODEL.maxDurationMs / (60 * MINUTE)}{' '}
          hours, unless you change these numbers.
        </p>
      </Choice>
      <Choice label="Tell me when it…">
        <CheckList
          options={NOTICES}
          chosen={NOTICES.map(({ value }) => value).filter(notice => notices[notice])}
          onChange={chosen => {
            const changed = NOTICES.find(({ value }) => chosen.includes(value) !== notices[value])
            if (changed)
              change({
                notifications: { ...input.notifications, [changed.value]: chosen.includes(changed.value) },
              })
          }}
        />
        <p className="hint">The overall notification setting in Settings → General applies too.</p>
      </Choice>
    </>
  )
}
