import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { ErrorCode, McpError, ToolListChangedNotificationSchema } from '@modelcontextprotocol/sdk/types.js'
import { isRecord, type JsonRecord, limitTime, recordsIn, textIn } from '@velmora/ground'
import * as z from 'zod/v4'
import { ProgramTransport } from './ProgramTransport.ts'
import type { StderrTail } from './StderrTail.ts'
import type { McpServerSpec, McpTool, McpToolResult } from './spec.ts'
import { withoutUnused } from './withoutUnused.ts'

const LISTING_TIMEOUT_MS = 30_000
/** No server has so many; one whose list never ends must not fill the memory. */
const MAX_PAGES = 200
const MAX_DEPTH = 200
/** However often a server reports progress. */
const LONGEST_CALL_MS = 3_600_000
/** The longest that a timer takes. */
const NEVER_MS = 2 ** 31 - 1

/**
 * Checked no further than that: the library's own checks refuse the whole list for one odd tool, and a result for one
 * unknown kind of content.
 */
const AnyResult = z.custom<JsonRecord>(isRecord)

interface RunEvents {
  readonly errors: StderrTail
  readonly onExit: () => void
  /** The server says that it has other tools now, as once it has reached its service. */
  readonly onTools: (tools: readonly McpTool[]) => void
  /** The server doesn't answer yet, since it waits for the user to sign in. */
  readonly onSignIn: () => void
}

interface CallLimits {
  readonly signal: AbortSignal | undefined
  readonly timeout: number
  readonly onProgress: (() => void) | undefined
}

/** One run of a server's program, from its start to its end. */
export class ServerRun {
  readonly #client = new Client({ name: 'velmora', version: '0.1.0' }, { capabilities: {} })
  readonly #transport: ProgramTransport
  readonly #onSignIn: () => void

  constructor(spec: McpServerSpec, { errors, onExit, onTools, onSignIn }: RunEvents) {
    this.#onSignIn = onSignIn
    this.#transport = new ProgramTransport(spec, errors)
    this.#client.onclose = onExit
    this.#client.setNotificationHandler(ToolListChangedNotificationSchema, () =>
      this.#listTools().then(onTools, () => {}),
    )
  }

  /** Greets the server and reads what it offers. Where the user has to sign in first, it may take `signInTimeout`. */
  async open(timeout: number, signInTimeout = timeout) {
    const limit = new AbortController()
    const late = setTimeout(() => {
      if (signInTimeout > timeout && this.#transport.namesAddress) this.#onSignIn()
      else limit.abort()
    }, timeout)
    try {
      await this.#client.connect(this.#transport, { timeout: signInTimeout, signal: limit.signal })
      const tools = await this.#listTools()
      const server = this.#client.getServerVersion()
      if (!this.#transport.ending)
        return { tools, server: server && { name: server.name, version: server.version } }
    } catch (error) {
      const isLate = limit.signal.aborted || (isRecord(error) && error.code === ErrorCode.RequestTimeout)
      if (isLate) throw new Error('It did not answer in time.', { cause: error })
      if (!this.#transport.ending) throw error
    } finally {
      clearTimeout(late)
    }
    throw new Error(this.#transport.ending)
  }

  async callTool(
    name: string,
    args: Readonly<Record<string, unknown>>,
    { signal, timeout, onProgress }: CallLimits,
  ): Promise<McpToolResult> {
    const request = { method: 'tools/call' as const, params: { name, arguments: args } }
    const begunAt = performance.now()
    const limit = limitTime(signal, timeout, new McpError(ErrorCode.RequestTimeout, 'Request timed out'))
    const onprogress = () => {
      limit.extend(LONGEST_CALL_MS - (performance.now() - begunAt))
      onProgress?.()
    }
    // The library's own limit would count the computer's sleep.
    const options = { signal: limit.signal, timeout: NEVER_MS, onprogress }
    const result = await this.#client.request(request, AnyResult, options).finally(limit.release)
    const { structuredContent } = result
    return {
      content: recordsIn(result, 'content'),
      isError: result.isError === true,
      ...(isJsonRecord(structuredContent) && { structuredContent }),
    }
  }

  /** Whether the server still answers at all, be it with an error. */
  async isAlive(timeout: number): Promise<boolean> {
    try {
      await this.#client.ping({ timeout })
      return true
    } catch (error) {
      return isRecord(error) && error.code !== ErrorCode.RequestTimeout && !this.#transport.ending
    }
  }

  /** Why the server is of no more use, in a sentence; empty while it runs. */
  get ending(): string {
    return this.#transport.ending
  }

  /** Never fails. */
  close(): Promise<void> {
    return this.#transport.close()
  }

  async #listTools(): Promise<readonly McpTool[]> {
    const tools: McpTool[] = []
    const seen = new Set<string>()
    for (let cursor = ''; seen.size < MAX_PAGES; seen.add(cursor)) {
      const request = { method: 'tools/list' as const, params: cursor ? { cursor } : {} }
      const page = await this.#client.request(request, AnyResult, { timeout: LISTING_TIMEOUT_MS })
      tools.push(...recordsIn(page, 'tools').map(publishedTool))
      cursor = textIn(page, 'nextCursor')
      if (!cursor || seen.has(cursor)) break
    }
    return tools.filter(({ name }) => name !== '')
  }
}

function publishedTool(tool: JsonRecord): McpTool {
  const description = textIn(tool, 'description')
  const { inputSchema } = tool
  return {
    name: textIn(tool, 'name'),
    ...(description && { description }),
    inputSchema: isJsonRecord(inputSchema) ? withoutUnused(inputSchema) : { type: 'object' },
  }
}

/** One that is nested endlessly would end every task that meets it: nobody could store it. */
function isJsonRecord(value: JsonRecord[string]): value is JsonRecord {
  return isRecord(value) && hasDepth(value, MAX_DEPTH)
}

function hasDepth(value: unknown, most: number): boolean {
  if (typeof value !== 'object' || value === null) return true
  return most > 0 && Object.values(value).every(member => hasDepth(member, most - 1))
}
