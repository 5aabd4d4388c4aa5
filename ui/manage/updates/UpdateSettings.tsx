import './updates.css'
import { useEffect, useState } from 'react'
import type { Channel, UpdateStatus } from '../../../src/shared/bridge/index.ts'
import { Notice, SegmentedControl, type SegmentOption, SettingRow } from '../../kit/index.ts'
import { useAction } from '../../store/useAction.ts'
import { appStore, useAppValue } from '../../store/useAppStore.ts'
import { useAttempt } from '../../store/useAttempt.ts'
import { formatWhen } from '../../text/index.ts'
import { SettingsPanel, SettingsSection } from '../settings/SettingsPanel.tsx'
import { GoBack } from './GoBack.tsx'
import type { UpdateControls } from './UpdateControls.ts'
import { UpdatePhase } from './UpdatePhase.tsx'

const CHANNELS: readonly SegmentOption<Channel>[] = [
  { value: 'stable', label: 'Stable' },
  { value: 'beta', label: 'Beta' },
]
const LEDE =
  'New versions of Velmora. Each one is signed; the installer must match the signed size and SHA-256 before it runs.'

export function UpdateSettings() {
  const status = useAppValue('updates')
  const { error, attempt } = useAttempt()
  const { busy, act } = useAction(attempt)
  const [confirming, confirm] = useConfirmation(status)
  useEffect(() => {
    // The status that came with the start, or since, is good enough.
    velmora.getUpdateStatus().then(show, () => {})
  }, [])

  if (!status) {
    return (
      <SettingsPanel title="Updates" lede={LEDE} error={error}>
        <p className="hint">Loading…</p>
      </SettingsPanel>
    )
  }
  if (!status.isHosted) {
    return (
      <SettingsPanel title="Updates" lede={LEDE}>
        <SettingsSection anchor="updates" title="This version">
          <SettingRow label={`Velmora ${status.version}`} hint="Updates aren’t available yet." />
        </SettingsSection>
      </SettingsPanel>
    )
  }
  const controls: UpdateControls = {
    busy,
    run: request => void act(async () => show(await request())),
    ask: request => void attempt(async () => show(await request())),
    confirming,
    confirm,
  }
  const { phase } = status.state
  return (
    <SettingsPanel title="Updates" lede={LEDE} error={error}>
      <LastInstall status={status} controls={controls} />
      <SettingsSection anchor="updates" title="This version" description={whenChecked(status)}>
        <SettingRow
          label={`Velmora ${status.version}`}
          hint={lastChecked(status)}
          control={
            <button
              type="button"
              className="button"
              disabled={busy || phase === 'checking' || phase === 'downloading' || phase === 'installing'}
              onClick={() => controls.run(() => velmora.checkForUpdates())}
            >
              {phase === 'checking' ? 'Checking…' : 'Check now'}
            </button>
          }
        />
        <UpdatePhase status={status} controls={controls} />
      </SettingsSection>
      <SettingsSection
        anchor="channel"
        title="Channel"
        description="Beta gets new versions earlier, before they are released to everyone."
      >
        <SettingRow
          label="Update channel"
          control={
            <SegmentedControl
              label="Update channel"
              value={status.channel}
              options={CHANNELS}
              onChange={channel => controls.ask(() => velmora.setUpdateChannel(channel))}
            />
          }
        />
      </SettingsSection>
      {status.rollback && <GoBack build={status.rollback} phase={phase} controls={controls} />}
      <SettingsSection title="What updates do not change">
        <ul className="update-list">
          <li>Your tasks, settings, keys and models stay where they are.</li>
          <li>
            Models are never swapped for a newer revision on their own; the model you chose stays selected.
          </li>
          <li>
            The installer is not code-signed yet, so Windows may warn on a manual install. Updates do not
            depend on that: the signed release pins the exact file.
          </li>
        </ul>
      </SettingsSection>
    </SettingsPanel>
  )
}

function show(status: UpdateStatus): void {
  appStore.setUpdates(status)
}

/** What was asked about one version, or at one step, is no answer for the next. */
function useConfirmation(status: UpdateStatus | null) {
  const state = status?.state
  const place = `${state?.phase} ${state && 'version' in state ? state.version : ''}`
  const [{ confirming, at }, set] = useState({ confirming: null as UpdateControls['confirming'], at: place })
  if (at !== place) set({ confirming: null, at: place })
  const confirm = (step: UpdateControls['confirming']) => set({ confirming: step, at: place })
  return [at === place ? confirming : null, confirm] as const
}

function LastInstall({
  status: { notice },
  controls: { ask },
}: {
  readonly status: UpdateStatus
  readonly controls: UpdateControls
}) {
  if (!notice) return null
  const { kind, from, to } = notice
  const dismiss = (
    <button
      type="button"
      className="button small quiet"
      onClick={() => ask(() => velmora.dismissUpdateNotice())}
    >
      Got it
    </button>
  )
  if (kind === 'updated') {
    return (
      <Notice tone="ok" actions={dismiss}>
        Updated from {from} to {to}. Your data was kept.
      </Notice>
    )
  }
  return (
    <Notice tone="attention" actions={dismiss}>
      The update to {to} did not install, and {from} is unchanged.
      {notice.canRetry && ' The verified download is kept: check again to retry.'}
    </Notice>
  )
}

function whenChecked({ automatic, packaged }: UpdateStatus): string {
  if (automatic)
    return 'Checked when Velmora starts and every 6 hours. New versions download in the background; installing is always your choice.'
  if (packaged) return 'Automatic checks are off for this run.'
  return 'Development build: checked only when you ask, and never installed from here.'
}

function lastChecked({ lastCheckedAt, state, channel }: UpdateStatus): string {
  if (lastCheckedAt) return `Last checked ${formatWhen(lastCheckedAt)}.`
  if (state.phase === 'idle') return 'Not checked yet in this session.'
  return `${channel === 'beta' ? 'Beta' : 'Stable'} channel.`
}
