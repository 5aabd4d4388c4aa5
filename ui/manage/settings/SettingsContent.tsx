import type { FunctionComponent } from 'react'
import { lazyScreen } from '../../app/lazyScreen.tsx'
import { AboutSettings } from './AboutSettings.tsx'
import { AccountSettings } from './AccountSettings.tsx'
import { AutonomySettings } from './AutonomySettings.tsx'
import { BackgroundSettings } from './BackgroundSettings.tsx'
import { GeneralSettings } from './GeneralSettings.tsx'
import { PermissionsSettings } from './PermissionsSettings.tsx'
import { PrivacySettings } from './PrivacySettings.tsx'
import type { SettingsSectionProps } from './SettingsSectionProps.ts'
import { ShortcutSettings } from './ShortcutSettings.tsx'
import { SwitchSettings } from './SwitchSettings.tsx'
import type { SettingsSectionId } from './settingsSections.ts'

export function SettingsContent({
  section,
  ...props
}: SettingsSectionProps & { readonly section: SettingsSectionId }) {
  const Content = SECTION_CONTENT[section]
  return (
    <>
      <Content {...props} />
      <SwitchSettings section={section} settings={props.settings} />
    </>
  )
}

/** In the order of their names. A section with a folder of its own is a `lazyScreen`. */
const SECTION_CONTENT: Readonly<Record<SettingsSectionId, FunctionComponent<SettingsSectionProps>>> = {
  about: AboutSettings,
  agents: lazyScreen(async () => (await import('../agents/AgentsPage.tsx')).AgentsPage),
  autonomy: AutonomySettings,
  background: BackgroundSettings,
  connections: lazyScreen(async () => (await import('../connections/ConnectionsPage.tsx')).ConnectionsPage),
  devices: lazyScreen(async () => (await import('../devices/DevicesSection.tsx')).DevicesSection),
  general: GeneralSettings,
  model: AccountSettings,
  permissions: PermissionsSettings,
  privacy: PrivacySettings,
  schedules: lazyScreen(async () => (await import('../schedules/SchedulesPage.tsx')).SchedulesPage),
  shortcuts: ShortcutSettings,
  updates: lazyScreen(async () => (await import('../updates/UpdateSettings.tsx')).UpdateSettings),
}
