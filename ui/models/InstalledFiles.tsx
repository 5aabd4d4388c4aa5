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
          const check = lastCheck(ai, file)
          // The own model stays; only a damaged file of it goes, and comes again by itself.
          const removable = !model.builtIn || check?.ok === false
          return (
            <li key={key}>
              <div>
                <p>
                  {quantLabel(file.quant)} · {formatGb(file.sizeBytes)} · downloaded{' '}
                  {formatWhen(file.installedAt)}
                </p>
                {check && <CheckResult check={check} />}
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
                {removable && confirming === key && (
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
                {removable && (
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

type Check = NonNullable<AiStatus['lastVerify']>

/** The last check, when it was of this file. */
function lastCheck({ lastVerify }: AiStatus, { modelId, variantId }: InstalledModelView): Check | null {
  return lastVerify?.modelId === modelId && lastVerify.variantId === variantId ? lastVerify : null
}

function CheckResult({ check: { ok, message } }: { readonly check: Check }) {
  return ok ? (
    <p className="hint intact">Checked: the file is intact.</p>
  ) : (
    <p className="error-note">{message}</p>
  )
}
