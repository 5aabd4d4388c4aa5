import { mapValues } from '../../../src/shared/mapValues.ts'
import { SWITCHES } from '../../../src/shared/switches.ts'
import { Notice, SettingRow, Switch } from '../../kit/index.ts'
import { useAppValue } from '../../store/useAppStore.ts'
import { useSettingsUpdate } from '../../store/useSettingsUpdate.ts'
import { systemName } from '../../text/index.ts'
import { SettingsSection } from './SettingsPanel.tsx'
import type { SettingsSectionProps } from './SettingsSectionProps.ts'
import type { SettingsSectionId } from './settingsSections.ts'
import { SWITCH_TEXTS } from './switchTexts.ts'

const ALL = Object.values(mapValues(SWITCH_TEXTS, (text, name) => ({ name, ...text })))

/** The settings of a section that are on or off. */
export function SwitchSettings({
  section,
  settings,
}: Pick<SettingsSectionProps, 'settings'> & { readonly section: SettingsSectionId }) {
  const { error, update } = useSettingsUpdate()
  const system = systemName(useAppValue('info'))
  return (
    <>
      {error && <Notice tone="danger">{error}</Notice>}
      {ALL.filter(({ found }) => found.section === section).map(
        ({ name, found, title, description, hint, note, withoutTray }) => (
          <SettingsSection
            key={name}
            anchor={found.anchor}
            title={title}
            description={settings.hasTray ? description : undefined}
          >
            <SettingRow
              label={SWITCHES[name].label}
              hint={settings.hasTray ? hint : withoutTray}
              control={
                <Switch
                  label={SWITCHES[name].label}
                  checked={settings[name]}
                  onChange={on => update({ [name]: on })}
                />
              }
            />
            {note && settings.hasTray && <p className="hint">{note(system)}</p>}
          </SettingsSection>
        ),
      )}
    </>
  )
}
