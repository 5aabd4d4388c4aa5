import { isRecord, recordsIn, textIn } from '@velmora/ground'
import { InvalidInput } from '@velmora/ground/validate'
import type { ApiKeyView } from '../../shared/bridge/index.ts'
import type { AccountApi, Answer } from './AccountApi.ts'

const SCOPES = ['models:read', 'chat:write']

/** The account's keys, by which programs ask the models on the user's computers. */
export class ApiKeys {
  readonly #api: AccountApi

  constructor(api: AccountApi) {
    this.#api = api
  }

  async list(): Promise<readonly ApiKeyView[]> {
    return recordsIn(await this.#call('/api/keys'), 'keys').map(keyView)
  }

  /** The secret is given this once, and kept nowhere. */
  async create(name: string): Promise<{ readonly key: ApiKeyView; readonly secret: string }> {
    const wanted = { name, scopes: SCOPES, deviceIds: null, expiresInDays: null }
    const answer = await this.#call('/api/keys', wanted)
    return { key: keyView(isRecord(answer.key) ? answer.key : {}), secret: textIn(answer, 'secret') }
  }

  async revoke(keyId: string): Promise<void> {
    await this.#call(`/api/keys/${encodeURIComponent(keyId)}/revoke`, {})
  }

  async #call(path: string, body?: object): Promise<Answer> {
    if (!this.#api.hasSession) throw new InvalidInput('Sign in to use the API.')
    return this.#api.call(path, body)
  }
}

function keyView(key: Answer): ApiKeyView {
  return {
    id: textIn(key, 'id'),
    name: textIn(key, 'name'),
    prefix: textIn(key, 'prefix'),
    createdAt: textIn(key, 'createdAt'),
    lastUsedAt: textIn(key, 'lastUsedAt') || null,
    revokedAt: textIn(key, 'revokedAt') || null,
  }
}
