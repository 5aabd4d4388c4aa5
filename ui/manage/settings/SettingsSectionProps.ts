import type { SettingsView } from '../../../src/shared/bridge/index.ts'

/** What the content of a section is given. */
export interface SettingsSectionProps {
  readonly settings: SettingsView
  /** The section's name in the navigation. */
  readonly label: string
}
