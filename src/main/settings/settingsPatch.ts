import { DAILY_BUDGET_RANGE, EFFORTS, TASK_BUDGET_RANGE } from '@velmora/core/types'
import {
  bool,
  type Checks,
  InvalidInput,
  num2,
  oneOf,
  record2,
  str,
  whenSent,
} from '@velmora/ground/validate'
import type { SettingsPatch } from '../../shared/bridge/index.ts'
import { mapValues } from '../../shared/mapValues.ts'
import { SWITCHES } from '../../shared/switches.ts'

export const PAGE_AUTONOMIES = ['suggest', 'guided'] as const
export const NOTIFICATION_CHOICES = ['all', 'approvals_and_failures', 'none'] as const

/** In the order in which the first problem is reported. */
const CHECKS: Checks<Required<SettingsPatch>> = {
  defaultAutonomy: value => oneOf(value, 'Default autonomy', PAGE_AUTONOMIES),
  taskBudgetUsd: value => num2(value, 'The task budget', ...TASK_BUDGET_RANGE),
  operatorDailyBudgetUsd: value => num2(value, "Velmora's daily budget", ...DAILY_BUDGET_RANGE),
  globalDailyBudgetUsd: value => num2(value, 'The daily budget for all tasks', ...DAILY_BUDGET_RANGE),
  effort: value => oneOf(value, 'Effort', EFFORTS),
  notifications: value => oneOf(value, 'Notifications', NOTIFICATION_CHOICES),
  ...mapValues(
    SWITCHES,
    ({ label }) =>
      (value: unknown) =>
        bool(value, label),
  ),
  stopShortcut: value => str(value, 'The stop shortcut', { max: 60 }),
  onboardingCompleted: value => bool(value, 'Onboarding'),
  backgroundNoticeMissed: value => {
    if (bool(value, 'The background notice'))
      throw new InvalidInput('The background notice can only be dismissed.')
    return false
  },
  damagedDatabase: value => {
    if (value !== null) throw new InvalidInput('The notice about the database can only be dismissed.')
    return null
  },
}
const PATCH_KEYS = Object.keys(CHECKS)

export function parseSettingsPatch(value: unknown): SettingsPatch {
  return whenSent<Required<SettingsPatch>>(record2(value, 'Settings', PATCH_KEYS), CHECKS)
}
