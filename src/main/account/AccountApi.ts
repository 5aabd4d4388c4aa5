import { causesOf, isRecord, limitTime, networkTrouble, textIn } from '@velmora/ground'

export type Answer = Readonly<Record<string, unknown>>
export type Fetch = (url: string, init: RequestInit) => Promise<Response>

const REQUEST_TIMEOUT_MS = 20_000
const READINESS_TIMEOUT_MS = 8_000
export const NO_ACCOUNTS = 'Accounts aren’t available yet.'

/** The account service refused a request, or could not be reached: `status` is 0 then. */
export class AccountProblem extends Error {
  override readonly name = 'AccountProblem'
  readonly status: number
  readonly code: string

  constructor(message: string, status: number, code: string, options?: ErrorOptions) {
    super(message, options)
    this.status = status
    this.code = code
  }
}

export interface AccountApiOptions {
  readonly apiOrigin: string
  /** Sent along in development, to a service that isn't public. */
  readonly apiHeaders: Readonly<Record<string, string>>
  readonly version: string
  /** The session's token, as it is stored at the moment of each request. */
  readonly token: () => string | undefined
  readonly fetch?: Fetch
}

/** Speaks with the account service for the user who is signed in. */
export class AccountApi {
  readonly #options: AccountApiOptions

  constructor(options: AccountApiOptions) {
    this.#options = options
  }

  get origin(): string {
    return this.#options.apiOrigin
  }

  get hasSession(): boolean {
    return Boolean(this.#options.token())
  }

  /** Without a body it asks, with one it changes something. */
  async call(path: string, body?: object): Promise<Answer> {
    const { apiHeaders, version, token } = this.#options
    const session = token()
    const answer = await this.#send(path, REQUEST_TIMEOUT_MS, {
      method: body ? 'POST' : 'GET',
      headers: {
        ...apiHeaders,
        ...(session && { authorization: `Bearer ${session}` }),
        ...(body && { 'content-type': 'application/json' }),
        'user-agent': `Velmora-desktop/${version} (${process.platform})`,
      },
      ...(body && { body: JSON.stringify(body) }),
    }).catch(error => {
      const sentence =
        networkTrouble(error) ?? 'Velmora’s account service could not be reached. Check the connection.'
      throw new AccountProblem(sentence, 0, 'offline', { cause: error })
    })
    if (answer.ok) return answer.content
    const { status, code, message } = answer
    throw new AccountProblem(message || `The account service answered ${status}.`, status, code || 'error')
  }

  /** Why nobody can sign in at the moment; nothing when everything is ready. */
  async serviceProblem(): Promise<string | undefined> {
    if (!this.origin) return NO_ACCOUNTS
    const headers = { ...this.#options.apiHeaders, accept: 'application/json' }
    try {
      const { ok, status, code } = await this.#send('/api/config', READINESS_TIMEOUT_MS, { headers })
      if (ok) return undefined
      if (status === 404 || code === 'not_configured')
        return 'Velmora accounts are not available yet. You can keep using your own Anthropic key (Advanced, below).'
      return `Velmora’s account service answered ${status}. Try again in a moment.`
    } catch (error) {
      return (
        networkTrouble(error) ??
        'Velmora’s account service could not be reached. Check the connection and try again.'
      )
    }
  }

  async #send(path: string, timeoutMs: number, init: RequestInit) {
    const { apiOrigin, fetch = globalThis.fetch } = this.#options
    const { signal, release } = limitTime(undefined, timeoutMs)
    try {
      // The token is for this service alone, so it follows no redirect.
      const answer = await fetch(`${apiOrigin}${path}`, { ...init, signal, redirect: 'manual' })
      const content = await readJson(answer)
      const error = isRecord(content.error) ? content.error : {}
      const { ok, status } = answer
      return { ok, status, content, code: textIn(error, 'code'), message: textIn(error, 'message') }
    } finally {
      release()
    }
  }
}

async function readJson(answer: Response): Promise<Answer> {
  try {
    const content: unknown = await answer.json()
    return isRecord(content) ? content : {}
  } catch (error) {
    // An answer that breaks off is none; one that isn't JSON has nothing to say.
    if (causesOf(error).some(cause => cause instanceof SyntaxError)) return {}
    throw error
  }
}
