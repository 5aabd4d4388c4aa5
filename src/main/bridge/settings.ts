import type { SqliteStore } from '@velmora/core'
import type { AppWindow, Platform } from '@velmora/platform'
import type { SettingsMethods } from '../../shared/bridge/index.ts'
import { changeOperatorGrants, operatorView } from '../settings/operator.ts'
import type { SettingsService } from '../settings/settings.ts'
import { parseSettingsPatch } from '../settings/settingsPatch.ts'
import type { ModelKeyMethods } from './modelKey.ts'
import type { Handlers } from './registerIpc.ts'

interface SettingsServices {
  readonly settings: SettingsService
  readonly store: SqliteStore
  readonly userData: string
  readonly platform: Pick<Platform, 'dialogs'>
  readonly mainWindow: () => AppWindow | undefined
  /** Tray and indicator show the stop shortcut. */
  readonly settingsChanged: () => void
}

/** The settings page and what the user lets the operator use. */
export function settingsMethods(
  services: SettingsServices,
): Handlers<Omit<SettingsMethods, keyof ModelKeyMethods>> {
  const { settings, store, userData, platform, mainWindow, settingsChanged } = services
  return {
    getSettings: () => settings.get(),
    updateSettings: async patch => {
      const view = await settings.update(parseSettingsPatch(patch))
      settingsChanged()
      return view
    },
    getOperator: () => operatorView(store),
    updateOperatorGrants: change => changeOperatorGrants(store, change, userData),
    chooseDirectory: () =>
      platform.dialogs.pickFolder(
        { title: 'Choose a folder Velmora may use', mayCreate: false },
        mainWindow(),
      ),
  }
}
