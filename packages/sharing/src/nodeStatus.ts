import type { NodeAgentState } from './NodeAgent.ts'
import type { NodeAccount } from './NodeService.ts'
import type { NodeStatus } from './types.ts'

/** What keeps this computer from serving until the user does something. */
export interface StopCondition {
  readonly kind: 'update' | 'revoked' | 'unverified'
  readonly message: string
  /** As which it served. */
  readonly deviceId: string
}

interface Situation extends Pick<NodeStatus, 'enabled' | 'served' | 'lastRequestAt' | 'apiOrigin'> {
  readonly account: NodeAccount
  /** There is a model, or soon will be. */
  readonly serving: boolean
  readonly stopCondition: StopCondition | undefined
  readonly agent: NodeAgentState | undefined
  /** The model that is loaded, or empty. */
  readonly model: string
  readonly since: (jobId: string) => string
}

export function nodeStatus(situation: Situation): NodeStatus {
  const { enabled, account, apiOrigin, served, lastRequestAt, agent, model, since } = situation
  const [id] = agent?.activeJobs ?? []
  return {
    enabled,
    deviceId: account.ok ? account.deviceId : null,
    served,
    lastRequestAt,
    apiOrigin,
    routingEnabled: agent?.routingEnabled ?? true,
    activeJob: null,
    missing: [],
    ...viewOf(situation),
    ...(enabled && id !== undefined && { activeJob: { id, model, since: since(id) } }),
  }
}

type View = Pick<NodeStatus, 'state' | 'reason'> & Partial<Pick<NodeStatus, 'missing'>>

function viewOf({ enabled, account, serving, stopCondition, agent, apiOrigin }: Situation): View {
  if (stopCondition && (enabled || stopCondition.kind === 'update'))
    return { state: 'error', reason: stopCondition.message }
  if (!enabled) return { state: 'off', reason: 'Off. Your other devices cannot use this computer’s model.' }
  if (!agent) {
    const missing = [
      ...(account.ok ? [] : [account.reason]),
      ...(serving ? [] : ['Load a model on this computer.']),
    ]
    const reason = missing.length > 0 ? `Not serving yet: ${missing.join(' ')}` : 'Starting…'
    return { state: 'waiting', reason, missing }
  }
  return agentView(agent, new URL(apiOrigin).hostname)
}

function agentView({ state, detail, activeJobs, routingEnabled }: NodeAgentState, host: string): View {
  switch (state) {
    case 'online': {
      const now =
        activeJobs.length > 0
          ? 'Answering a request now.'
          : 'Connected. Your other devices can use this computer’s model.'
      const paused = routingEnabled ? '' : ' Routing to this computer is paused in your account.'
      return { state: 'connected', reason: now + paused }
    }
    case 'connecting':
    case 'stopped':
      return { state: 'connecting', reason: `Connecting to ${host}…` }
    case 'offline':
      return { state: 'offline', reason: detail || `Offline: ${host} could not be reached. Retrying.` }
    case 'unauthorized':
      return { state: 'error', reason: detail || 'The account service refused this computer. Retrying.' }
    default:
      return { state: 'error', reason: detail || 'Stopped.' }
  }
}
