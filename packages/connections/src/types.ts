import type { ConnectionAccess, ConnectionStatus } from '@velmora/core/types'
import type { JsonRecord } from '@velmora/ground/json'

export * from './limits.ts'

/** How agents may work with one outside app or service. Its token is kept elsewhere. */
export interface Connection extends ConnectionAccess {
  /** What the user calls it. */
  readonly service: string
  /** The first part of its tools' names, which must outlive a change of name. */
  readonly key: string
  readonly config: ConnectionConfig
  /** What the latest change or test found, in a sentence. */
  readonly detail: string
  readonly hasSecret: boolean
  readonly lastTest: LatestTest | null
  /** What keeps it from working since its last test. */
  readonly trouble?: ConnectionTrouble | null
  readonly updatedAt: string
}

export interface LatestTest {
  readonly at: string
  readonly ok: boolean
  readonly detail: string
  /** What it failed for may pass by itself, so it is repeated. */
  readonly passes?: boolean
}

export interface ConnectionTrouble {
  /** The token is gone or refused, or the server doesn't run or lacks a tool that the user allowed. */
  readonly kind: 'token' | 'server'
  /** What is wrong, and what to do. */
  readonly detail: string
  /** The server opens a page for the user to sign in, so it starts only when they say so. */
  readonly needsSignIn?: true
}

export type ConnectionConfig =
  FilesConfig | BrowserConfig | DesktopConfig | ManualConfig | ApiConfig | McpConfig
export type ConnectionMethod = ConnectionConfig['method']

export interface FilesConfig {
  readonly method: 'files'
  readonly directories: readonly string[]
}

export interface BrowserConfig {
  readonly method: 'browser'
  readonly domains: readonly string[]
}

export interface DesktopConfig {
  readonly method: 'desktop'
  readonly apps: readonly string[]
}

export interface ManualConfig {
  readonly method: 'manual'
  readonly steps: string
}

export interface ApiConfig {
  readonly method: 'api'
  readonly baseUrl: string
  /** A harmless read, below the base address. */
  readonly testPath: string
  readonly auth: ApiAuth
  /** Sent with every request. */
  readonly headers: Readonly<Record<string, string>>
}

export type ApiAuth =
  { readonly kind: 'none' | 'bearer' } | { readonly kind: 'header'; readonly name: string }

export interface McpConfig {
  readonly method: 'mcp'
  readonly command: string
  readonly args: readonly string[]
  /** The environment variable that brings the server its token. */
  readonly secretEnv: string | null
  /** What else it is told by its environment, such as the host of a mail server. */
  readonly variables?: readonly ServerVariable[]
  /** What the server published at its latest test, with the user's choices. */
  readonly tools: readonly ServerTool[]
}

/** One without a value is kept with the tokens. */
export interface ServerVariable {
  readonly name: string
  readonly value?: string
}

export interface ToolChoice {
  readonly mcpName: string
  /** Agents may use it. */
  readonly enabled: boolean
  /** The user says that it changes nothing. */
  readonly readOnly: boolean
}

export interface ServerTool extends ToolChoice {
  readonly description: string
  /** What it takes, as its server said last. Older records lack it until the server has started. */
  readonly inputSchema?: JsonRecord
  /** Only for the page, in place of that: how many characters models are told of the tool. */
  readonly toldChars?: number
}

/** Whether the connection works with a token of the user's. */
export function needsToken({ config }: Pick<Connection, 'config'>): boolean {
  if (config.method === 'api') return config.auth.kind !== 'none'
  return config.method === 'mcp' && config.secretEnv !== null
}

/** The ways to reach an app or service, safest first. */
export interface ConnectionPlan {
  readonly service: string
  /** Velmora knows this service, so its ways are ready-made. */
  readonly known: boolean
  readonly existing: readonly Connection[]
  readonly options: readonly ConnectionOption[]
  readonly notes: readonly string[]
}

export interface ConnectionOption extends Way {
  readonly status: ConnectionStatus | 'unsupported'
}

/** One way to reach a service. */
export interface Way {
  readonly method: ConnectionMethod
  readonly title: string
  readonly what: string
  /** What the user has to provide, in sentences. */
  readonly needs: readonly string[]
  /** What the form begins with. */
  readonly preset: ConnectionConfig
}

export interface ConnectionInput {
  readonly service: string
  readonly config: ConnectionConfig
  readonly secret?: string
  readonly secretVariables?: SecretVariables
}

/** The values of a server's hidden variables, by their names. */
export type SecretVariables = Readonly<Record<string, string>>

export interface ConnectionPatch {
  readonly service?: string
  readonly config?: ConnectionConfig
  /** Null or empty removes the stored token. */
  readonly secret?: string | null
  /** Those that are absent stay as they are. */
  readonly secretVariables?: SecretVariables
}
