import './settings.css'
import { useEffect } from 'react'
import type { Go } from '../../app/routes.ts'
import { appStore, useAppStore } from '../../store/useAppStore.ts'
import { SettingsContent } from './SettingsContent.tsx'
import { SettingsSearch } from './SettingsSearch.tsx'
import { SETTINGS_SECTIONS, settingsRoute, settingsSectionLabel } from './settingsSections.ts'

interface SettingsPageProps {
  /** A section's id. Another one shows the navigation alone. */
  readonly section: string
  readonly go: Go
}

/** Where the user changes how Velmora behaves: every section, and a search over the single settings. */
export function SettingsPage({ section, go }: SettingsPageProps) {
  const { settings } = useAppStore()
  useEffect(() => {
    appStore.refreshSettings()
  }, [])
  return (
    <div className="settings">
      <nav className="settings-nav" aria-label="Settings categories">
        <strong>Settings</strong>
        <SettingsSearch go={go} />
        {SETTINGS_SECTIONS.map(({ id, label }) => (
          <button
            key={id}
            type="button"
            className="row"
            data-section={id}
            aria-current={id === section ? 'page' : undefined}
            onClick={() => go(settingsRoute(id))}
          >
            {label}
          </button>
        ))}
      </nav>
      <section key={section} className="settings-content" aria-label={settingsSectionLabel(section)}>
        {settings ? (
          <SettingsContent section={section} settings={settings} go={go} />
        ) : (
          <p className="hint">Loading settings…</p>
        )}
      </section>
    </div>
  )
}
