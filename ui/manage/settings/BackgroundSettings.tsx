import type { SettingsView } from '../../../src/shared/bridge/index.ts'
import { SettingRow, Switch } from '../../kit/index.ts'
import { useAppValue } from '../../store/useAppStore.ts'
import { useSettingsUpdate } from '../../store/useSettingsUpdate.ts'
import { systemName } from '../../text/index.ts'
import { SettingsPanel, SettingsSection } from './SettingsPanel.tsx'

export function BackgroundSettings({ settings }: { readonly settings: SettingsView }) {
  const { error, update } = useSettingsUpdate()
  const system = systemName(useAppValue('info'))
  return (
    <SettingsPanel
      title="Background & startup"
      lede="What happens when you close the window, and when you sign in."
      error={error}
    >
      <SettingsSection
        anchor="closing"
        title="Closing the window"
        description="Closing is not quitting: Quit is in the tray icon’s menu."
      >
        <SettingRow
          label="Keep running in the background"
          hint="Closing the window leaves Velmora in the tray, where its status and Stop stay one click away. Off: closing the window quits."
          control={
            <Switch
              label="Keep running in the background"
              checked={settings.keepRunningInBackground}
              onChange={keepRunningInBackground => update({ keepRunningInBackground })}
            />
          }
        />
        <p className="hint">
          The first time the window closes, {system} shows a notice that Velmora is still running. If
          notifications are off for Velmora in {system === 'Windows' ? 'Windows Settings' : 'its settings'},
          that notice cannot appear — Velmora is still there, in the tray next to the clock.
        </p>
      </SettingsSection>
      <SettingsSection anchor="startup" title="Startup">
        <SettingRow
          label="Launch at login"
          hint="Starts quietly in the tray when you sign in."
          control={
            <Switch
              label="Launch at login"
              checked={settings.launchAtLogin}
              onChange={launchAtLogin => update({ launchAtLogin })}
            />
          }
        />
      </SettingsSection>
    </SettingsPanel>
  )
}
