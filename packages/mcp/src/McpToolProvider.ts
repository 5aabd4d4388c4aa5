import {
  failure,
  type ProviderState,
  type ProviderStatus,
  type ToolContext,
  type ToolDescriptor,
  type ToolInput,
  type ToolProvider,
  type ToolResult,
} from '@velmora/core/tools'
import type { McpServerConnection, McpServerState } from './McpServerConnection.ts'
import { defaultFromServerResult, failedCall } from './serverResult.ts'
import type { McpTool, McpToolMapping, McpToolResult } from './spec.ts'

const PROVIDER_STATES: Readonly<Record<McpServerState, ProviderState>> = {
  stopped: 'stopped',
  starting: 'starting',
  ready: 'ready',
  restarting: 'degraded',
  failed: 'failed',
}

/** Offers those tools of a server that somebody mapped, and no others. */
export class McpToolProvider implements ToolProvider {
  readonly id: string
  readonly title: string
  protected readonly connection: McpServerConnection
  readonly #mappings: readonly McpToolMapping[]
  /** Made once for each start of the server, since every look-up of a tool asks for them. */
  #listed: { readonly from: readonly McpTool[]; readonly tools: readonly ToolDescriptor[] } | undefined

  constructor(connection: McpServerConnection, mappings: readonly McpToolMapping[]) {
    this.id = connection.spec.id
    this.title = connection.spec.title
    this.connection = connection
    this.#mappings = mappings
  }

  start(): Promise<void> {
    return this.connection.start()
  }

  stop(): Promise<void> {
    return this.connection.stop()
  }

  /** Also while the server is down: a call starts it. */
  list(): readonly ToolDescriptor[] {
    const { tools } = this.connection
    if (this.#listed?.from !== tools) {
      const published = new Map(tools.map(tool => [tool.name, tool]))
      const offered = this.#mappings.flatMap(mapping => {
        const tool = published.get(mapping.mcpName)
        return tool ? [descriptor(this.id, mapping, tool)] : []
      })
      this.#listed = { from: tools, tools: offered }
    }
    return this.#listed.tools
  }

  /** The names of the server's tools that are never offered. */
  withheld(): readonly string[] {
    const mapped = new Set(this.#mappings.map(({ mcpName }) => mcpName))
    return this.connection.tools.map(({ name }) => name).filter(name => !mapped.has(name))
  }

  status(): ProviderStatus {
    const { state, error } = this.connection
    const toolCount = this.list().length
    const detail = state === 'ready' ? this.#readyDetail(toolCount) : (error ?? state)
    return { id: this.id, title: this.title, state: PROVIDER_STATES[state], detail, toolCount }
  }

  async execute(name: string, input: ToolInput, ctx: ToolContext): Promise<ToolResult> {
    const mapping = this.#mappings.find(each => each.name === name)
    if (!mapping) return failure(`Unknown tool "${name}".`)
    const { mcpName, readOnly, timeoutMs } = mapping
    const args = mapping.toServerArgs?.(input) ?? input ?? {}
    let raw: McpToolResult
    try {
      raw = await this.connection.callTool(mcpName, args, {
        signal: ctx.signal,
        timeoutMs,
        onProgress: () => ctx.isAtWork?.(),
      })
    } catch (error) {
      // The engine says itself why it ended the call.
      if (ctx.signal.aborted) throw error
      return failedCall(error, readOnly)
    }
    const result = mapping.fromServerResult?.(raw, input) ?? defaultFromServerResult(raw, readOnly)
    return result.ok && mapping.verify ? mapping.verify(input, result, ctx) : result
  }

  #readyDetail(toolCount: number): string {
    const { server } = this.connection
    const withheld = this.withheld().length
    const name = server ? `${server.name} ${server.version} · ` : ''
    return `${name}${toolCount} ${toolCount === 1 ? 'tool' : 'tools'} available${withheld > 0 ? `, ${withheld} withheld` : ''}`
  }
}

function descriptor(provider: string, mapping: McpToolMapping, tool: McpTool): ToolDescriptor {
  const { name, title, category, background, readOnly, idempotent, timeoutMs } = mapping
  return {
    name,
    title,
    description: mapping.description ?? tool.description ?? title,
    inputSchema: mapping.inputSchema ?? tool.inputSchema,
    provider,
    category,
    background,
    readOnly,
    idempotent,
    classify: input => mapping.classify(input),
    ...(mapping.resources && { resources: input => mapping.resources?.(input) ?? [] }),
    timeoutMs,
  }
}
