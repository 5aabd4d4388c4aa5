import { once } from 'node:events'
import { createServer } from 'node:http'
import { ConnectionService } from '@velmora/connections'
import type { AppWindow } from '@velmora/platform'
import type { VelmoraBridge } from '../../shared/bridge/index.ts'
import type { DesktopApp } from '../app/DesktopApp.ts'
import { findService } from '../services/ServicePart.ts'
import type { Services } from '../services/Services.ts'
import { cleanUp, probePage, viewShows } from './pageProbe.ts'

export interface ConnectionsRecord {
  readonly githubLadder: readonly string[]
  readonly folder: string | null
  readonly browser: string | null
  readonly api: { readonly status: string; readonly tools: readonly string[] } | null
  readonly tokenStoredEncrypted: boolean
  readonly recordHoldsToken: boolean
  readonly operatorPreviewHasIt: boolean
  readonly cardRendered: boolean
  readonly tokenRemovedWithIt: boolean
}

const TOKEN = 'smoke-token-0123456789'
const GITHUB_LADDER = [
  'mcp:requires_setup',
  'api:requires_setup',
  'browser:available_browser',
  'manual:requires_participation',
]

/** Connects a folder, a website and a service of its own, and follows the token from there. */
export async function checkConnections(
  desktop: Pick<DesktopApp, 'navigate'>,
  { parts, secrets, store, paths }: Services,
  window: AppWindow,
): Promise<ConnectionsRecord> {
  const connections = findService(parts, ConnectionService)
  if (!connections) throw new Error('There is no connection service.')
  const service = await startService()
  const { baseUrl } = service
  let made: Awaited<ReturnType<typeof connectionsProbe>> | undefined
  let seen: Omit<ConnectionsRecord, 'tokenRemovedWithIt'>
  const storedToken = () => secrets.get(`connection.${made?.apiId}`)
  try {
    made = await probePage(window, connectionsProbe, { baseUrl, folder: paths.userData, token: TOKEN })
    const { apiId, listed, ids: _, ...answers } = made
    const card = `document.querySelector('[data-connection="${apiId}"]') !== null`
    seen = {
      ...answers,
      recordHoldsToken: listed.includes(TOKEN),
      tokenStoredEncrypted:
        storedToken() === TOKEN && !JSON.stringify(store.getConnection(apiId)).includes(TOKEN),
      cardRendered: await viewShows(desktop, window, 'connections', card),
    }
  } finally {
    const ids = made?.ids ?? []
    await cleanUp(...ids.map(id => () => connections.remove(id)), service.close)
  }
  return { ...seen, tokenRemovedWithIt: made.ids.length === 3 && storedToken() === undefined }
}

export function connectionsProblem(record: ConnectionsRecord): string | null {
  const { githubLadder, folder, browser, api } = record
  if (githubLadder.join() !== GITHUB_LADDER.join())
    return `The GitHub ladder was wrong: ${githubLadder.join(', ')}.`
  if (folder !== 'connected' || browser !== 'available_browser')
    return 'A folder or website connection did not get the status its test earned.'
  if (api?.status !== 'connected' || api.tools[0] !== 'smoke_api_request')
    return 'The API connection did not connect with its token.'
  if (record.recordHoldsToken || !record.tokenStoredEncrypted)
    return 'The token was not kept only in secure storage.'
  if (!record.operatorPreviewHasIt) return 'The operator’s preview did not list the connection it was given.'
  if (!record.cardRendered) return 'The Connections view did not show the connection.'
  if (!record.tokenRemovedWithIt) return 'Removing the connection did not remove its token.'
  return null
}

/** A service on this computer that lets in whoever has the token. */
async function startService() {
  const server = createServer((request, answer) => {
    if (request.headers.authorization === `Bearer ${TOKEN}`)
      answer.writeHead(200, { 'content-type': 'application/json' }).end('{"ok":true}')
    else answer.writeHead(401).end()
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const address = server.address()
  const port = typeof address === 'object' ? address?.port : undefined
  return {
    baseUrl: `http://127.0.0.1:${port}/v1`,
    async close() {
      server.close()
      server.closeAllConnections()
    },
  }
}

interface Given {
  readonly baseUrl: string
  readonly folder: string
  readonly token: string
}

async function connectionsProbe(velmora: VelmoraBridge, { baseUrl, folder, token }: Given) {
  const plan = await velmora.planConnection('GitHub')
  const files = await velmora.createConnection({
    service: 'Smoke folder',
    config: { method: 'files', directories: [folder] },
  })
  const site = await velmora.createConnection({
    service: 'Gmail',
    config: { method: 'browser', domains: ['mail.google.com'] },
  })
  const { id: apiId } = await velmora.createConnection({
    service: 'Smoke API',
    config: { method: 'api', baseUrl, testPath: '/me', auth: { kind: 'bearer' }, headers: {} },
    secret: token,
  })
  const folderTest = await velmora.testConnection(files.id)
  const browserTest = await velmora.testConnection(site.id)
  const apiTest = await velmora.testConnection(apiId)
  const operator = (await velmora.listAgents()).find(({ builtIn }) => builtIn)
  if (operator) {
    const { id, name, purpose } = operator
    await velmora.updateAgent(id, { name, purpose, accounts: [apiId] })
  }
  const preview = await velmora.previewTask({ autonomy: 'guided' })
  return {
    githubLadder: plan.options.map(({ method, status }) => `${method}:${status}`),
    ids: [files.id, site.id, apiId],
    apiId,
    folder: folderTest.status,
    browser: browserTest.status,
    api: { status: apiTest.status, tools: apiTest.capabilities.tools },
    listed: JSON.stringify(await velmora.listConnections()),
    operatorPreviewHasIt: preview.toolGroups.some(({ category }) => category === 'connection'),
  }
}
