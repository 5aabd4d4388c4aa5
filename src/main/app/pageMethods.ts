import { applicationMethods } from '../bridge/application.ts'
import { approvalMethods } from '../bridge/approvals.ts'
import { modelKeyMethods } from '../bridge/modelKey.ts'
import { openQuestions } from '../bridge/questions.ts'
import type { BridgeFamily } from '../bridge/registerIpc.ts'
import { settingsMethods } from '../bridge/settings.ts'
import { taskMethods } from '../bridge/tasks.ts'
import type { AppContext } from './AppContext.ts'

/** What the page can ask of the engine, the settings and the application itself. */
export function pageMethods(app: AppContext): readonly BridgeFamily[] {
  const { platform, services, settings, window, automation, statusChanged, shortcutChanged } = app
  const { store, secrets, paths } = services
  return [
    taskMethods({
      ...services,
      settings,
      openQuestions: () => openQuestions(services),
      stopAll: reason => automation.stopAll(reason),
    }),
    approvalMethods(services),
    settingsMethods({
      settings,
      store,
      userData: paths.userData,
      platform,
      mainWindow: () => window.get(),
      settingsChanged: shortcutChanged,
    }),
    modelKeyMethods({
      secrets,
      platform,
      apiKeyChanged() {
        // The account's status says whether there is a key.
        window.send({ type: 'account.changed' })
        statusChanged()
      },
    }),
    applicationMethods({
      ...services,
      platform,
      rendererSubscribed: () => window.subscribed(),
    }),
  ]
}
