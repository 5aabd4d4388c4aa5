import type { NotificationChoice, SettingsView } from '../../../src/shared/bridge/index.ts'
import { SegmentedControl, type SegmentOption, SettingRow, Switch } from '../../kit/index.ts'
import { useAction } from '../../store/useAction.ts'
import { appStore } from '../../store/useAppStore.ts'
import { useSettingsUpdate } from '../../store/useSettingsUpdate.ts'
import { SettingsPanel, SettingsSection } from './SettingsPanel.tsx'

const NOTIFICATION_OPTIONS: readonly SegmentOption<NotificationChoice>[] = [
  { value: 'all', label: 'Everything' },
  { value: 'approvals_and_failures', label: 'Approvals, questions and failures' },
  { value: 'none', label: 'None' },
]

export function GeneralSettings({ settings }: { readonly settings: SettingsView }) {
  const { error, attempt, update } = useSettingsUpdate()
  const { busy: switching, act } = useAction(attempt)
  const on = settings.automationEnabled
  const switchAutomation = (enable: boolean) =>
    act(async () => {
      // Off also pauses what is under way.
      await (enable ? velmora.setAutomationEnabled(true) : velmora.stopAll())
      await appStore.refreshSettings()
    })
  return (
    <SettingsPanel
      title="General"
      lede="Changes apply immediately and are saved on this computer."
      error={error}
    >
      <SettingsSection
        anchor="automation"
        title="Automation"
        description="The master switch. Off pauses every task and nothing runs until it is back on; it stays off after a restart."
      >
        <SettingRow
          label={on ? 'Automation is on' : 'Automation is off'}
          hint={on ? 'Tasks can run.' : 'Nothing will run.'}
          control={
            <Switch label="Automation" checked={on} disabled={switching} onChange={switchAutomation} />
          }
        />
      </SettingsSection>
      <SettingsSection
        anchor="notifications"
        title="Notifications"
        description="Shown while the Velmora window is not in front."
      >
        <SegmentedControl
          label="Notifications"
          value={settings.notifications}
          options={NOTIFICATION_OPTIONS}
          onChange={notifications => update({ notifications })}
        />
      </SettingsSection>
      <SettingsSection
        anchor="welcome"
        title="Welcome"
        description="The first-run steps, any time. Nothing changes unless you change it."
      >
        <SettingRow
          label="Replay the welcome"
          hint="Your key, permissions, tasks and settings stay exactly as they are."
          control={
            <button type="button" className="button" onClick={() => appStore.replayWelcome(true)}>
              Replay welcome
            </button>
          }
        />
      </SettingsSection>
    </SettingsPanel>
  )
}
