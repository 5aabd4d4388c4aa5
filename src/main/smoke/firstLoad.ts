import type { ProviderStatus } from '@velmora/core'
import type { ShortcutStatus } from '../../shared/bridge/index.ts'

/** What the page saw when it had loaded its first state. */
export type FirstLoad =
  | { readonly appReady: false }
  | {
      readonly appReady: true
      readonly tasks: number
      readonly providers: readonly ProviderStatus[]
      readonly engineReady: boolean
      readonly automationEnabled: boolean
      readonly shortcut: ShortcutStatus
      readonly navItems: number
    }

/** Runs in the page and reads through the same bridge as the interface. */
export const PROBE = `(async () => {
  const started = Date.now()
  while (document.documentElement.dataset.appReady !== '1') {
    if (Date.now() - started > 20000) return { appReady: false }
    await new Promise(resolve => setTimeout(resolve, 100))
  }
  const [tasks, providers, state, settings] = await Promise.all([
    velmora.listTasks({ limit: 20 }),
    velmora.providerStatuses(),
    velmora.getAppState(),
    velmora.getSettings(),
  ])
  return {
    appReady: true,
    tasks: tasks.length,
    providers,
    engineReady: state.engineReady,
    automationEnabled: state.automationEnabled,
    shortcut: settings.stopShortcut,
    navItems: document.querySelectorAll('[data-nav]').length,
  }
})()`
