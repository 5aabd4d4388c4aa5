import type { SettingsPatch } from '../../src/shared/bridge/index.ts'
import { appStore } from './useAppStore.ts'
import { type Attempt, useAttempt } from './useAttempt.ts'

export interface SettingsUpdate extends Attempt {
  readonly update: (patch: SettingsPatch) => Promise<void>
}

/** Saves settings at once. Controls draw from the store, so that a refused change shows the stored value again. */
export function useSettingsUpdate(): SettingsUpdate {
  const attempt = useAttempt()
  const update = (patch: SettingsPatch) =>
    attempt.attempt(async () => {
      try {
        appStore.setSettings(await velmora.updateSettings(patch))
      } catch (thrown) {
        appStore.refreshSettings()
        throw thrown
      }
    })
  return { ...attempt, update }
}
