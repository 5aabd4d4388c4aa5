import { useState } from 'react'
import type { AiStatus, InstalledModelView, ModelView } from '../../src/shared/bridge/index.ts'
import { formatWhen } from '../text/index.ts'
import { quantLabel } from './modelWords.ts'
import { formatGb } from './sizes.ts'
import type { ModelAction } from './useModelAction.ts'
import { variantKey } from './variants.ts'

interface InstalledFilesProps extends Pick<ModelAction, 'act' | 'busy'> {
  readonly ai: AiStatus
  readonly model: ModelView
}

/** The files of one model on this computer: whether they are still whole, and how they go. */
export function InstalledFiles({ ai, model, act, busy }: InstalledFilesProps) {
  /** The file whose removal was asked for, one at a time. */
  const [confirming, setConfirming] = useState<string | null>(null)
  const remove = async ({ modelId, variantId }: InstalledModelView) => {
    await act('remove', () => velmora.removeModel(modelId, variantId))
    setConfirming(null)
  }
  const files = ai.installed.filter(({ modelId }) => modelId === model.id)
  return (
    <section aria-label="On this computer">
      <h3>On this computer</h3>
      <ul className="lines">
        {files.map(file => {
          const key = variantKey(file.modelId, file.variantId)
          return (
            <li key={key}>
              <div>
                <p>
                  {quantLabel(file.quant)} · {formatGb(file.sizeBytes)} · downloaded{' '}
                  {formatWhen(file.installedAt)}
                </p>
                <LastCheck ai={ai} file={file} />
              </div>
              <div className="actions">
                <button
                  type="button"
                  className="button small"
                  disabled={ai.verifying !== null}
                  onClick={() => act('verify', () => velmora.verifyModel(file.modelId, file.variantId))}
                >
                  {ai.verifying === key ? 'Checking…' : 'Check file'}
                </button>
                {!model.builtIn && confirming === key && (
                  <button
                    type="button"
                    className="button small danger confirm"
                    disabled={busy !== null}
                    onClick={() => remove(file)}
                  >
                    Remove {formatGb(file.sizeBytes)}
                  </button>
                )}
                {/* One button, so that a double press changes nothing. */}
                {!model.builtIn && (
                  <button
                    type="button"
                    className="button small quiet"
                    disabled={file.loaded && confirming !== key}
                    title={file.loaded ? 'Stop it before removing it' : undefined}
                    onClick={() => setConfirming(confirming === key ? null : key)}
                  >
                    {confirming === key ? 'Keep' : 'Remove'}
                  </button>
                )}
              </div>
            </li>
          )
        })}
      </ul>
    </section>
  )
}

function LastCheck({
  ai: { lastVerify },
  file,
}: {
  readonly ai: AiStatus
  readonly file: InstalledModelView
}) {
  if (lastVerify?.modelId !== file.modelId || lastVerify.variantId !== file.variantId) return null
  return lastVerify.ok ? (
    <p className="hint intact">Checked: the file is intact.</p>
  ) : (
    <p className="error-note">{lastVerify.message}</p>
  )
}
