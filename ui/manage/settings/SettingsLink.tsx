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

const MENTION = new RegExp(
  `(\\(?Settings → (?:${SETTINGS_SECTIONS.map(({ label }) => label).join('|')})\\)?)`,
)

/** A sentence of the main process. Where it names a section of the settings, it leads there. */
export function WithSettingsLinks({ text }: { readonly text: string }) {
  // Of what `split` gives for one group, every second part is what the group has found.
  return text
    .split(MENTION)
    .map((part, index) =>
      index % 2 === 1 ? <Mention key={index} text={part} /> : <Fragment key={index}>{part}</Fragment>,
    )
}

/** Keeps its brackets, which would stay behind on another line. */
function Mention({ text }: { readonly text: string }) {
  const section = SETTINGS_SECTIONS.find(({ label }) => text.includes(`→ ${label}`))
  return (
    <span className="unbroken">
      {text.startsWith('(') && '('}
      {section && <SettingsLink section={section.id} />}
      {text.endsWith(')') && ')'}
    </span>
  )
}
