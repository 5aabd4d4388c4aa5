import './settings.css'
import { useEffect } from 'react'
import type { Route } from '../../../src/shared/route.ts'
import { appStore, useAppValue } from '../../store/useAppStore.ts'
import { SettingsContent } from './SettingsContent.tsx'
import { SettingsSearch } from './SettingsSearch.tsx'
import { SETTINGS_SECTIONS, settingsRoute, shownSection } from './settingsSections.ts'

/** Where the user changes how Velmora behaves: every section, and a search over the single settings. */
export function SettingsPage({ route }: { readonly route: Route }) {
  const settings = useAppValue('settings')
  useEffect(() => {
    appStore.refreshSettings()
  }, [])
  const shown = SETTINGS_SECTIONS.find(({ id }) => id === shownSection(route))
  return (
    <div className="settings">
      <nav className="settings-nav" aria-label="Settings categories">
        <strong>Settings</strong>
        <SettingsSearch />
        {SETTINGS_SECTIONS.map(({ id, label }) => (
          <button
            key={id}
            type="button"
            className="row"
            data-section={id}
            aria-current={id === shown?.id ? 'page' : undefined}
            onClick={() => appStore.go(settingsRoute(id))}
          >
            {label}
          </button>
        ))}
      </nav>
      <section key={shown?.id} className="settings-content" aria-label={shown?.label ?? 'Settings'}>
        {!settings ? (
          <p className="hint">Loading settings…</p>
        ) : (
          shown && <SettingsContent section={shown.id} settings={settings} label={shown.label} />
        )}
      </section>
    </div>
  )
}
