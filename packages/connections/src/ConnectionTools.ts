import type { ToolRegistry } from '@velmora/core'
import type {
  ProviderStatus,
  ToolContext,
  ToolDescriptor,
  ToolInput,
  ToolProvider,
  ToolResult,
} from '@velmora/core/tools'
import { messageOf, type Redactor } from '@velmora/ground'
import { McpServerConnection, McpToolProvider } from '@velmora/mcp'
import { ApiToolProvider } from './api/ApiToolProvider.ts'
import type { Fetch } from './api/callApi.ts'
import { mcpMappings, mcpSpec } from './server/mcpMappings.ts'
import type { Connection } from './types.ts'

interface Collaborators {
  readonly registry: Pick<ToolRegistry, 'addProvider' | 'removeProvider'>
  readonly secret: (connectionId: string) => string | undefined
  readonly redactor: Redactor
  readonly fetch: Fetch
  readonly log: (message: string) => void
}

/** Brings the tools of connections into the registry, and out of it. */
export class ConnectionTools {
  readonly #with: Collaborators
  readonly #attached = new Map<string, { provider: ToolProvider; server: McpServerConnection | undefined }>()

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  /** The server of a connection that has one; it isn't started. */
  serverOf({ id, config, ...named }: Connection): McpServerConnection | undefined {
    if (config.method !== 'mcp') return undefined
    const { secret, redactor } = this.#with
    const spec = mcpSpec({ id, ...named }, config, () => {
      const token = secret(id)
      if (token) redactor.register(token)
      return token
    })
    return new McpServerConnection(spec, redactor)
  }

  /**
   * Offers the connection's tools and starts its server, if it has any. A server that can't start stays in the
   * registry, where its state tells why. One that runs already, from the connection's test, is taken over.
   */
  async attach(connection: Connection, running?: McpServerConnection): Promise<void> {
    const { id, service } = connection
    await this.offer(connection, running)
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
    const provider = new ConnectionToolProvider(inner, id)
    this.#with.registry.addProvider(provider)
    this.#attached.set(id, { provider, server })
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

  #providerOf(connection: Connection, server: McpServerConnection | undefined): ToolProvider | undefined {
    const { id, config } = connection
    const { secret, fetch, redactor } = this.#with
    if (config.method === 'api') return new ApiToolProvider(connection, () => secret(id), fetch, redactor)
    const mappings = config.method === 'mcp' ? mcpMappings(connection, config) : []
    return server && mappings.length > 0 ? new McpToolProvider(server, mappings) : undefined
  }
}

/** Marks every tool with its connection, so that only agents with that connection are offered it. */
class ConnectionToolProvider implements ToolProvider {
  readonly id: string
  readonly title: string
  readonly #inner: ToolProvider
  readonly #connectionId: string
  /** Made once for each list, since every look-up of a tool asks for it. */
  #listed: { readonly from: readonly ToolDescriptor[]; readonly tools: readonly ToolDescriptor[] } | undefined

  constructor(inner: ToolProvider, connectionId: string) {
    this.id = inner.id
    this.title = inner.title
    this.#inner = inner
    this.#connectionId = connectionId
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
      this.#listed = { from, tools: from.map(tool => ({ ...tool, connectionId })) }
    }
    return this.#listed.tools
  }

  execute(name: string, input: ToolInput, ctx: ToolContext): Promise<ToolResult> {
    return this.#inner.execute(name, input, ctx)
  }
}
