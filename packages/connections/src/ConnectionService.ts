import { uptime } from 'node:os'
import type { SqliteStore, ToolRegistry } from '@velmora/core'
import {
  type Clock,
  defaultRedactor,
  digestOf,
  Listeners,
  messageOf,
  newId,
  Queue,
  type Redactor,
  Retries,
  systemClock,
} from '@velmora/ground'
import type { McpServerConnection, McpTool } from '@velmora/mcp'
import type { Fetch } from './api/callApi.ts'
import { ConnectionError } from './ConnectionError.ts'
import { ConnectionTools } from './ConnectionTools.ts'
import { capabilitiesOf, NO_CAPABILITIES } from './capabilitiesOf.ts'
import { type ConnectionEnvironment, planConnection, serviceKey } from './catalogue/planConnection.ts'
import { checkConfig, validService } from './checkConfig.ts'
import { freeKey } from './freeKey.ts'
import { placeOf, secretVariablesOf } from './secretVariables.ts'
import { SERVER_LIMITS } from './server/mcpMappings.ts'
import { isUsable, serverDetail, type TestOutcome, testConnection } from './testConnection.ts'
import { isRefusal, signInTrouble, tokenMissing } from './trouble.ts'
import {
  type Connection,
  type ConnectionInput,
  type ConnectionPatch,
  type ConnectionPlan,
  type ConnectionTrouble,
  needsToken,
  type SecretVariables,
  type ToolChoice,
} from './types.ts'

const MAX_DETAIL = 500
/** So long after its start, a computer may still be busy with it. */
const COMING_UP_S = 300
/** How long what doesn't work waits until it is tried again. */
const RETRIES: ConstructorParameters<typeof Retries>[1] = { firstMs: 5_000, longestMs: 3_600_000 }

export interface ConnectionDeps {
  readonly store: SqliteStore
  readonly registry: ToolRegistry
  /** Keeps each connection's token, by the connection's id. */
  readonly secrets: {
    get(id: string): string | undefined
    set(id: string, value: string): Promise<void>
    delete(id: string): Promise<void>
    /** Reads those again that a locked keyring kept, if it is open by now. */
    refresh?(): Promise<void>
  }
  readonly environment: () => ConnectionEnvironment
  readonly redactor?: Redactor
  readonly fetch?: Fetch
  readonly clock?: Clock
  readonly log?: (message: string) => void
  readonly retries?: typeof RETRIES
  readonly isComingUp?: () => boolean
  readonly serverLimits?: typeof SERVER_LIMITS
}

/**
 * The user's connections to outside apps and services. Nothing is usable until its real test has passed, and every
 * change makes it untested again.
 *
 * Where to read on: `planConnection` knows the ways to reach a service, `testConnection` tries the one that was set up,
 * `capabilitiesOf` says what it opens to agents, and `ConnectionTools` offers them its tools.
 */
export class ConnectionService {
  readonly #with: Required<ConnectionDeps>
  readonly #tools: ConnectionTools
  readonly #listeners = new Listeners<[Connection, { readonly isNews: boolean }]>()
  /** Changes of one connection wait for each other, since a test takes long and ends with what it found. */
  readonly #turns = new Map<string, Queue>()
  /** Tries again those whose test or server failed for what may pass by itself. */
  readonly #retries = new Map<string, Retries>()
  /** The servers that are tested now. */
  readonly #tested = new Map<string, McpServerConnection>()
  #stopped = false

  constructor(deps: ConnectionDeps) {
    this.#with = {
      redactor: defaultRedactor,
      fetch: globalThis.fetch,
      clock: systemClock,
      log: () => {},
      retries: RETRIES,
      isComingUp: () => uptime() < COMING_UP_S,
      serverLimits: SERVER_LIMITS,
      ...deps,
    }
    this.#tools = new ConnectionTools({
      ...this.#with,
      secret: id => deps.secrets.get(id),
      refreshSecrets: async () => deps.secrets.refresh?.(),
      report: this.#report,
      troubleOf: id => this.get(id)?.trouble,
      started: this.#started,
    })
  }

  /** Hears of each connection that stops working or works again by itself, and whether the user should know. */
  subscribe(listener: (connection: Connection, about: { readonly isNews: boolean }) => void): () => void {
    return this.#listeners.add(listener)
  }

  /** Oldest first. */
  list(): readonly Connection[] {
    return this.#with.store.listConnections<Connection>()
  }

  get(id: string): Connection | undefined {
    return this.#with.store.getConnection<Connection>(id) ?? undefined
  }

  plan(service: string): ConnectionPlan {
    if (!service.trim()) throw new ConnectionError('Name the app or service.')
    return planConnection(service, this.#with.environment(), this.list())
  }

  async create({
    service: name,
    config: given,
    secret,
    secretVariables,
  }: ConnectionInput): Promise<Connection> {
    const service = validService(name)
    const config = checkConfig(given)
    const id = newId('conn')
    if (secret) await this.#keepSecret(id, secret)
    await this.#keepVariables(id, secretVariables)
    const now = this.#now()
    const connection: Connection = {
      id,
      service,
      // Only now, since another one may have been created meanwhile.
      key: freeKey(serviceKey(service), this.list(), this.#with.registry.all()),
      config,
      status: 'requires_setup',
      detail: 'Not tested yet.',
      capabilities: NO_CAPABILITIES,
      hasSecret: Boolean(secret),
      lastTest: null,
      createdAt: now,
      updatedAt: now,
    }
    return this.#store(connection)
  }

  update(id: string, { service, config, secret, secretVariables }: ConnectionPatch): Promise<Connection> {
    this.#endTest(id)
    return this.#change(id, async present => {
      const checked = {
        ...(service !== undefined && { service: validService(service) }),
        ...(config && { config: checkConfig(config, present.config) }),
      }
      if (secret) await this.#keepSecret(id, secret)
      else if (secret !== undefined) await this.#with.secrets.delete(id)
      await this.#keepVariables(id, secretVariables)
      const left = secretVariablesOf(checked.config ?? present.config)
      await this.#forgetVariables(present, name => !left.includes(name))
      const changed = this.#store({
        ...present,
        ...checked,
        status: 'requires_setup',
        detail: 'Changed — test it again before agents can use it.',
        capabilities: NO_CAPABILITIES,
        hasSecret: secret === undefined ? present.hasSecret : Boolean(secret),
        trouble: null,
        updatedAt: this.#now(),
      })
      this.#forgetRetries(id)
      await this.#tools.detach(id)
      return changed
    })
  }

  /** Takes it away from every agent, too, and forgets its token. */
  async remove(id: string): Promise<void> {
    this.#endTest(id)
    await this.#change(id, async present => {
      const { store, secrets } = this.#with
      // First, since it can fail, and the connection then stays as it is.
      await secrets.delete(id)
      await this.#forgetVariables(present)
      this.#forgetRetries(id)
      await this.#tools.detach(id)
      store.transaction(() => {
        for (const agent of store.listAgents()) {
          if (!agent.accounts.includes(id)) continue
          const accounts = agent.accounts.filter(account => account !== id)
          store.upsertAgent({ ...agent, accounts, updatedAt: this.#now() })
        }
        store.deleteConnection(id)
      })
    })
    this.#turns.delete(id)
  }

  /** Chooses which of a server's tools agents may use; those without a choice stay as they are. */
  setMcpTools(id: string, choices: readonly ToolChoice[]): Promise<Connection> {
    return this.#change(id, async present => {
      const { config, status, detail } = present
      if (config.method !== 'mcp')
        throw new ConnectionError('Only an MCP server connection has tools to choose.')
      for (const { mcpName } of choices) {
        if (config.tools.some(tool => tool.mcpName === mcpName)) continue
        throw new ConnectionError(
          `The server does not publish a tool called "${mcpName}". Test the connection to refresh its tools.`,
        )
      }
      const tools = config.tools.map(tool => {
        const { enabled, readOnly } = choices.find(({ mcpName }) => mcpName === tool.mcpName) ?? tool
        return { ...tool, enabled, readOnly }
      })
      const chosen = { ...present, config: { ...config, tools } }
      const isConnected = status === 'connected'
      const changed = this.#store({
        ...chosen,
        detail: isConnected ? serverDetail(tools) : detail,
        capabilities: capabilitiesOf(chosen),
        updatedAt: this.#now(),
      })
      if (isConnected) await this.#tools.choose(changed)
      return changed
    })
  }

  /** Fails only for a connection that is gone: what the test finds stands in the connection. */
  test(id: string): Promise<Connection> {
    this.#endTest(id)
    return this.#change(id, async present => {
      await this.#tools.detach(id)
      const server = this.#tools.serverOf(present)
      if (server) this.#tested.set(id, server)
      const outcome = await this.#outcome(present, server).finally(() => this.#tested.delete(id))
      const { status, detail, passes = false, config = present.config, trouble = null } = outcome
      const now = this.#now()
      const ok = isUsable(status)
      const tested = this.#store({
        ...present,
        config,
        status,
        detail,
        capabilities: ok ? capabilitiesOf({ ...present, config }) : NO_CAPABILITIES,
        lastTest: { at: now, ok, detail, ...(passes && { passes }) },
        trouble,
        updatedAt: now,
      })
      if (!passes) this.#forgetRetries(id)
      else if (!this.#stopped) this.#retriesOf(id).fail()
      if (status === 'connected' && !this.#stopped) await this.#tools.attach(tested, server)
      else await server?.stop()
      return tested
    })
  }

  /** Offers the tools of all connections that passed their test. No server is started until a tool of it is called. */
  offer(): Promise<void> {
    return this.#withConnected(present => this.#tools.offer(present))
  }

  /**
   * Starts the servers of these connections, too. One that can't start holds up no other, and is tried again, as are the
   * tests that failed for what may have passed.
   */
  async start(which: (connection: Connection) => boolean = () => true): Promise<void> {
    for (const { id, lastTest } of this.list().filter(which)) if (lastTest?.passes) this.#retriesOf(id).fail()
    await this.#withConnected(async present => {
      if (which(present)) await this.#tools.attach(present)
    })
  }

  /** To be called when what was missing may be there: the keyring was opened, or the computer woke up. */
  retry(): void {
    for (const { id, trouble, ...connection } of this.list()) {
      const isBack = trouble?.detail === tokenMissing(connection).detail && this.#with.secrets.get(id)
      if (isBack) this.#report(id, trouble.kind, null)
    }
    for (const retries of this.#retries.values()) retries.now()
  }

  async stop(): Promise<void> {
    this.#stopped = true
    for (const id of this.#retries.keys()) this.#forgetRetries(id)
    await this.#tools.detachAll()
  }

  async #withConnected(step: (connection: Connection) => Promise<void>): Promise<void> {
    const connected = this.list().filter(({ status }) => status === 'connected')
    const steps = connected.map(async ({ id, service }) => {
      try {
        await this.#change(id, async present => {
          if (present.status !== 'connected' || this.#stopped) return
          // An earlier version may have named its tools in another way.
          const capabilities = capabilitiesOf(present)
          const isSame = digestOf(capabilities) === digestOf(present.capabilities)
          await step(isSame ? present : this.#store({ ...present, capabilities }))
        })
      } catch (error) {
        this.#with.log(`connection ${service}: ${messageOf(error)}`)
      }
    })
    await Promise.all(steps)
  }

  async #outcome(
    connection: Connection,
    server: ReturnType<ConnectionTools['serverOf']>,
  ): Promise<TestOutcome> {
    const { secrets, environment, fetch, redactor } = this.#with
    const means = { token: secrets.get(connection.id), environment: environment(), fetch, server }
    try {
      return await testConnection(connection, means)
    } catch (error) {
      if (server?.needsSignIn) {
        const trouble = signInTrouble(connection, false)
        return { status: 'unavailable', detail: trouble.detail, trouble }
      }
      const reason = messageOf(error)
      const detail = redactor.beginningOf(reason, MAX_DETAIL)
      return { status: 'unavailable', detail, passes: !(needsToken(connection) && isRefusal(reason)) }
    }
  }

  /** One that waits for a sign-in would hold up what the user does next. */
  #endTest(id: string): void {
    const server = this.#tested.get(id)
    if (server?.needsSignIn) void server.stop()
  }

  /** The step gets the connection as it is when its turn comes. */
  #change<T>(id: string, step: (present: Connection) => Promise<T>): Promise<T> {
    const turn = this.#turns.get(id) ?? new Queue()
    this.#turns.set(id, turn)
    return turn.run(async () => {
      const present = this.get(id)
      if (!present) throw new ConnectionError('That connection no longer exists.')
      return step(present)
    })
  }

  /** The user hears of the first trouble only, until the connection works again. */
  readonly #report = (
    id: string,
    kind: ConnectionTrouble['kind'],
    trouble: ConnectionTrouble | null,
  ): void => {
    const present = this.get(id)
    const known = present?.trouble ?? null
    const isKnown = trouble ? trouble.detail === known?.detail : known?.kind !== kind
    if (!present || this.#stopped || isKnown) return
    const changed = this.#store({ ...present, trouble })
    this.#listeners.notify(changed, { isNews: trouble !== null && known === null })
  }

  /** What its tools take is known from then on, also when the server can't start next time. */
  readonly #started = (id: string, published: readonly McpTool[] | undefined): void => {
    if (this.#stopped) return
    if (!published) {
      this.#retriesOf(id).fail()
      return
    }
    this.#retries.get(id)?.succeed()
    const present = this.get(id)
    if (present?.config.method !== 'mcp') return
    const tools = present.config.tools.map(tool => {
      const inputSchema = published.find(({ name }) => name === tool.mcpName)?.inputSchema
      return inputSchema ? { ...tool, inputSchema } : tool
    })
    if (digestOf(tools) !== digestOf(present.config.tools))
      this.#store({ ...present, config: { ...present.config, tools } })
  }

  #retriesOf(id: string): Retries {
    const known = this.#retries.get(id)
    if (known) return known
    const retries = new Retries(() => void this.#tryAgain(id).catch(() => {}), this.#with.retries)
    this.#retries.set(id, retries)
    return retries
  }

  #forgetRetries(id: string): void {
    this.#retries.get(id)?.stop()
    this.#retries.delete(id)
  }

  /** Either way ends in another wait when it fails again. */
  async #tryAgain(id: string): Promise<void> {
    if (this.get(id)?.status !== 'unavailable') return this.#tools.start(id)
    const tested = await this.test(id)
    this.#listeners.notify(tested, { isNews: false })
  }

  #store(connection: Connection): Connection {
    this.#with.store.upsertConnection(connection)
    return connection
  }

  async #keepSecret(id: string, secret: string): Promise<void> {
    this.#with.redactor.register(secret)
    await this.#with.secrets.set(id, secret)
  }

  async #keepVariables(id: string, values: SecretVariables = {}): Promise<void> {
    for (const [name, value] of Object.entries(values)) await this.#keepSecret(placeOf(id, name), value)
  }

  async #forgetVariables({ id, config }: Connection, isGone = (_name: string) => true): Promise<void> {
    for (const name of secretVariablesOf(config).filter(isGone))
      await this.#with.secrets.delete(placeOf(id, name))
  }

  #now(): string {
    return this.#with.clock.now().toISOString()
  }
}
