import type { SettingsSectionId } from './settingsSections.ts'

/** A single setting that a search can find; `anchor` names the control in its section. */
export interface SettingsIndexEntry {
  readonly label: string
  readonly section: SettingsSectionId
  readonly anchor: string
  readonly keywords: string
}

export const SETTINGS_INDEX: readonly SettingsIndexEntry[] = [
  entry('Automation on or off', 'general', 'automation', 'master switch pause everything resume turn on off'),
  entry('Notifications', 'general', 'notifications', 'alerts approvals failures quiet none'),
  entry('Replay the welcome', 'general', 'welcome', 'onboarding first run setup intro tour'),
  entry(
    'Anthropic API key',
    'model',
    'model-key',
    'key sk-ant claude connect replace clear model effort thinking',
  ),
  entry(
    'Default autonomy: Suggest or Guided',
    'autonomy',
    'autonomy',
    'mode guided suggest approve ask default',
  ),
  entry('Budgets', 'autonomy', 'budgets', 'money cost spend limit per task daily cap dollars'),
  entry(
    'Apps, folders and sites it may use',
    'permissions',
    'grants',
    'allow allowed programs directories domains websites access grants',
  ),
  entry('Permission rules', 'permissions', 'rules', 'allow ask deny always policy remove standing'),
  entry('Specialist agents', 'agents', 'new-specialist', 'agent specialist new create delegate operator'),
  entry('Shared memory', 'agents', 'shared-memory', 'memory remember share agents'),
  entry(
    'Schedules',
    'schedules',
    'schedules',
    'timetable cron recurring every morning run on its own automation',
  ),
  entry(
    'Accounts and services',
    'connections',
    'connect-service',
    'connect mcp api token integration service account',
  ),
  entry('Tools', 'connections', 'tools', 'providers browser desktop files terminal status started'),
  entry('Pair a phone or computer', 'devices', 'pair-device', 'pair phone remote mobile device code'),
  entry('Relay', 'devices', 'relay', 'relay server remote control url wss'),
  entry('Paired devices', 'devices', 'devices', 'device phone revoke remove rename permissions expiry'),
  entry('Where your data goes', 'privacy', 'data', 'privacy data local anthropic sent stored'),
  entry(
    'Learn from how I work',
    'privacy',
    'observation',
    'observation observe activity record programs watch',
  ),
  entry(
    'Keep running when the window closes',
    'background',
    'closing',
    'tray close quit background minimize keep running',
  ),
  entry('Launch at login', 'background', 'startup', 'startup sign in boot windows start automatically login'),
  entry('Stop shortcut', 'shortcuts', 'stop-shortcut', 'emergency stop key ctrl alt esc hotkey'),
  entry('Keyboard shortcuts', 'shortcuts', 'keys', 'keys hotkeys keyboard palette'),
  entry('Version', 'about', 'version', 'about version build chromium'),
  entry(
    'Check for updates',
    'updates',
    'updates',
    'update upgrade new version download install restart check',
  ),
  entry('Update channel: stable or beta', 'updates', 'channel', 'beta stable prerelease channel early'),
  entry('Reinstall the previous version', 'updates', 'rollback', 'rollback downgrade previous older go back'),
  entry(
    'Accept requests from my other devices',
    'devices',
    'share',
    'share serve model phone remote inference node api',
  ),
]

function entry(
  label: string,
  section: SettingsSectionId,
  anchor: string,
  keywords: string,
): SettingsIndexEntry {
  return { label, section, anchor, keywords }
}
