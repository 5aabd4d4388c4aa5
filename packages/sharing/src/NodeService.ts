import type { SqliteStore } from '@velmora/core'
import { type Logger, messageOf, pause, Queue } from '@velmora/ground'
import type { AiNews, NodeHello } from '@velmora/models'
import type { Key, KeyPair } from '@velmora/protocol'
import type { Fetch } from './Gateway.ts'
import { NodeAgent, type NodeAgentOptions, type NodeAgentState } from './NodeAgent.ts'
import type { Engine, JobOutcome } from './NodeJob.ts'
import { nodeStatus, type StopCondition } from './nodeStatus.ts'
import type { NodeStatus } from './types.ts'

/** Whether this computer may serve the account's other devices. */
export type NodeAccount =
  | { readonly ok: true; readonly deviceId: string; readonly accountId: string }
  | { readonly ok: false; readonly reason: string }

interface Collaborators {
  readonly apiOrigin: string
  readonly headers: Readonly<Record<string, string>>
  readonly appVersion: string
  readonly settings: Pick<SqliteStore, 'getSetting' | 'setSetting'>
  readonly log: Logger
  readonly ai: {
    subscribe(listener: (news: AiNews) => void): () => void
    serving(): boolean
    helloInfo(): NodeHello
    engineFor(model: string): Engine | undefined
  }
  readonly account: () => NodeAccount
  readonly signingKey: () => Promise<Key>
  readonly agreementKey: () => Promise<KeyPair>
  readonly changed: (status: NodeStatus) => void
  readonly fetch?: Fetch
  readonly makeAgent?: (options: NodeAgentOptions) => NodeAgent
}

export const NODE_SETTING = {
  acceptRemote: 'node.acceptRemote',
  served: 'node.served',
  lastRequestAt: 'node.lastRequestAt',
} as const

const STATUS_MS = 1000
/** Time for the gateway to hear that nothing is accepted any more. */
const FAREWELL_MS = 800

/** Lets the user's other devices use the model that runs here, while the user allows it. */
export class NodeService {
  readonly #with: Collaborators
  readonly #evaluating = new Queue()
  readonly #unsubscribe: () => void
  /** One job is answered once, whichever agent it reached. */
  readonly #takenJobs = new Set<string>()
  /** Since when each job runs, by its id. */
  readonly #jobSince = new Map<string, string>()
  #agent: NodeAgent | undefined
  #agentDevice = ''
  #stopCondition: StopCondition | undefined
  #timer: NodeJS.Timeout | undefined
  #lastPushed = ''
  #closed = false

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
    this.#unsubscribe = collaborators.ai.subscribe(({ type }) => {
      if (type !== 'servers') return
      this.#agent?.helloChanged()
      void this.evaluate()
    })
  }

  status(): NodeStatus {
    const { apiOrigin, settings, account, ai } = this.#with
    const agent = this.#agent?.state
    for (const id of agent?.activeJobs ?? [])
      if (!this.#jobSince.has(id)) this.#jobSince.set(id, new Date().toISOString())
    const served = settings.getSetting(NODE_SETTING.served)
    const lastRequestAt = settings.getSetting(NODE_SETTING.lastRequestAt)
    return nodeStatus({
      enabled: this.#isEnabled(),
      account: account(),
      serving: ai.serving(),
      stopCondition: this.#stopCondition,
      agent,
      model: ai.helloInfo().models.find(({ loaded }) => loaded)?.id ?? '',
      since: id => this.#jobSince.get(id) ?? '',
      served: typeof served === 'number' ? served : 0,
      lastRequestAt: typeof lastRequestAt === 'string' ? lastRequestAt : null,
      apiOrigin,
    })
  }

  /** Starts or stops serving as things stand now. Never fails: the log tells. */
  evaluate(): Promise<void> {
    return this.#evaluating.run(async () => {
      try {
        await this.#reconcile()
      } catch (error) {
        this.#log('warn', messageOf(error))
      }
    })
  }

  async setEnabled(on: boolean): Promise<NodeStatus> {
    this.#with.settings.setSetting(NODE_SETTING.acceptRemote, on)
    this.#log('info', `accept requests from other devices ${on ? 'on' : 'off'}`)
    const agent = this.#agent
    agent?.setAcceptsRemote(on)
    if (on && this.#stopCondition?.kind !== 'update') this.#stopCondition = undefined
    const state = agent?.state.state
    if (!on && (state === 'online' || state === 'connecting')) await pause(FAREWELL_MS)
    await this.evaluate()
    return this.status()
  }

  async stop(): Promise<void> {
    this.#closed = true
    this.#unsubscribe()
    await this.#evaluating.run(() => this.#stopAgent())
  }

  async #reconcile(): Promise<void> {
    if (this.#closed) return
    const { account, ai } = this.#with
    const usable = account()
    const deviceId = usable.ok ? usable.deviceId : undefined
    const stop = this.#stopCondition
    // Signed in anew, this computer is another device to the account.
    if (stop && stop.kind !== 'update' && stop.deviceId !== deviceId) this.#stopCondition = undefined
    const wanted = this.#isEnabled() && ai.serving() && !this.#stopCondition ? deviceId : undefined
    if (this.#agent && this.#agentDevice !== wanted) await this.#stopAgent()
    if (wanted !== undefined && !this.#agent) await this.#startAgent(wanted)
    this.#push()
  }

  async #startAgent(deviceId: string): Promise<void> {
    const { apiOrigin, headers, appVersion, ai, fetch } = this.#with
    const { makeAgent = options => new NodeAgent(options) } = this.#with
    const [signingKey, agreementKey] = await Promise.all([this.#with.signingKey(), this.#with.agreementKey()])
    const agent = makeAgent({
      apiOrigin,
      headers,
      deviceId,
      signingKey,
      agreementKey,
      acceptsRemote: true,
      takenJobs: this.#takenJobs,
      userAgent: `Velmora-desktop/${appVersion}`,
      hello: () => ai.helloInfo(),
      engineFor: model => (this.#isEnabled() ? ai.engineFor(model) : undefined),
      log: (level, message) => this.#log(level === 'info' ? 'info' : 'warn', message),
      ...(fetch && { fetch }),
    })
    agent.onState(state => {
      if (agent === this.#agent) this.#onAgentState(state)
    })
    agent.onJob(outcome => this.#onJob(outcome))
    this.#agent = agent
    this.#agentDevice = deviceId
    agent.start()
    this.#timer ??= setInterval(() => this.#push(), STATUS_MS).unref()
    this.#log('info', `serving as ${deviceId} through ${apiOrigin}`)
  }

  async #stopAgent(): Promise<void> {
    const agent = this.#agent
    if (!agent) return
    this.#agent = undefined
    clearInterval(this.#timer)
    this.#timer = undefined
    agent.setAcceptsRemote(false)
    await agent.stop().catch(() => {})
    this.#jobSince.clear()
    this.#log('info', 'stopped serving')
  }

  #onAgentState({ state, detail, code }: NodeAgentState): void {
    const message = stopMessage(state, code)
    if (message) {
      this.#stopCondition = { ...message, deviceId: this.#agentDevice }
      if (message.kind !== 'unverified') this.#log('warn', detail)
      void this.evaluate()
    }
    this.#push()
  }

  #onJob({ id, status }: JobOutcome): void {
    const { settings } = this.#with
    if (status === 'completed') {
      const served = settings.getSetting(NODE_SETTING.served)
      settings.setSetting(NODE_SETTING.served, (typeof served === 'number' ? served : 0) + 1)
    }
    settings.setSetting(NODE_SETTING.lastRequestAt, new Date().toISOString())
    this.#jobSince.delete(id)
    this.#push()
  }

  /** Tells the page, unless it knows. */
  #push(): void {
    if (this.#closed) return
    const status = this.status()
    const text = JSON.stringify(status)
    if (text === this.#lastPushed) return
    this.#lastPushed = text
    this.#with.changed(status)
  }

  #isEnabled(): boolean {
    return this.#with.settings.getSetting(NODE_SETTING.acceptRemote) === true
  }

  #log(level: 'info' | 'warn', message: string): void {
    this.#with.log[level](`node: ${message}`)
  }
}

function stopMessage(
  state: NodeAgentState['state'],
  code: string,
): Omit<StopCondition, 'deviceId'> | undefined {
  if (state === 'protocol_unsupported')
    return {
      kind: 'update',
      message: 'Update Velmora to keep serving requests: this version’s connection is no longer supported.',
    }
  if (state === 'revoked')
    return {
      kind: 'revoked',
      message:
        'This computer was removed from your account, so it stopped serving. Sign in again to add it back.',
    }
  if (state === 'unauthorized' && code === 'email_unverified')
    return {
      kind: 'unverified',
      message: 'Confirm your account’s email address to serve requests, then sign in again.',
    }
  return undefined
}
