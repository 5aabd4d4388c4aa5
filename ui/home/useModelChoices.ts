import type { AiStatus, ModelChoice } from '../../src/shared/bridge/index.ts'
import { OWN_KEY_LABEL, runsOnOwnKey } from '../store/ownKey.ts'
import { useAppStore } from '../store/useAppStore.ts'

/** The choice of the user's own key, in place of a model on this computer. */
export const OWN_KEY = 'byok'

export interface ModelChoices {
  readonly choices: readonly { readonly value: string; readonly label: string }[]
  /** The value of what runs tasks now; empty when nothing is chosen. */
  readonly current: string
}

/** What can run tasks: the models on this computer, and the user's own key. */
export function useModelChoices(): ModelChoices {
  const { ai, account } = useAppStore()
  const local =
    ai?.installed.map(model => ({ value: localChoice(model), label: modelLabel(ai, model) })) ?? []
  const onOwnKey = runsOnOwnKey(account)
  const ownKey = onOwnKey || account?.byokSet ? [{ value: OWN_KEY, label: OWN_KEY_LABEL }] : []
  return { choices: [...local, ...ownKey], current: onOwnKey ? OWN_KEY : currentModel(ai) }
}

export function localChoice({ modelId, variantId }: ModelChoice): string {
  return `local:${modelId}:${variantId}`
}

function modelLabel({ models }: AiStatus, { modelId, name }: AiStatus['installed'][number]): string {
  const known = models.find(({ id }) => id === modelId)
  return `${known?.name ?? name}${known?.builtIn ? ' · Velmora' : ''}`
}

function currentModel(ai: AiStatus | null): string {
  if (!ai) return ''
  const { modelId, variantId } = ai.server
  if (modelId && variantId) return localChoice({ modelId, variantId })
  return ai.selected ? localChoice(ai.selected) : ''
}
