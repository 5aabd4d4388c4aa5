import type { SqliteStore } from '@velmora/core'
import { isRecord, type Logger, messageOf, textIn } from '@velmora/ground'
import { InvalidInput } from '@velmora/ground/validate'
import type { RevocationStatement } from '@velmora/protocol'
import type { AccountTrust, DeviceApprovalPrompt, HostIdentity } from '@velmora/remote-host'
import type { NodeAccount } from '@velmora/sharing'
import type { AccountStatus, AiSource } from '../../shared/bridge/index.ts'
import { AccountApi, AccountProblem, type Answer, type Fetch, NO_ACCOUNTS } from './AccountApi.ts'
import { AccountDevice } from './AccountDevice.ts'
import { ApiKeys } from './ApiKeys.ts'
import { ANTHROPIC_KEY, anthropicKey, keyTrouble } from './anthropicKey.ts'
import { SignIn } from './SignIn.ts'
import type { SecretStore } from './secrets.ts'

export const AI_SOURCES: readonly AiSource[] = ['local', 'byok']
const AI_SOURCE = 'ai.source'
const SESSION = 'account.session'

const ME_REFRESH_MS = 300_000
const REVOCATION_POLL_MS = 30_000
/** Without the account its devices don't get through, so it is asked again as soon as the relay would be. */
const UNREACHABLE_RETRY_MS = { first: 1_000, longest: 30_000 }
const UNREACHABLE = 'Velmora’s account service could not be reached.'
export const ACCOUNT_PAGES = ['devices', 'account', 'signup'] as const

interface AccountCollaborators {
  readonly store: SqliteStore
  readonly secrets: Pick<SecretStore, 'get' | 'set' | 'delete' | 'isLocked' | 'status'>
  readonly log: Logger
  readonly apiOrigin: string
  readonly apiHeaders: Readonly<Record<string, string>>
  readonly version: string
  /** Made at its first use. */
  readonly hostIdentity: () => Promise<HostIdentity>
  readonly applyRevocation: (statement: RevocationStatement) => Promise<unknown>
  readonly askApproval: (prompt: DeviceApprovalPrompt) => void
  /** Runs after every change that the interface shows. */
  readonly changed: () => void
  /** Runs when the user has signed in anew, before `changed`. */
  readonly signedIn?: () => void
  readonly openExternal: (url: string) => Promise<void> | void
  readonly fetch?: Fetch
}

/** Who is signed in, as the account service says. */
interface Account {
  readonly id: string
  readonly email: string
  readonly name: string
  readonly emailVerified: boolean
}

/** The user's account, which is optional: the way for their devices to know each other without codes. */
export class AccountManager {
  readonly apiKeys: ApiKeys
  readonly #with: AccountCollaborators
  readonly #api: AccountApi
  readonly #device: AccountDevice
  readonly #signIn: SignIn
  readonly #timers: NodeJS.Timeout[] = []
  #retry: NodeJS.Timeout | undefined
  #retryMs = UNREACHABLE_RETRY_MS.first
  #account: Account | undefined
  #problem: string | null = null
  /** The service refused the stored session. */
  #expired = false
  #refreshing: { readonly session: number; readonly done: Promise<void> } | undefined
  /** Counts sessions, so that what was asked for an ended one changes nothing any more. */
  #session = 0

  constructor(collaborators: AccountCollaborators) {
    this.#with = collaborators
    const { apiOrigin, apiHeaders, version, fetch } = collaborators
    const token = () => this.#token()
    const api = new AccountApi({ apiOrigin, apiHeaders, version, token, ...(fetch && { fetch }) })
    this.#api = api
    this.apiKeys = new ApiKeys(api)
    this.#device = new AccountDevice({ ...collaborators, api })
    this.#signIn = new SignIn({
      ...collaborators,
      api,
      accept: token => this.#beginSession(token),
      failed: problem => {
        this.#problem = problem
      },
    })
  }

  async start(): Promise<void> {
    this.#timers.push(
      setInterval(() => void this.refresh(), ME_REFRESH_MS).unref(),
      setInterval(() => void this.#pollRevocations(), REVOCATION_POLL_MS).unref(),
    )
    if (!this.#token()) return
    await this.refresh()
    await this.#pollRevocations()
  }

  stop(): void {
    clearTimeout(this.#retry)
    for (const timer of this.#timers.splice(0)) clearInterval(timer)
    this.cancelSignIn()
  }

  status(): AccountStatus {
    const always = {
      apiOrigin: this.#api.origin,
      aiSource: this.aiSource(),
      byokSet: this.#with.secrets.status(ANTHROPIC_KEY).set,
    }
    const problem = this.#problem
    if (this.#signIn.isRunning) return { state: 'signing_in', ...always }
    if (!this.#token()) return { state: 'signed_out', ...always, problem }
    if (this.#expired) return { state: 'expired', ...always, problem }
    if (!this.#account) return { state: 'unreachable', ...always, problem: problem ?? UNREACHABLE }
    const { id, email, name, emailVerified } = this.#account
    const host = this.#device.record()
    return {
      state: 'signed_in',
      ...always,
      user: { email, name, emailVerified },
      device: {
        enrolled: host?.accountId === id,
        certExpiresAt: host ? new Date(host.cert.body.expiresAt).toISOString() : null,
      },
      problem,
    }
  }

  /** Why nobody knows yet who is signed in here; null when that is known, or nobody is. */
  unreachable(): string | null {
    const status = this.status()
    return status.state === 'unreachable' ? (status.problem ?? UNREACHABLE) : null
  }

  async signIn(): Promise<AccountStatus> {
    await this.#signIn.run()
    return this.status()
  }

  cancelSignIn(): void {
    this.#signIn.cancel()
  }

  /** Reads the account anew, and sees that this computer belongs to it. Never fails: the status tells. */
  async refresh(): Promise<AccountStatus> {
    if (!this.#token()) return this.status()
    const session = this.#session
    // Two at once would make two devices of this computer.
    if (this.#refreshing?.session !== session)
      this.#refreshing = { session, done: this.#readAccount(session) }
    const { done } = this.#refreshing
    await done
    if (this.#refreshing?.done === done) {
      this.#refreshing = undefined
      this.#retrySoon()
    }
    return this.status()
  }

  /** This computer leaves the account's devices. It always ends here, whatever the service says. */
  async signOut(): Promise<AccountStatus> {
    const host = this.#device.record()
    const leave = async (path: string) => {
      await this.#api.call(path, {}).catch(() => {})
    }
    if (this.#token()) {
      if (host) await leave(`/api/devices/${encodeURIComponent(host.apiDeviceId)}/revoke`)
      await leave('/api/desktop/sign-out')
    }
    this.#session += 1
    await this.#with.secrets.delete(SESSION)
    this.#device.forget()
    this.#account = undefined
    this.#expired = false
    this.#problem = null
    this.#with.changed()
    return this.status()
  }

  async resendVerification(): Promise<AccountStatus> {
    if (!this.#token()) throw new InvalidInput('Sign in first.')
    const { verified } = await this.#api.call('/api/desktop/resend-verification', {})
    return verified === true ? this.refresh() : this.status()
  }

  /** The user's choice; before there is one, whoever has a key means to use it, also if it can't be read any more. */
  aiSource(): AiSource {
    const { store, secrets } = this.#with
    const chosen = store.getSetting(AI_SOURCE)
    const hasKey = anthropicKey(secrets) !== undefined || keyTrouble(secrets) !== undefined
    return AI_SOURCES.find(source => source === chosen) ?? (hasKey ? 'byok' : 'local')
  }

  setAiSource(source: AiSource): void {
    this.#with.store.setSetting(AI_SOURCE, source)
    this.#with.changed()
  }

  async openPage(page: (typeof ACCOUNT_PAGES)[number]): Promise<void> {
    await this.#with.openExternal(`${this.#api.origin}/app/${page}`)
  }

  nodeAccount(): NodeAccount {
    const refused = (reason: string) => ({ ok: false, reason }) as const
    if (!this.#api.origin) return refused(NO_ACCOUNTS)
    if (!this.#token() || this.#expired)
      return refused('Sign in to your Velmora account (Settings → Account and AI).')
    const account = this.#account
    if (!account) return refused('Velmora’s account service could not be reached yet.')
    if (!account.emailVerified) return refused('Confirm your account’s email address.')
    const host = this.#device.record()
    if (host?.accountId !== account.id) return refused('This computer is still being added to your account.')
    return { ok: true, deviceId: host.apiDeviceId, accountId: host.accountId }
  }

  /** What the account says of its devices; nothing while this computer is none of them. */
  trust(): AccountTrust | undefined {
    const device = this.#device
    const isUsable = () => this.managedToken() !== undefined
    if (!isUsable() || device.record()?.accountId !== this.#account?.id) return undefined
    return {
      accountId: () => (isUsable() ? device.record()?.accountId : undefined),
      hostCert: () => device.record()?.cert,
      caKeys: () => device.record()?.caKeys ?? [],
      isRevoked: (accountId, deviceId, issuedAt) => device.isRevoked(accountId, deviceId, issuedAt),
      noteRevocation: body => device.noteRevocation(body),
      requestApproval: prompt => this.#with.askApproval(prompt),
    }
  }

  /** Where the account's devices meet. */
  relayUrl(): string | undefined {
    return this.#device.record()?.relayUrl || undefined
  }

  /** The session, while it stands and its e-mail address is confirmed. */
  managedToken(): string | undefined {
    return this.#account?.emailVerified && !this.#expired ? this.#token() : undefined
  }

  async #readAccount(session: number): Promise<void> {
    const isCurrent = () => this.#session === session
    const wasSignedIn = this.#isSignedIn()
    try {
      const account = accountIn(await this.#api.call('/api/me'))
      if (!isCurrent()) return
      this.#account = account
      this.#expired = false
      this.#problem = account.emailVerified ? null : 'Confirm your email address to finish signing in.'
      if (account.emailVerified) await this.#device.ensureEnrolled(account.id, isCurrent)
    } catch (error) {
      if (!isCurrent()) return
      if (error instanceof AccountProblem && error.status === 401) {
        this.#expired = true
        this.#account = undefined
        this.#problem = 'Your sign-in on this computer has ended. Sign in again.'
      } else this.#problem = messageOf(error)
    }
    if (wasSignedIn !== this.#isSignedIn()) this.#with.changed()
  }

  #retrySoon(): void {
    clearTimeout(this.#retry)
    const { first, longest } = UNREACHABLE_RETRY_MS
    if (this.unreachable() === null || this.#timers.length === 0) {
      this.#retryMs = first
      return
    }
    this.#retry = setTimeout(() => void this.refresh(), this.#retryMs).unref()
    this.#retryMs = Math.min(longest, this.#retryMs * 2)
  }

  #token(): string | undefined {
    // A session of a service that is gone belongs to no other.
    return this.#with.apiOrigin ? this.#with.secrets.get(SESSION) : undefined
  }

  #isSignedIn(): boolean {
    return this.#account !== undefined && !this.#expired
  }

  async #beginSession(token: string): Promise<void> {
    const { secrets, log, signedIn } = this.#with
    this.#session += 1
    await secrets.set(SESSION, token)
    // It may be somebody else's account.
    this.#account = undefined
    this.#expired = false
    this.#problem = null
    signedIn?.()
    await this.refresh()
    log.info('signed in to the Velmora account')
  }

  async #pollRevocations(): Promise<void> {
    if (!this.managedToken()) return
    try {
      await this.#device.pollRevocations()
    } catch {
      // The same statements come again with the next poll.
    }
  }
}

function accountIn({ user }: Answer): Account {
  if (!isRecord(user) || typeof user.id !== 'string')
    throw new Error('The account service did not say who is signed in. Try again in a moment.')
  const { id, emailVerified } = user
  return {
    id,
    email: textIn(user, 'email'),
    name: textIn(user, 'name'),
    emailVerified: emailVerified === true,
  }
}
