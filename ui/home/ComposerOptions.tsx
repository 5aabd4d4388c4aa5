import { TASK_BUDGET_RANGE } from '@velmora/core/types'
import type { PageAutonomy } from '../../src/shared/bridge/index.ts'
import { MoneyInput, SegmentedControl, type SegmentOption, Select, SettingRow } from '../kit/index.ts'
import { runsOnOwnKey } from '../store/ownKey.ts'
import { useAppStore } from '../store/useAppStore.ts'
import { ModelSelect } from './ModelSelect.tsx'
import type { TaskOptions } from './useTaskOptions.ts'

export const AUTONOMY_OPTIONS: readonly SegmentOption<PageAutonomy>[] = [
  { value: 'guided', label: 'Do it' },
  { value: 'suggest', label: 'Plan only' },
]

interface ComposerOptionsProps {
  readonly options: TaskOptions
  /** A change of model is under way. */
  readonly switchingModel: boolean
  readonly onModel: (choice: string) => void
  readonly onReset: () => void
}

/** What can be chosen for the next task. */
export function ComposerOptions({ options, switchingModel, onModel, onReset }: ComposerOptionsProps) {
  const { account } = useAppStore()
  const { request, agents, agentId, changed } = options
  const onOwnKey = runsOnOwnKey(account)
  return (
    <fieldset className="composer-options" aria-label="Options">
      <SettingRow
        label="Model"
        hint="Runs this and later tasks"
        control={<ModelSelect disabled={switchingModel} onChoose={onModel} />}
      />
      <SettingRow
        label="How it works"
        hint={
          request.autonomy === 'suggest'
            ? 'Only looks and plans; nothing runs.'
            : 'Does it, and asks before anything big.'
        }
        control={
          <SegmentedControl
            label="How it works"
            value={request.autonomy}
            options={AUTONOMY_OPTIONS}
            onChange={options.setAutonomy}
          />
        }
      />
      {agents.length > 1 && (
        <SettingRow
          label="Agent"
          hint="A specialist with its own permissions"
          control={
            <Select
              label="Agent"
              value={agentId}
              options={agents.map(({ id, name }) => ({ value: id, label: name }))}
              onChange={options.setAgent}
            />
          }
        />
      )}
      {onOwnKey && (
        <SettingRow
          label="Spending limit"
          hint="Your key is billed by Anthropic; the task pauses here"
          control={
            <MoneyInput
              label="Spending limit for this task"
              value={request.budgetUsd}
              range={TASK_BUDGET_RANGE}
              onChange={options.setBudget}
            />
          }
        />
      )}
      {changed && (
        <footer className="composer-options-foot">
          <span className="hint">These choices apply to this task only.</span>
          <button type="button" className="button small quiet" onClick={onReset}>
            Use defaults
          </button>
        </footer>
      )}
    </fieldset>
  )
}
