import type { SettingsPatch } from '../../../src/shared/bridge/index.ts'
import { mapValues } from '../../../src/shared/mapValues.ts'
import type { SettingsSectionId } from './settingsSections.ts'
import { SWITCH_TEXTS } from './switchTexts.ts'

/** A single setting that a search can find; `anchor` names the control in its section. */
export interface SettingsIndexEntry {
  readonly label: string
  readonly section: SettingsSectionId
  readonly anchor: string
  readonly keywords: string
}

/** Saved by the page, but not searched by name: `apiKey` and `budgets` lead to the first four, the others have no control. */
type Unnamed =
  | 'effort'
  | 'taskBudgetUsd'
  | 'operatorDailyBudgetUsd'
  | 'globalDailyBudgetUsd'
  | 'onboardingCompleted'
  | 'backgroundNoticeMissed'
  | 'damagedDatabase'

type Entries<Name extends string> = Readonly<Record<Name, SettingsIndexEntry>>

/** In the order of the sections. The compiler asks for every other setting that the page saves, under its own name. */
const ENTRIES: Entries<string> & Entries<Exclude<keyof SettingsPatch, Unnamed>> = {
  automation: entry(
    'Automation on or off',
    'general',
    'automation',
    'master switch pause everything resume turn on off',
  ),
  notifications: entry('Notifications', 'general', 'notifications', 'alerts approvals failures quiet none'),
  welcome: entry('Replay the welcome', 'general', 'welcome', 'onboarding first run setup intro tour'),
  apiKey: entry(
    'Anthropic API key',
    'model',
    'model-key',
    'key sk-ant claude connect replace clear model effort thinking',
  ),
  defaultAutonomy: entry(
    'Default autonomy: Suggest or Guided',
    'autonomy',
    'autonomy',
    'mode guided suggest approve ask default',
  ),
  budgets: entry('Budgets', 'autonomy', 'budgets', 'money cost spend limit per task daily cap dollars'),
  grants: entry(
    'Apps, folders and sites it may use',
    'permissions',
    'grants',
    'allow allowed programs directories domains websites access grants',
  ),
  rules: entry('Permission rules', 'permissions', 'rules', 'allow ask deny always policy remove standing'),
  specialists: entry(
    'Specialist agents',
    'agents',
    'new-specialist',
    'agent specialist new create delegate operator',
  ),
  sharedMemory: entry('Shared memory', 'agents', 'shared-memory', 'memory remember share agents'),
  schedules: entry(
    'Schedules',
    'schedules',
    'schedules',
    'timetable cron recurring every morning run on its own automation',
  ),
  connections: entry(
    'Accounts and services',
    'connections',
    'connect-service',
    'connect mcp api token integration service account',
  ),
  tools: entry('Tools', 'connections', 'tools', 'providers browser desktop files terminal status started'),
  pairDevice: entry(
    'Pair a phone or computer',
    'devices',
    'pair-device',
    'pair phone remote mobile device code',
  ),
  relay: entry('Relay', 'devices', 'relay', 'relay server remote control url wss'),
  devices: entry(
    'Paired devices',
    'devices',
    'devices',
    'device phone revoke remove rename permissions expiry',
  ),
  data: entry('Where your data goes', 'privacy', 'data', 'privacy data local anthropic sent stored'),
  observation: entry(
    'Learn from how I work',
    'privacy',
    'observation',
    'observation observe activity record programs watch',
  ),
  ...mapValues(SWITCH_TEXTS, ({ found }) => found),
  stopShortcut: entry(
    'Stop shortcut',
    'shortcuts',
    'stop-shortcut',
    'emergency stop key ctrl alt esc hotkey',
  ),
  shortcuts: entry('Keyboard shortcuts', 'shortcuts', 'keys', 'keys hotkeys keyboard palette'),
  version: entry('Version', 'about', 'version', 'about version build chromium'),
  updates: entry(
    'Check for updates',
    'updates',
    'updates',
    'update upgrade new version download install restart check',
  ),
  channel: entry(
    'Update channel: stable or beta',
    'updates',
    'channel',
    'beta stable prerelease channel early',
  ),
  rollback: entry(
    'Reinstall the previous version',
    'updates',
    'rollback',
    'rollback downgrade previous older go back',
  ),
  share: entry(
    'Accept requests from my other devices',
    'devices',
    'share',
    'share serve model phone remote inference node api',
  ),
}
export const SETTINGS_INDEX: readonly SettingsIndexEntry[] = Object.values(ENTRIES)

function entry(
  label: string,
  section: SettingsSectionId,
  anchor: string,
  keywords: string,
): SettingsIndexEntry {
  return { label, section, anchor, keywords }
}
