import type { SettingsView } from '../../../src/shared/bridge/index.ts'
import type { Go } from '../../app/routes.ts'
import { AboutSettings } from './AboutSettings.tsx'
import { AccountSettings } from './AccountSettings.tsx'
import { AutonomySettings } from './AutonomySettings.tsx'
import { BackgroundSettings } from './BackgroundSettings.tsx'
import { GeneralSettings } from './GeneralSettings.tsx'
import { PermissionsSettings } from './PermissionsSettings.tsx'
import { PrivacySettings } from './PrivacySettings.tsx'
import { SettingsPanel } from './SettingsPanel.tsx'
import { ShortcutSettings } from './ShortcutSettings.tsx'
import { settingsSectionLabel } from './settingsSections.ts'

interface SettingsContentProps {
  readonly section: string
  readonly settings: SettingsView
  readonly go: Go
}

export function SettingsContent({ section, settings, go }: SettingsContentProps) {
  switch (section) {
    case 'general':
      return <GeneralSettings settings={settings} />
    case 'model':
      return <AccountSettings settings={settings} />
    case 'autonomy':
      return <AutonomySettings settings={settings} />
    case 'permissions':
      return <PermissionsSettings />
    case 'privacy':
      return <PrivacySettings go={go} />
    case 'background':
      return <BackgroundSettings settings={settings} />
    case 'shortcuts':
      return <ShortcutSettings settings={settings} />
    case 'about':
      return <AboutSettings />
    case 'agents':
    case 'schedules':
    case 'connections':
    case 'devices':
    case 'updates':
      return <SettingsPanel title={settingsSectionLabel(section)} lede="This section isn’t built yet." />
    default:
      return null
  }
}
