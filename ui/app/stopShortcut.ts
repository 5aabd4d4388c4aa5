import type { SettingsView } from '../../src/shared/bridge/index.ts'
import { DEFAULT_STOP_SHORTCUT, shortcutLabel } from '../text/index.ts'

/** The keys that stop all automation, as the user reads them. */
export function stopShortcutText(settings: SettingsView | null): string {
  return shortcutLabel(settings?.stopShortcut.accelerator ?? DEFAULT_STOP_SHORTCUT)
}
