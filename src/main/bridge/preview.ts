import { hostname } from 'node:os'
import {
  type Agent,
  connectionCapabilities,
  type ModelProvider,
  type SqliteStore,
  type TaskEngine,
  type ToolDescriptor,
  type ToolRegistry,
} from '@velmora/core'
import { InvalidInput, record2 } from '@velmora/ground/validate'
import type { PageAutonomy, TaskPreview } from '../../shared/bridge/index.ts'
import { shortcutLabel } from '../../shared/shortcut.ts'
import { systemLabel } from '../services/environment.ts'
import type { SettingsService } from '../settings/settings.ts'
import { agentId } from './ids.ts'
import { pageAutonomy, taskBudget } from './taskInput.ts'
import { CATEGORY_LABELS } from './toolGroups.ts'

export interface PreviewSources {
  readonly engine: Pick<TaskEngine, 'isAutomationEnabled'>
  readonly store: SqliteStore
  readonly registry: ToolRegistry
  readonly settings: Pick<SettingsService, 'operator' | 'stopShortcut'>
  readonly modelFor: (agent: Agent) => ModelProvider
}

/** What a new task would run with, and what it would ask first. Changes nothing. */
export function preview(sources: PreviewSources, input: unknown): TaskPreview {
  const { engine, registry, settings, modelFor } = sources
  const fields = record2(input, 'The preview', ['autonomy', 'budgetUsd', 'agentId'])
  const autonomy = pageAutonomy(fields.autonomy)
  const agent = agentOf(sources, fields.agentId)
  const budgetUsd = fields.budgetUsd === undefined ? agent.budget.perRunUsd : taskBudget(fields.budgetUsd)
  const tools = toolsOf(sources, agent)
  const providers = registry.statuses()
  return {
    computer: { label: 'This computer', hostname: hostname(), os: systemLabel() },
    agent: { id: agent.id, name: agent.name, model: agent.model.model, effort: agent.model.effort },
    toolGroups: toolGroups(tools),
    mayUseForeground: tools.some(tool => !tool.background),
    starting: providers.filter(({ state }) => state === 'starting').map(({ title }) => title),
    unavailable: providers
      .filter(({ state }) => state === 'failed')
      .map(({ title, detail }) => ({ title, detail })),
    autonomy,
    budgetUsd,
    asksFirst: asksFirst(agent, autonomy),
    model: modelFor(agent).ready(),
    automationEnabled: engine.isAutomationEnabled(),
    stopShortcut: shortcutLabel(settings.stopShortcut()),
  }
}

/** In the words of the action classes that always ask. */
export function asksFirst({ grants }: Pick<Agent, 'grants'>, autonomy: PageAutonomy): string {
  if (autonomy === 'suggest')
    return 'Suggest mode: Velmora only looks and prepares drafts. Nothing else runs.'
  const firstUse = grants.scope === 'open' ? ' — and so does the first use of any app, folder or site' : ''
  return `Consequential steps ask you first: saving files, running programs, deleting, sending, publishing, buying, installing or changing security settings${firstUse}.`
}

function agentOf({ store, settings }: PreviewSources, id: unknown): Agent {
  if (id === undefined) return settings.operator()
  const agent = store.getAgent(agentId(id))
  if (!agent?.enabled)
    throw new InvalidInput('That agent is not available. Turn it on in Settings → Agents first.')
  return agent
}

/** The tools that the agent's grants and its usable connections allow. */
function toolsOf({ store, registry }: PreviewSources, agent: Agent): readonly ToolDescriptor[] {
  const sources = [agent.grants, ...connectionCapabilities(store, agent)]
  return registry
    .forGrants({ tools: sources.flatMap(source => source.tools) })
    .filter(({ connectionId }) => connectionId === undefined || agent.accounts.includes(connectionId))
}

/** Sorted by category, with the tools that only steer the task last. */
function toolGroups(tools: readonly ToolDescriptor[]): TaskPreview['toolGroups'] {
  const categories = [...new Set(tools.map(tool => tool.category))].sort(
    (a, b) => Number(a === 'task') - Number(b === 'task') || a.localeCompare(b),
  )
  return categories.map(category => ({
    category,
    label: CATEGORY_LABELS[category],
    tools: tools.filter(tool => tool.category === category).length,
  }))
}
