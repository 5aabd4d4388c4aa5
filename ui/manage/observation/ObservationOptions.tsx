import type { ObservationStatus } from '@velmora/core/types'
import { Select, SettingRow, Switch } from '../../kit/index.ts'
import type { Action } from '../../store/useAction.ts'
import type { Attempt } from '../../store/useAttempt.ts'
import { LeftOutKinds, LeftOutPrograms } from './LeftOut.tsx'
import { useExclusions } from './useExclusions.ts'

const RETENTIONS = [7, 14, 30, 90].map(days => ({ value: String(days), label: `${days} days` }))

/** What is left out, and how much and how long the rest is kept. */
export function ObservationOptions({
  status,
  action: { busy, act },
  attempt,
}: {
  readonly status: ObservationStatus
  readonly action: Action
  readonly attempt: Attempt['attempt']
}) {
  const leaveOut = useExclusions(attempt)
  const { excludedApps, excludedCategories, includeTitles, retentionDays } = status
  return (
    <div className="observation-options">
      <LeftOutKinds
        kinds={excludedCategories}
        disabled={busy}
        onChange={change => act(() => leaveOut('categories', change))}
      />
      <LeftOutPrograms
        programs={excludedApps}
        disabled={busy}
        onAdd={change => act(() => leaveOut('apps', change))}
        onRemove={change => leaveOut('apps', change)}
      />
      <SettingRow
        label="Keep window titles (addresses, numbers and links removed)"
        control={
          <Switch
            label="Keep window titles"
            checked={includeTitles}
            disabled={busy}
            onChange={includeTitles => act(() => velmora.setObservationOptions({ includeTitles }))}
          />
        }
      />
      <SettingRow
        label="Keep activity for"
        control={
          <Select
            label="Keep activity for"
            value={String(retentionDays)}
            options={RETENTIONS}
            disabled={busy}
            onChange={days => act(() => velmora.setObservationOptions({ retentionDays: Number(days) }))}
          />
        }
      />
    </div>
  )
}
