import type { Route } from '../../../src/shared/route.ts'

export const SETTINGS_SECTIONS = [
  { id: 'general', label: 'General' },
  { id: 'model', label: 'Account and AI' },
  { id: 'autonomy', label: 'Autonomy & budgets' },
  { id: 'permissions', label: 'Permissions' },
  { id: 'agents', label: 'Agents' },
  { id: 'schedules', label: 'Schedules' },
  { id: 'connections', label: 'Connections' },
  { id: 'devices', label: 'Devices' },
  { id: 'privacy', label: 'Privacy & observation' },
  { id: 'background', label: 'Background & startup' },
  { id: 'shortcuts', label: 'Shortcuts' },
  { id: 'updates', label: 'Updates' },
  { id: 'about', label: 'About' },
] as const
export type SettingsSectionId = (typeof SETTINGS_SECTIONS)[number]['id']

/** Three sections are views of their own. */
export function settingsRoute(id: SettingsSectionId): Route {
  if (id === 'agents' || id === 'schedules' || id === 'connections') return { view: id }
  return { view: 'settings', section: id }
}

/** The id of the section that a route into the settings shows. */
export function shownSection({ view, section }: Route): string {
  return view === 'settings' ? (section ?? 'general') : view
}

export function settingsSectionLabel(id: string): string {
  return SETTINGS_SECTIONS.find(section => section.id === id)?.label ?? 'Settings'
}
