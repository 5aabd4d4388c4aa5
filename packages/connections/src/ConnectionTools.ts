import type { ToolRegistry } from '@velmora/core'
import {
  advised,
  asksBefore,
  type ForeseeContext,
  type Foresight,
  failure,
  holdsHidden,
  type ProviderStatus,
  refusal,
  type ToolContext,
  type ToolDescriptor,
  type ToolInput,
  type ToolProvider,
  type ToolResult,
} from '@velmora/core/tools'
import { messageOf, REDACTED, type Redactor, sleep2 } from '@velmora/ground'
import { McpServerConnection, type McpTool, McpToolProvider } from '@velmora/mcp'
import { ApiToolProvider } from './api/ApiToolProvider.ts'
import type { Fetch } from './api/callApi.ts'
import { placeOf } from './secretVariables.ts'
import { mcpMappings, mcpSpec, type SERVER_LIMITS } from './server/mcpMappings.ts'
import { serverTrouble, signInTrouble, tokenMissing, tokenTrouble, toolsTrouble } from './trouble.ts'
import { type Connection, type ConnectionTrouble, needsToken } from './types.ts'

interface Collaborators {
  readonly registry: Pick<ToolRegistry, 'addProvider' | 'removeProvider'>
  readonly secret: (connectionId: string) => string | undefined
  /** Reads the secrets again that a locked keyring kept, if it is open by now. */
  readonly refreshSecrets: () => Promise<void>
  readonly redactor: Redactor
  readonly fetch: Fetch
  readonly log: (message: string) => void
  /** Hears of trouble with the token or the server of a connection, and null once that is over. */
  readonly report: (id: string, kind: ConnectionTrouble['kind'], trouble: ConnectionTrouble | null) => void
  readonly serverLimits: typeof SERVER_LIMITS
  /** What keeps a connection from working now. */
  readonly troubleOf: (id: string) => ConnectionTrouble | null | undefined
  /** Whether the computer has only just started, and what a server needs may still be on its way. */
  readonly isComingUp: () => boolean
  /** Hears of each start of a server: what its tools are now, or nothing when it failed and may come right by itself. */
  readonly started: (id: string, tools: readonly McpTool[] | undefined) => void
}

/** How often a call tries to start the server that it waits for. */
const TRY_EVERY_MS = 3_000

interface Attached {
  readonly connection: Connection
  readonly provider: ToolProvider
  readonly server: McpServerConnection | undefined
}

/** Brings the tools of connections into the registry, and out of it. */
export class ConnectionTools {
  readonly #with: Collaborators
  readonly #attached = new Map<string, Attached>()

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  /** The server of a connection that has one; it isn't started. */
  serverOf({ id, config, ...named }: Connection): McpServerConnection | undefined {
    if (config.method !== 'mcp') return undefined
    const { secret, redactor } = this.#with
    const spec = mcpSpec(
      { id, ...named },
      config,
      variable => {
        const value = secret(variable === undefined ? id : placeOf(id, variable))
        if (value) redactor.register(value)
        return value
      },
      this.#with.serverLimits,
    )
    const server = new McpServerConnection(spec, redactor, (state, detail) => {
      // Also while the connection is tested.
      if (state === 'starting' && server.needsSignIn)
        this.#with.report(id, 'server', signInTrouble({ ...named, config }, true))
      if (state === 'ready' || state === 'failed') this.#judgeServer(id, state === 'failed' ? detail : '')
    })
    return server
  }

  /**
   * Offers the connection's tools and starts its server, if it has any. A server that can't start stays in the
   * registry, where its state tells why. One that runs already, from the connection's test, is taken over.
   */
  async attach(connection: Connection, running?: McpServerConnection): Promise<void> {
    const { id, service } = connection
    await this.offer(connection, running)
    if (connection.trouble?.needsSignIn && !running) return
    try {
      await this.#attached.get(id)?.provider.start()
    } catch (error) {
      this.#with.log(`connection ${service} did not start: ${messageOf(error)}`)
    }
  }

  /** Offers the connection's tools, unless they are offered already; a call of one starts the server. */
  async offer(connection: Connection, running?: McpServerConnection): Promise<void> {
    const { id } = connection
    if (this.#attached.has(id)) return
    const server = running ?? this.serverOf(connection)
    const inner = this.#providerOf(connection, server)
    if (!inner) {
      await server?.stop()
      return
    }
    const { secret, refreshSecrets, report } = this.#with
    const isLocked = () => needsToken(connection) && !secret(id)
    const provider = new ConnectionToolProvider(inner, id, {
      prepare: async ctx => {
        const trouble = this.#with.troubleOf(id)
        if (trouble?.needsSignIn) return trouble
        if (isLocked()) await refreshSecrets()
        if (server) await this.#untilUp(connection, server, ctx)
        return undefined
      },
      troubleIn(result) {
        const trouble = !result.ok && isLocked() ? tokenMissing(connection) : tokenTrouble(connection, result)
        if (trouble !== undefined) report(id, 'token', trouble)
        return trouble
      },
    })
    this.#with.registry.addProvider(provider)
    this.#attached.set(id, { connection, provider, server })
  }

  /** Offers what the user has chosen now, without starting the server anew. */
  async choose(connection: Connection): Promise<void> {
    const { id } = connection
    const server = this.#attached.get(id)?.server
    if (server) {
      this.#attached.delete(id)
      this.#with.registry.removeProvider(`conn-${id}`)
    }
    await this.attach(connection, server)
  }

  /** Starts the server of a connection that is offered, if it doesn't run. */
  async start(id: string): Promise<void> {
    await this.#attached
      .get(id)
      ?.server?.start()
      .catch(() => {})
  }

  async detach(id: string): Promise<void> {
    const attached = this.#attached.get(id)
    if (!attached) return
    this.#attached.delete(id)
    this.#with.registry.removeProvider(attached.provider.id)
    await attached.provider.stop().catch(() => {})
  }

  async detachAll(): Promise<void> {
    await Promise.all([...this.#attached.keys()].map(id => this.detach(id)))
  }

  /** A call waits then, instead of failing. Whatever else is wrong, the call itself tells. */
  async #untilUp(connection: Connection, server: McpServerConnection, ctx: ToolContext): Promise<void> {
    while (this.#with.isComingUp()) {
      try {
        return await server.start()
      } catch (error) {
        if (serverTrouble(connection, messageOf(error), server.stderr()).kind === 'token') return
      }
      ctx.isAtWork?.()
      await sleep2(TRY_EVERY_MS, ctx.signal)
    }
  }

  /** While a connection is tested, its server isn't offered yet, and the test itself tells. */
  #judgeServer(id: string, failure: string): void {
    const { connection, server } = this.#attached.get(id) ?? {}
    if (!connection || !server) return
    const { secret, report, started } = this.#with
    if (!failure) {
      report(id, 'server', toolsTrouble(connection, server.tools))
      started(id, server.tools)
      return
    }
    const isLocked = needsToken(connection) && !secret(id)
    if (server.needsSignIn) {
      report(id, 'server', signInTrouble(connection, false))
      return
    }
    const trouble = isLocked
      ? ({ ...tokenMissing(connection), kind: 'server' } as const)
      : serverTrouble(connection, failure, server.stderr())
    report(id, 'server', trouble)
    // A refused token waits for a new one.
    if (trouble.kind === 'server') started(id, undefined)
  }

  #providerOf(connection: Connection, server: McpServerConnection | undefined): ToolProvider | undefined {
    const { id, config } = connection
    const { secret, fetch, redactor } = this.#with
    if (config.method === 'api') return new ApiToolProvider(connection, () => secret(id), fetch, redactor)
    const mappings = config.method === 'mcp' ? mcpMappings(connection, config) : []
    return server && mappings.length > 0 ? new McpToolProvider(server, mappings) : undefined
  }
}

interface CallCare {
  /** To be awaited before each call. Gives what keeps it from being made. */
  readonly prepare: (ctx: ToolContext) => Promise<ConnectionTrouble | undefined>
  readonly troubleIn: (result: ToolResult) => ConnectionTrouble | null | undefined
}

/** Marks every tool with its connection, so that only agents with that connection are offered it. */
class ConnectionToolProvider implements ToolProvider {
  readonly id: string
  readonly title: string
  readonly #inner: ToolProvider
  readonly #connectionId: string
  readonly #care: CallCare
  /** Made once for each list, since every look-up of a tool asks for it. */
  #listed: { readonly from: readonly ToolDescriptor[]; readonly tools: readonly ToolDescriptor[] } | undefined

  constructor(inner: ToolProvider, connectionId: string, care: CallCare) {
    this.id = inner.id
    this.title = inner.title
    this.#inner = inner
    this.#connectionId = connectionId
    this.#care = care
  }

  start(): Promise<void> {
    return this.#inner.start()
  }

  stop(): Promise<void> {
    return this.#inner.stop()
  }

  status(): ProviderStatus {
    return this.#inner.status()
  }

  list(): readonly ToolDescriptor[] {
    const from = this.#inner.list()
    if (this.#listed?.from !== from) {
      const connectionId = this.#connectionId
      const classify = (tool: ToolDescriptor): ToolDescriptor['classify'] => {
        return (input, ctx) => {
          const sending = { to: this.title, text: JSON.stringify(input), by: 'question' } as const
          return asksBefore(tool.classify(input, ctx), ctx.carries?.(sending))
        }
      }
      const tools = from.map(tool => ({ ...tool, connectionId, classify: classify(tool) }))
      this.#listed = { from, tools }
    }
    return this.#listed.tools
  }

  async foresee(name: string, input: ToolInput, ctx: ForeseeContext): Promise<Foresight> {
    return this.#wouldWriteMark(name, input, ctx)
      ? { possible: false, result: refusal(HIDDEN) }
      : { possible: true }
  }

  #wouldWriteMark(name: string, input: ToolInput, ctx: ForeseeContext): boolean {
    const tool = this.#inner.list().find(each => each.name === name)
    return tool?.classify(input, ctx).class !== 'observe' && holdsHidden(JSON.stringify(input), ctx)
  }

  async execute(name: string, input: ToolInput, ctx: ToolContext): Promise<ToolResult> {
    if (this.#wouldWriteMark(name, input, ctx)) return refusal(HIDDEN)
    const obstacle = await this.#care.prepare(ctx)
    if (obstacle) return failure(told(obstacle))
    const result = await this.#inner.execute(name, input, ctx)
    const trouble = this.#care.troubleIn(result)
    if (!trouble) return result
    return { ...result, content: [{ type: 'text', text: told(trouble) }, ...result.content] }
  }
}

const HIDDEN = advised(
  `The call holds ${REDACTED}, which stands where Velmora hid a secret. Nothing was sent.`,
  'That word would take the place of the secret there. Leave that part out, so that it stays as it is. If nothing can be lost by it, write another word, such as [removed].',
)

function told({ detail }: ConnectionTrouble): string {
  return `${detail} That is in Settings → Connections, and the user has been told.`
}
