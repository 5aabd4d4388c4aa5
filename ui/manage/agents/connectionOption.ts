import { USABLE_STATUSES } from '@velmora/core/types'
import type { CheckOption } from './CheckList.tsx'
import type { AgentConnection } from './useConnections.ts'

export const NO_CONNECTIONS = 'None set up yet — add accounts and services in Settings → Connections.'

export function connectionOption({ id, service, status, detail }: AgentConnection): CheckOption<string> {
  const usable = USABLE_STATUSES.includes(status)
  return {
    value: id,
    label: usable ? service : `${service} (not usable until its test passes)`,
    title: detail,
  }
}
