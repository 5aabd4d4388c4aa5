import { useCallback, useEffect, useRef, useState } from 'react'
import type { AiStatus, CodeModelOption } from '../../src/shared/bridge/index.ts'
import { keepChoice, readChoice } from '../store/pageStorage.ts'
import { useAppValue } from '../store/useAppStore.ts'

export interface CodeModels {
  readonly list: readonly CodeModelOption[]
  readonly chosen: CodeModelOption | undefined
  /** The chosen one is on its way. */
  readonly starting: boolean
  /** Starts the model if it is one of this computer's that doesn't run. */
  readonly choose: (model: CodeModelOption) => Promise<void>
}

const MODEL_KEY = 'velmora.code.model'

/** The models that can answer in the code workspace, and the one that the user has chosen. */
export function useCodeModels(): CodeModels {
  const [list, setList] = useState<readonly CodeModelOption[]>([])
  const [key, setKey] = useState(() => readChoice(MODEL_KEY) ?? '')
  const latest = useRef(0)
  const ai = useAppValue('ai')
  const apiKey = useAppValue('apiKey')

  const read = useCallback(async () => {
    latest.current += 1
    const turn = latest.current
    const models = await velmora.code('models').catch(() => [])
    if (turn !== latest.current) return
    setList(models)
    setKey(now => keepOrReplace(models, now))
  }, [])

  const installed = ai?.installed.map(model => `${model.modelId}:${model.variantId}`).join()
  // Each of these can change what the list says.
  useEffect(() => {
    void read()
  }, [read, ai?.server.state, ai?.companions.length, installed, apiKey])
  useEffect(() => {
    if (key) keepChoice(MODEL_KEY, key)
  }, [key])

  return {
    list,
    chosen: list.find(model => model.key === key && model.available),
    starting: ai !== null && startingIn(ai).some(id => key === `local:${id}`),
    async choose(model) {
      setKey(model.key)
      if (model.source !== 'local' || model.running) return
      await velmora.code('useModel', { key: model.key })
      await read()
    },
  }
}

function startingIn({ server, companions, companionLoading }: AiStatus): readonly (string | null)[] {
  const starting = [server, ...companions].filter(({ state }) => state === 'starting')
  return [companionLoading, ...starting.map(({ modelId, variantId }) => `${modelId}:${variantId}`)]
}

/**
 * A choice that isn't available any more gives way to the most suitable model. A model on this computer never gives
 * way to one elsewhere, which would see the user's code.
 */
export function keepOrReplace(models: readonly CodeModelOption[], key: string): string {
  const available = models.filter(
    model => model.available && (model.source === 'local' || !key.startsWith('local:')),
  )
  const best =
    available.find(model => model.key === key) ??
    available.find(model => model.running && model.coding) ??
    available.find(model => model.running) ??
    available[0]
  return best?.key ?? key
}
