import type { PolicyRule } from '@velmora/core/types'
import { formatWhen } from '../../text/index.ts'

/** Which actions a rule is about, and in which tasks it holds. */
export function describeRule(rule: PolicyRule): { readonly what: string; readonly scope: string } {
  const { tools, classes, targets, agentIds, origins, deviceIds, taskId, expiresAt } = rule
  const what = [
    list('tools ', tools),
    list('actions: ', classes),
    list(
      '',
      targets?.map(({ kind, pattern }) => `${kind} ${pattern}`),
    ),
  ]
  const scope = [
    list('agents ', agentIds),
    list('from ', origins),
    list('devices ', deviceIds),
    taskId && `task ${taskId}`,
    expiresAt && `until ${formatWhen(expiresAt)}`,
  ]
  return { what: joined(what) || 'everything', scope: joined(scope) || 'everywhere' }
}

/** An empty list is no condition. */
function list(lead: string, items: readonly string[] | undefined): string | undefined {
  return items?.length ? lead + items.join(', ') : undefined
}

function joined(parts: readonly (string | undefined)[]): string {
  return parts.filter(Boolean).join(' · ')
}
