import { InvalidInput, oneOf, str } from '@velmora/ground/validate'
import type { Platform } from '@velmora/platform'
import type { KeyCheckResult, SettingsMethods } from '../../shared/bridge/index.ts'
import { ANTHROPIC_KEY, apiKeyStatus } from '../account/anthropicKey.ts'
import { checkAnthropicKey, keyCheckFailure, simulatedKeyCheck } from '../account/keyCheck.ts'
import type { SecretStore } from '../account/secrets.ts'
import type { Handlers } from './registerIpc.ts'

export type ModelKeyMethods = Pick<
  SettingsMethods,
  'getApiKeyStatus' | 'setApiKey' | 'clearApiKey' | 'checkApiKey' | 'openExternal'
>

interface ModelKeyServices {
  readonly secrets: SecretStore
  readonly platform: {
    readonly desktop: Pick<Platform['desktop'], 'openAddress'>
    readonly host: Pick<Platform['host'], 'installed'>
  }
  readonly apiKeyChanged: () => void
}

const EXTERNAL_PAGES = { 'anthropic-console-keys': 'https://console.anthropic.com/settings/keys' } as const
const PAGE_NAMES = ['anthropic-console-keys'] as const satisfies readonly (keyof typeof EXTERNAL_PAGES)[]

/** The user's own key for Anthropic's models. */
export function modelKeyMethods(services: ModelKeyServices): Handlers<ModelKeyMethods> {
  const { secrets, platform, apiKeyChanged } = services
  return {
    getApiKeyStatus: () => apiKeyStatus(secrets),
    setApiKey: async key => {
      await secrets.set(ANTHROPIC_KEY, parseApiKey(key))
      apiKeyChanged()
      return apiKeyStatus(secrets)
    },
    clearApiKey: async () => {
      await secrets.delete(ANTHROPIC_KEY)
      apiKeyChanged()
      return apiKeyStatus(secrets)
    },
    checkApiKey: key => checkKey(key, platform.host.installed),
    openExternal: page => platform.desktop.openAddress(EXTERNAL_PAGES[oneOf(page, 'The page', PAGE_NAMES)]),
  }
}

function parseApiKey(value: unknown): string {
  return str(value, 'The key', {
    min: 8,
    max: 512,
    pattern: /^[\x21-\x7e]+$/,
    patternHint: 'The key should be a single line with no spaces. Paste it again from the Anthropic Console.',
  })
}

/** Refuses nothing: what isn't a key is the check's own finding. */
async function checkKey(value: unknown, installed: boolean): Promise<KeyCheckResult> {
  let key: string
  try {
    key = parseApiKey(value)
  } catch (error) {
    if (error instanceof InvalidInput) return keyCheckFailure('malformed')
    throw error
  }
  const simulated = installed ? '' : (process.env.VELMORA_TEST_KEYCHECK?.trim() ?? '')
  return (simulated && simulatedKeyCheck(simulated, key)) || checkAnthropicKey(key)
}
