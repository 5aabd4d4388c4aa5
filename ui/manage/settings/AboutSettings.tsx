import type { UiStatus } from '../../../src/shared/bridge/index.ts'
import { ReloadButton } from '../../app/ReloadButton.tsx'
import { useAppValue } from '../../store/useAppStore.ts'
import { useUiStatus } from '../../store/useUiStatus.ts'
import { SettingsLink } from './SettingsLink.tsx'
import { SettingsPanel, SettingsSection } from './SettingsPanel.tsx'

const UI_SOURCES: Readonly<Record<UiStatus['source'], string>> = {
  downloaded: 'Updated live: signed by Velmora and checked on this computer.',
  dev: 'Development server.',
  bundled: 'The one this version shipped with.',
}

export function AboutSettings() {
  return (
    <SettingsPanel title="About" lede="This copy of Velmora.">
      <SettingsSection anchor="version" title="Version">
        <VersionFacts />
      </SettingsSection>
    </SettingsPanel>
  )
}

function VersionFacts() {
  const info = useAppValue('info')
  const updates = useAppValue('updates')
  const { status, ready } = useUiStatus()
  if (!info) return <p className="hint">Loading…</p>
  return (
    <dl className="terms">
      <dt>Velmora</dt>
      <dd className="code">{info.version}</dd>
      <dt>Build</dt>
      <dd>{info.packaged ? 'Packaged app' : 'Development build'}</dd>
      <dt>Interface</dt>
      <dd>
        {status !== null && <span className="code">{status?.build ?? '…'}</span>}
        <p className="hint">{UI_SOURCES[status?.source ?? 'bundled']}</p>
        {ready && <ReloadButton className="link">Reload to use the newer one</ReloadButton>}
      </dd>
      <dt>Desktop runtime</dt>
      <dd className="code">{info.shellVersion}</dd>
      <dt>Computer</dt>
      <dd>
        {info.hostname}
        <p className="hint code">{info.platform}</p>
      </dd>
      <dt>Updates</dt>
      <dd>
        {updates?.automatic
          ? 'Checked at start and every 6 hours; installed only when you choose.'
          : updates?.isHosted === false
            ? 'Not available yet.'
            : 'Checked when you ask.'}{' '}
        <SettingsLink section="updates" />
      </dd>
    </dl>
  )
}
