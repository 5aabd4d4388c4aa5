import { type AgentView, budgetWith } from '@velmora/core/types'
import type { Connection, ToolView } from '../../../src/shared/bridge/index.ts'
import { runsOnOwnKey } from '../../store/ownKey.ts'
import { useAppStore } from '../../store/useAppStore.ts'
import { formatBudget, formatDuration } from '../../text/index.ts'
import { Fact } from '../Fact.tsx'
import { matchesToolPattern } from './toolGrants.ts'

interface AgentFactsProps {
  readonly agent: AgentView
  readonly agents: readonly AgentView[]
  readonly tools: readonly ToolView[]
  readonly connections: readonly Connection[]
}

/** All that an agent may do, spend and use, in one line. */
export function AgentFacts({ agent, agents, tools, connections }: AgentFactsProps) {
  const { grants, budget, delegation, accounts, memoryScope, autonomy } = agent
  const nameOf = (id: string) => agents.find(other => other.id === id)?.name ?? id
  const serviceOf = (id: string) => connections.find(connection => connection.id === id)?.service ?? 'removed'
  const money = `${formatBudget(budget.perRunUsd)} per run, ${formatBudget(budget.perDayUsd)} per day`
  const { account } = useAppStore()
  const model = { id: runsOnOwnKey(account) ? 'anthropic' : 'local' }
  const { maxSteps, maxDurationMs } = budgetWith(model, agent.id, budget)
  return (
    <p className="item-facts">
      <Fact first value={autonomy.charAt(0).toUpperCase() + autonomy.slice(1)} />
      <Fact label="tools: " value={toolsInWords(grants.tools, tools)} />
      <ListFact label="folders: " values={grants.directories} />
      <ListFact label="apps: " values={grants.apps} />
      <ListFact label="sites: " values={grants.domains} />
      <Fact value={grants.scope === 'strict' ? 'nothing else' : 'asks on first use of anything else'} />
      <Fact value={money} />
      <Fact value={`up to ${maxSteps} steps and ${formatDuration(maxDurationMs)} a run`} />
      <Fact label="memory: " value={memoryScope.replace('_', ' ')} />
      <ListFact label="hands work to " values={delegation.canDelegateTo.map(nameOf)} />
      <ListFact label="connections: " values={accounts.map(serviceOf)} />
    </p>
  )
}

function ListFact({ label, values }: { readonly label: string; readonly values: readonly string[] }) {
  return values.length > 0 && <Fact label={label} value={values.join(', ')} />
}

function toolsInWords(grants: readonly string[], tools: readonly ToolView[]): string {
  if (grants.includes('*')) return 'every tool'
  const granted = tools.filter(
    ({ name, category }) => category !== 'task' && grants.some(grant => matchesToolPattern(name, grant)),
  )
  return granted.map(({ title }) => title).join(', ') || 'task control only'
}
