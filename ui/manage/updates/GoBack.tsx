import type { BuildView, UpdateState } from '../../../src/shared/bridge/index.ts'
import { SettingRow, takeFocus } from '../../kit/index.ts'
import { formatWhen } from '../../text/index.ts'
import { SettingsSection } from '../settings/SettingsPanel.tsx'
import { formatUpdateSize } from './formatUpdateSize.ts'
import type { UpdateControls } from './UpdateControls.ts'

/** The way back to the version before this one. */
export function GoBack({
  build: { version, notes, size, publishedAt },
  phase,
  controls: { busy, run, confirming, confirm },
}: {
  readonly build: BuildView
  readonly phase: UpdateState['phase']
  readonly controls: UpdateControls
}) {
  const download = () => {
    confirm(null)
    run(() => velmora.downloadUpdate('rollback'))
  }
  return (
    <SettingsSection
      anchor="rollback"
      title="Go back"
      description="The signed release names the version before this one. Reinstalling it keeps your data."
    >
      <SettingRow
        label={`Reinstall Velmora ${version}`}
        hint={`${notes[0] ?? ''} ${formatUpdateSize(size)}, published ${formatWhen(publishedAt)}.`.trim()}
        control={
          confirming === 'rollback' ? (
            <div className="actions">
              <button
                type="button"
                className="button danger"
                disabled={busy || phase === 'downloading'}
                onClick={download}
              >
                Download {version}
              </button>
              <button ref={takeFocus} type="button" className="button quiet" onClick={() => confirm(null)}>
                Cancel
              </button>
            </div>
          ) : (
            <button
              type="button"
              className="button"
              disabled={phase === 'downloading' || phase === 'installing'}
              onClick={() => confirm('rollback')}
            >
              Reinstall the previous version
            </button>
          )
        }
      />
      {confirming === 'rollback' && (
        <p className="hint">
          It downloads and verifies {version}; then “Restart and update” installs it. Nothing changes until
          then.
        </p>
      )}
    </SettingsSection>
  )
}
