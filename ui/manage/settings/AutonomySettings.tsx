import { DAILY_BUDGET_RANGE, TASK_BUDGET_RANGE } from '@velmora/core/types'
import type { PageAutonomy, SettingsView } from '../../../src/shared/bridge/index.ts'
import { type Choice, ChoiceCards, MoneyInput, SettingRow } from '../../kit/index.ts'
import { useSettingsUpdate } from '../../store/useSettingsUpdate.ts'
import { formatCost } from '../../text/index.ts'
import { SettingsPanel, SettingsSection } from './SettingsPanel.tsx'

const DEFAULT_AUTONOMY_OPTIONS: readonly Choice<PageAutonomy>[] = [
  {
    value: 'suggest',
    title: 'Suggest',
    hint: 'Only looks and prepares plans or drafts. Nothing else runs.',
  },
  {
    value: 'guided',
    title: 'Guided',
    hint: 'Runs permitted steps; asks before anything consequential.',
  },
]

const BUDGETS = [
  {
    setting: 'taskBudgetUsd',
    label: 'Per task (default)',
    hint: 'A task pauses when it reaches its budget.',
    field: 'Default budget per task',
    range: TASK_BUDGET_RANGE,
  },
  {
    setting: 'operatorDailyBudgetUsd',
    label: 'Velmora per day',
    hint: 'Daily cap for the default operator.',
    field: "Velmora's daily budget",
    range: DAILY_BUDGET_RANGE,
  },
  {
    setting: 'globalDailyBudgetUsd',
    label: 'Everything per day',
    hint: 'Daily cap across all agents and tasks. What the council and the code assistant spend on your key counts, too, but only tasks pause at it.',
    field: 'Daily budget for all tasks',
    range: DAILY_BUDGET_RANGE,
  },
] as const

export function AutonomySettings({ settings }: { readonly settings: SettingsView }) {
  const { error, update } = useSettingsUpdate()
  return (
    <SettingsPanel
      title="Autonomy & budgets"
      lede="The defaults for a new task. Home’s Options change them for one task only."
      error={error}
    >
      <SettingsSection
        anchor="autonomy"
        title="Autonomy"
        description="How much a new task may do on its own."
      >
        <ChoiceCards
          label="Default autonomy"
          value={settings.defaultAutonomy}
          options={DEFAULT_AUTONOMY_OPTIONS}
          onChange={defaultAutonomy => update({ defaultAutonomy })}
        />
        <p className="hint">
          Trusted workflows — running inside standing permissions — are set up per agent, in Agents.
        </p>
      </SettingsSection>
      <SettingsSection
        anchor="budgets"
        title="Budgets"
        description={`Model spend only. Spent today: ${formatCost(settings.spentTodayUsd)}.`}
      >
        {BUDGETS.map(({ setting, label, hint, field, range }) => (
          <SettingRow
            key={setting}
            label={label}
            hint={hint}
            control={
              <MoneyInput
                label={field}
                value={settings[setting]}
                range={range}
                onChange={amount => update({ [setting]: amount })}
              />
            }
          />
        ))}
      </SettingsSection>
    </SettingsPanel>
  )
}
