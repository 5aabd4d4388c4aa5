import { bool, InvalidInput, oneOf, record2, str } from '@velmora/ground/validate'
import type { AiService } from '@velmora/models'
import { MAX_TRY_PROMPT } from '@velmora/models/types'
import type { AppWindow, Platform } from '@velmora/platform'
import type { ModelMethods } from '../../shared/bridge/index.ts'
import { aiTaskKey, catalogId } from './ids.ts'
import type { Handlers } from './registerIpc.ts'

interface ModelServices {
  readonly ai: AiService
  readonly platform: {
    readonly desktop: Pick<Platform['desktop'], 'openAddress'>
    readonly dialogs: Pick<Platform['dialogs'], 'pickFolder'>
  }
  readonly mainWindow: () => AppWindow | undefined
}

/** The models of this computer. */
export function modelMethods({ ai, platform, mainWindow }: ModelServices): Handlers<ModelMethods> {
  const { desktop, dialogs } = platform
  // The page never names a path: it applies what the user picked here.
  let picked: string | undefined
  return {
    getAiStatus: () => ai.status(),
    refreshHardware: () => ai.detect(),

    planModelDownload: (...choice) => ai.planModelDownload(...variant(choice)),
    planRuntimeInstall: () => ai.planRuntimeInstall(),
    startAiDownload: (token, acceptLicense) =>
      ai.startDownload(confirmation(token), bool(acceptLicense, 'The license acceptance')),
    cancelAiDownload: key => ai.cancelDownload(aiTaskKey(key)),
    retryAiDownload: key => ai.retryDownload(aiTaskKey(key)),
    dismissAiDownload: key => ai.dismissDownload(aiTaskKey(key)),
    retryRuntimeBuilds: () => ai.retryRuntimeBuilds(),

    loadModel: async (...choice) => {
      await ai.load(...variant(choice))
      return ai.status()
    },
    setModelAutostart: enabled => ai.setAutostart(bool(enabled, 'Start when Velmora opens')),
    stopModel: () => ai.stop(),
    loadCompanionModel: (...choice) => ai.loadCompanion(...variant(choice)),
    stopCompanionModel: (...choice) => ai.stopCompanion(...variant(choice)),
    removeModel: (...choice) => ai.remove(...variant(choice)),
    verifyModel: (...choice) => ai.verify(...variant(choice)),

    tryModel: prompt => ai.tryPrompt(str(prompt, 'The prompt', { max: MAX_TRY_PROMPT })),
    cancelTry: chatId => ai.cancelTry(answerId(chatId)),
    openAiLink: (page, modelId) => {
      const link = oneOf(page, 'The page', ['upstream', 'license', 'runtime'])
      const address =
        link === 'runtime' ? ai.linkFor(link) : ai.linkFor(link, catalogId(modelId, 'The model'))
      if (!address.startsWith('https://')) throw new InvalidInput('That page is not available.')
      return desktop.openAddress(address)
    },

    getModelsFolder: () => ai.modelsFolder(),
    removeModelLeftovers: () => ai.removeLeftovers(),
    chooseModelsFolder: async () => {
      const options = { title: 'Where should Velmora save models?', mayCreate: true }
      picked = (await dialogs.pickFolder(options, mainWindow())) ?? undefined
      return picked === undefined ? null : ai.previewModelsFolder(picked)
    },
    applyModelsFolder: async options => {
      const choice = record2(options, 'The choice', ['move', 'reset'])
      const reset = choice.reset === undefined ? false : bool(choice.reset, 'reset')
      const move = bool(choice.move, 'move')
      if (!reset && picked === undefined) throw new InvalidInput('Choose a folder first.')
      const status = await ai.setModelsFolder(reset ? undefined : picked, move)
      picked = undefined
      return status
    },
  }
}

function variant([modelId, variantId]: readonly unknown[]): [modelId: string, variantId: string] {
  return [catalogId(modelId, 'The model'), catalogId(variantId, 'The variant')]
}

function confirmation(value: unknown): string {
  const pattern = /^[A-Za-z0-9_-]{16,64}$/
  return str(value, 'The confirmation', {
    max: 64,
    pattern,
    patternHint: 'That confirmation is not valid.',
  })
}

function answerId(value: unknown): string {
  return str(value, 'The answer', {
    max: 40,
    pattern: /^try_[0-9a-f]{16}$/,
    patternHint: 'That is not an answer id.',
  })
}
