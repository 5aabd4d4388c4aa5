import '../items.css'
import './devices.css'
import { accountSite } from '../../account/accountSite.ts'
import { EmptyState } from '../../kit/index.ts'
import { SharePanel } from '../../share/SharePanel.tsx'
import { useAppValue } from '../../store/useAppStore.ts'
import { useReload } from '../../store/useReload.ts'
import { SettingsPanel } from '../settings/SettingsPanel.tsx'
import type { SettingsSectionProps } from '../settings/SettingsSectionProps.ts'
import { DeviceCard } from './DeviceCard.tsx'
import { DeviceRequests } from './DeviceRequests.tsx'
import { devicesChanged } from './devicesChanged.ts'
import { RemoteControlCard } from './RemoteControlCard.tsx'

const STATUS_MS = 5000

/** Which devices reach this computer, what each may do, and how they are told of what happens here. */
export function DevicesSection({ label }: SettingsSectionProps) {
  // The connection to the relay comes and goes without an event.
  const remote = useReload(velmora.getRemoteStatus, { on: devicesChanged, everyMs: STATUS_MS })
  const devices = useReload(velmora.listDevices, { on: devicesChanged })
  const requests = useReload(velmora.listDeviceApprovals, { on: devicesChanged })
  const account = useAppValue('account')
  const waiting = requests.value ?? []
  const status = remote.value
  return (
    <SettingsPanel
      title={label}
      lede={`Your phone or another computer: ${accountSite(account) ? 'use this computer’s model, ' : ''}start tasks, follow progress and answer approvals from there, with only the permissions you give each one.`}
    >
      <div className="devices items">
        <SharePanel />
        {waiting.length > 0 && <DeviceRequests requests={waiting} onAnswered={requests.take} />}
        {status ? (
          <RemoteControlCard status={status} isMain={waiting.length === 0} />
        ) : (
          <p className="hint">Loading…</p>
        )}
        <div className="items" data-anchor="devices">
          {devices.value?.length === 0 && (
            <EmptyState title="No devices paired.">
              Pair your phone or another computer to start tasks, follow progress and answer approvals from
              there. Devices only ever get the permissions you give them here.
            </EmptyState>
          )}
          {devices.value?.map(device => (
            <DeviceCard
              key={device.id}
              device={device}
              pinSet={status?.pinSet ?? false}
              running={status?.running ?? false}
              onChanged={devices.take}
            />
          ))}
        </div>
      </div>
    </SettingsPanel>
  )
}
