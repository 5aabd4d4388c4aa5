import type { SettingsView } from '../../src/shared/bridge/index.ts'
import { shortcutLabel } from '../text/index.ts'

/** The keys that stop all automation from any program, as the user reads them; null while they work in no other. */
export function stopShortcutText(settings: SettingsView | null): string | null {
  return settings?.stopShortcut.registered ? shortcutLabel(settings.stopShortcut.accelerator) : null
}
