import { Fragment } from 'react'
import { appStore } from '../../store/useAppStore.ts'
import {
  SETTINGS_SECTIONS,
  type SettingsSectionId,
  settingsRoute,
  settingsSectionLabel,
} from './settingsSections.ts'

/** "Settings → Permissions" in a running text, as the way there. */
export function SettingsLink({ section }: { readonly section: SettingsSectionId }) {
  return (
    <button type="button" className="link" onClick={() => appStore.go(settingsRoute(section))}>
      Settings → {settingsSectionLabel(section)}
    </button>
  )
}

const MENTION = new RegExp(`Settings → (${SETTINGS_SECTIONS.map(({ label }) => label).join('|')})`)

/** A sentence of the main process. Where it names a section of the settings, it leads there. */
export function WithSettingsLinks({ text }: { readonly text: string }) {
  return text.split(MENTION).map((part, index) => {
    // Of what `split` gives for one group, every second part is what the group has found.
    const section = index % 2 === 1 && SETTINGS_SECTIONS.find(({ label }) => label === part)
    return section ? (
      <SettingsLink key={index} section={section.id} />
    ) : (
      <Fragment key={index}>{part}</Fragment>
    )
  })
}
