import { USABLE_STATUSES } from '@velmora/core/types'
import type { Connection } from '../../../src/shared/bridge/index.ts'
import type { CheckOption } from './CheckList.tsx'

export const NO_CONNECTIONS = 'None set up yet — add accounts and services in Settings → Connections.'

export function connectionOption({ id, service, status, detail }: Connection): CheckOption<string> {
  const usable = USABLE_STATUSES.includes(status)
  return {
    value: id,
    label: usable ? service : `${service} (not usable until its test passes)`,
    title: detail,
  }
}
