import { useAction } from '../store/useAction.ts'
import { appStore, useAppStore } from '../store/useAppStore.ts'
import type { Attempt } from '../store/useAttempt.ts'
import { localChoice, OWN_KEY, useModelChoices } from './useModelChoices.ts'

/** Changes what runs this and later tasks; `switching` lasts until the model has loaded. */
export function useModelSwitch(attempt: Attempt['attempt']) {
  const { ai, account } = useAppStore()
  const { current } = useModelChoices()
  const { busy: switching, act } = useAction(attempt)

  const load = async (choice: string) => {
    const model = ai?.installed.find(installed => localChoice(installed) === choice)
    if (!model) return
    if (account?.aiSource !== 'local') appStore.setAccount(await velmora.setAiSource('local'))
    // The status events tell how the loading goes.
    await velmora.loadModel(model.modelId, model.variantId)
  }
  const choose = (choice: string) => {
    if (!choice || choice === current) return
    act(async () => {
      if (choice === OWN_KEY) appStore.setAccount(await velmora.setAiSource('byok'))
      else await load(choice)
    })
  }
  return { switching, choose }
}
