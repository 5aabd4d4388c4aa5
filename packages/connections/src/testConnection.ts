import { stat } from 'node:fs/promises'
import { type ConnectionStatus, USABLE_STATUSES } from '@velmora/core/types'
import { ifPresent, isRecord, limitTime } from '@velmora/ground'
import type { McpServerConnection } from '@velmora/mcp'
import { beginningOf, callApi, type Fetch, networkReason } from './api/callApi.ts'
import { requestUrl } from './api/requestUrl.ts'
import type { ConnectionEnvironment } from './catalogue/planConnection.ts'
import { tokenMissing } from './trouble.ts'
import {
  type ApiConfig,
  type Connection,
  type ConnectionTrouble,
  type FilesConfig,
  type McpConfig,
  needsToken,
  type ServerTool,
} from './types.ts'

const API_TIMEOUT_MS = 15_000
const MAX_API_ANSWER = 100_000
/** Agents work by these instructions. Longer ones would cost more than they help. */
const MAX_TOOL_DESCRIPTION = 4_000

export interface TestOutcome {
  readonly status: ConnectionStatus
  readonly detail: string
  /** A server's test refreshes its list of tools. */
  readonly config?: McpConfig
  /** What it failed for may pass without the user. */
  readonly passes?: boolean
  readonly trouble?: ConnectionTrouble
}

export interface TestMeans {
  readonly token: string | undefined
  readonly environment: ConnectionEnvironment
  readonly fetch: Fetch
  /** The connection's server, which is started for the test. */
  readonly server: McpServerConnection | undefined
}

export function isUsable(status: ConnectionStatus): boolean {
  return USABLE_STATUSES.includes(status)
}

/** Finds out whether a connection works, by really using it. Fails when it can't be reached. */
export async function testConnection(connection: Connection, means: TestMeans): Promise<TestOutcome> {
  const { service, config } = connection
  const { browserReady, desktopReady } = means.environment
  if (connection.hasSecret && needsToken(connection) && !means.token)
    return away(tokenMissing(connection).detail)
  switch (config.method) {
    case 'files':
      return testFolders(config)
    case 'browser':
      if (!browserReady) return away('The browser is not running right now.')
      return {
        status: 'available_browser',
        detail: `Velmora can work on ${config.domains.join(', ')} in its own browser profile. If a site asks you to sign in, Velmora pauses — that step is yours.`,
      }
    case 'desktop':
      if (!desktopReady) return away('Desktop control is not running on this computer right now.')
      return {
        status: 'available_desktop',
        detail: `Velmora can operate ${config.apps.join(', ')} with the mouse and keyboard while you watch. Sign-in inside the app is yours.`,
      }
    case 'manual':
      return {
        status: 'requires_participation',
        detail: 'Velmora prepares the work and tells you the step to do yourself.',
      }
    case 'api':
      return testApi(service, config, means)
    case 'mcp':
      return testServer(config, means)
  }
}

/** "The server publishes 3 tools; none … — choose which ones." */
export function serverDetail(tools: readonly ServerTool[]): string {
  const allowed = tools.filter(({ enabled }) => enabled).length
  const published = `The server publishes ${tools.length} tool${tools.length === 1 ? '' : 's'}`
  return `${published}; ${allowed} allowed for agents${allowed === 0 ? ' — choose which ones' : ''}.`
}

async function testFolders({ directories }: FilesConfig): Promise<TestOutcome> {
  const found = await Promise.all(
    directories.map(async folder => (await ifPresent(stat(folder)))?.isDirectory()),
  )
  const missing = directories.filter((_, index) => !found[index])
  if (missing.length > 0) return away(`Not found: ${missing.join(', ')}.`)
  return { status: 'connected', detail: `Velmora can work on files in ${directories.join(', ')}.` }
}

async function testApi(
  service: string,
  config: ApiConfig,
  { token, fetch }: TestMeans,
): Promise<TestOutcome> {
  if (config.auth.kind !== 'none' && !token) return requiresSetup('Add the token, then test again.')
  const url = requestUrl(config.baseUrl, { path: config.testPath })
  if (!url) return requiresSetup('The test path must start with "/" and stay under the base address.')
  const { signal, release } = limitTime(undefined, API_TIMEOUT_MS, new Error('it took too long to answer.'))
  try {
    const response = await callApi(config, { method: 'GET', url, token, signal }, fetch)
    const { status, ok } = response
    const answer = ok ? await beginningOf(response, MAX_API_ANSWER) : ''
    if (!ok) void response.body?.cancel().catch(() => {})
    if (status === 401 || status === 403 || refusesInside(answer))
      return unavailable(
        `${service} refused the token (HTTP ${status}). Check it and its access, then test again.`,
      )
    const answered = `${service} answered HTTP ${status} to the test request.`
    if (!ok) return status === 429 || status >= 500 ? away(answered) : unavailable(answered)
  } catch (error) {
    throw new Error(`${service} could not be reached: ${networkReason(error)}`, { cause: error })
  } finally {
    release()
  }
  return {
    status: 'connected',
    detail: `Test request to ${url.pathname}${url.search} succeeded. Reads run directly; every change asks you first.`,
  }
}

/** Some services, such as Slack, answer a wrong token with success and say only inside that it was none. */
function refusesInside(answer: string): boolean {
  try {
    const value: unknown = JSON.parse(answer)
    return isRecord(value) && value.ok === false
  } catch {
    return false
  }
}

async function testServer(config: McpConfig, { token, server }: TestMeans): Promise<TestOutcome> {
  if (config.secretEnv && !token)
    return requiresSetup(`Add the token (it goes to the server as ${config.secretEnv}), then test again.`)
  await server?.start()
  const chosen = new Map(config.tools.map(tool => [tool.mcpName, tool]))
  const tools = (server?.tools ?? []).map(({ name, description: given = '', inputSchema }) => {
    const description = given.slice(0, MAX_TOOL_DESCRIPTION)
    const stored = chosen.get(name)
    if (!stored) return { mcpName: name, description, inputSchema, enabled: false, readOnly: false }
    const known = { ...stored, inputSchema }
    // The user chose by what it said then. Of longer ones only this much was kept once.
    const wasCut = known.description.length === 300 && description.startsWith(known.description)
    return wasCut ? { ...known, description } : known
  })
  const gone = config.tools.filter(
    ({ enabled, mcpName }) => enabled && !tools.some(tool => tool.mcpName === mcpName),
  )
  const names = gone.map(({ mcpName }) => mcpName).join(', ')
  const detail = names ? `${serverDetail(tools)} It no longer has ${names}.` : serverDetail(tools)
  return { status: 'connected', detail, config: { ...config, tools } }
}

function unavailable(detail: string): TestOutcome {
  return { status: 'unavailable', detail }
}

/** Not there now, as a drive that isn't connected. */
function away(detail: string): TestOutcome {
  return { ...unavailable(detail), passes: true }
}

function requiresSetup(detail: string): TestOutcome {
  return { status: 'requires_setup', detail }
}
