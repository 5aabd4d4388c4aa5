import type { PageAutonomy } from '../../src/shared/bridge/index.ts'
import { type Choice, ChoiceCards } from '../kit/index.ts'
import { useAppStore } from '../store/useAppStore.ts'
import { formatBudget } from '../text/index.ts'
import { type SettingStepProps, Step } from './Step.tsx'

const WELCOME_AUTONOMY_OPTIONS: readonly Choice<PageAutonomy>[] = [
  {
    value: 'guided',
    title: 'Guided',
    hint: 'Does the routine steps itself and stops to ask before anything consequential — sending, deleting, buying, installing.',
  },
  {
    value: 'suggest',
    title: 'Suggest',
    hint: 'Only looks and prepares a plan or a draft. Nothing else runs until you change this.',
  },
]

/** How much the agent may do by itself. */
export function DefaultsStep({ error, update, onNext }: SettingStepProps) {
  const { settings } = useAppStore()
  return (
    <Step
      id="defaults"
      title="How much may it do on its own?"
      lede="This is the default for new tasks. You can pick differently for any task, and change it in Settings."
      error={error}
      actions={
        <button type="button" className="button large primary" data-step-action onClick={onNext}>
          Continue
        </button>
      }
    >
      <ChoiceCards
        label="Default autonomy"
        value={settings?.defaultAutonomy ?? 'guided'}
        options={WELCOME_AUTONOMY_OPTIONS}
        onChange={defaultAutonomy => update({ defaultAutonomy })}
      />
      {settings && (
        <p className="hint">
          Spending stays capped: {formatBudget(settings.taskBudgetUsd)} per task and{' '}
          {formatBudget(settings.operatorDailyBudgetUsd)} a day for Velmora. Change them in Settings.
        </p>
      )}
    </Step>
  )
}
