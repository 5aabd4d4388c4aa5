import type { ActionDraft, ToolCategory, ToolContext, ToolInput, ToolResult } from '@velmora/core/tools'
import type { JsonRecord } from '@velmora/ground/json'

/** How a tool server is launched. */
export interface McpServerSpec {
  /** The id of its tool provider. */
  readonly id: string
  /** Names it in every message. */
  readonly title: string
  readonly command: string
  readonly args: readonly string[]
  /** Added to the few harmless variables that every server gets. */
  readonly env?: Readonly<Record<string, string>>
  readonly cwd?: string
  /** The user installed it, maybe for a Node.js or Python that only their terminal finds. */
  readonly isOfUser?: boolean
  /** How long it may take to answer the first greeting; 2 minutes unless given. */
  readonly startupTimeoutMs?: number
  /** The same for a server that has named an address by then, as it waits for the user to sign in there. */
  readonly signInTimeoutMs?: number
  /** For calls without a limit of their own; 1 minute unless given. */
  readonly callTimeoutMs?: number
  /** After a call without an answer, how long it may take to show that it is still there; 10 seconds unless given. */
  readonly lifeSignTimeoutMs?: number
  readonly restart?: RestartPolicy
  /** What it published when it ran before: taken for its tools until its first start has succeeded. */
  readonly knownTools?: readonly McpTool[]
}

/** How often a server that exits unexpectedly is started again: 3 times in 5 minutes unless given. */
export interface RestartPolicy {
  readonly maxRestarts: number
  readonly windowMs: number
}

/** A tool as its server publishes it. */
export interface McpTool {
  readonly name: string
  readonly description?: string
  readonly inputSchema: JsonRecord
}

/** What a server answers to a call, unchecked but for its outermost shape. */
export interface McpToolResult {
  readonly content: readonly JsonRecord[]
  readonly isError: boolean
  readonly structuredContent?: JsonRecord
}

/** How one tool of a server is offered to agents. What is absent is taken from the server. */
export interface McpToolMapping {
  readonly mcpName: string
  readonly name: string
  readonly title: string
  readonly description?: string
  readonly inputSchema?: Readonly<Record<string, unknown>>
  readonly category: ToolCategory
  readonly background: boolean
  /** Also says that a call which fails changed nothing. */
  readonly readOnly: boolean
  readonly idempotent: boolean
  classify(input: ToolInput): ActionDraft
  resources?(input: ToolInput): readonly string[]
  readonly timeoutMs: number
  toServerArgs?(input: ToolInput): ToolInput
  fromServerResult?(result: McpToolResult, input: ToolInput): ToolResult
  /** Looks whether a call that succeeded did what it should; its result replaces the call's. */
  verify?(input: ToolInput, result: ToolResult, ctx: ToolContext): Promise<ToolResult>
}
