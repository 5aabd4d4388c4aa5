import type { SettingsView } from '../../../src/shared/bridge/index.ts'
import { ShortcutTable } from '../../app/palette/ShortcutTable.tsx'
import { useSettingsUpdate } from '../../store/useSettingsUpdate.ts'
import { SettingsPanel, SettingsSection } from './SettingsPanel.tsx'
import { StopShortcutSetting } from './StopShortcutSetting.tsx'

export function ShortcutSettings({ settings }: { readonly settings: SettingsView }) {
  const { error, update } = useSettingsUpdate()
  return (
    <SettingsPanel
      title="Shortcuts"
      lede={
        settings.stopShortcut.registered
          ? 'The stop shortcut works everywhere on the computer; the rest work inside Velmora.'
          : 'These keys work inside Velmora.'
      }
      error={error}
    >
      <SettingsSection anchor="stop-shortcut" title="Stop everything">
        <StopShortcutSetting settings={settings} update={update} />
      </SettingsSection>
      <SettingsSection anchor="keys" title="Inside Velmora">
        <ShortcutTable />
      </SettingsSection>
    </SettingsPanel>
  )
}
