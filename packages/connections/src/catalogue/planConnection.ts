import type { ConnectionStatus } from '@velmora/core/types'
import type { Connection, ConnectionMethod, ConnectionPlan, Way } from '../types.ts'
import { KNOWN, type KnownService } from './knownServices.ts'
import { otherWays, TOOL_SERVER } from './otherWays.ts'

/** Whether the tools are running on which a browser or desktop connection stands. */
export interface ConnectionEnvironment {
  readonly browserReady: boolean
  readonly desktopReady: boolean
}

/** From the safest and most reliable way to the last resort. */
const ORDER: readonly ConnectionMethod[] = ['mcp', 'api', 'browser', 'desktop', 'files', 'manual']

const MANUAL: Way = {
  method: 'manual',
  title: 'A step you do yourself',
  what: 'Velmora prepares everything and tells you exactly what to do in the service; you do that step.',
  needs: [],
  preset: { method: 'manual', steps: '' },
}

const NOTES = [
  'Nothing is called connected until a test succeeds. Sign-in, two-factor and CAPTCHA steps are always yours: Velmora pauses for them and never bypasses them or stores passwords.',
  'Receiving webhooks is not available: Velmora never listens on a network port.',
]

/** The ways to reach the named service, and what is already set up for it. */
export function planConnection(
  service: string,
  environment: ConnectionEnvironment,
  connections: readonly Connection[],
): ConnectionPlan {
  const name = service.trim()
  const known = knownService(name)
  const key = serviceKey(name)
  const own = known?.ways ?? otherWays(name)
  const ways = [...own, ...(own.some(({ method }) => method === 'mcp') ? [] : [TOOL_SERVER]), MANUAL]
  return {
    service: known?.name ?? name,
    known: known !== undefined,
    existing: connections.filter(
      connection => connection.key === key || connection.service.toLowerCase() === name.toLowerCase(),
    ),
    options: ways
      .toSorted((a, b) => ORDER.indexOf(a.method) - ORDER.indexOf(b.method))
      .map(way => ({ ...way, status: rungStatus(way.method, environment) })),
    notes: NOTES,
  }
}

/** What a connection to the service is called in its tools' names, unless another one has that key already. */
export function serviceKey(name: string): string {
  return knownService(name)?.key ?? slug(name)
}

function knownService(name: string): KnownService | undefined {
  const wanted = name.trim().toLowerCase()
  return KNOWN.find(({ key, aliases }) => key === wanted || aliases.includes(wanted))
}

function slug(text: string): string {
  const words = text
    .toLowerCase()
    .normalize('NFKD')
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
  return words.slice(0, 24) || 'service'
}

function rungStatus(method: ConnectionMethod, environment: ConnectionEnvironment): ConnectionStatus {
  switch (method) {
    case 'browser':
      return environment.browserReady ? 'available_browser' : 'unavailable'
    case 'desktop':
      return environment.desktopReady ? 'available_desktop' : 'unavailable'
    case 'manual':
      return 'requires_participation'
    default:
      return 'requires_setup'
  }
}
