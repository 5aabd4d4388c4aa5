import { homedir } from 'node:os'
import { isRecord, numberIn, textIn, textsIn } from '@velmora/ground'
import type { Grants } from '../../policy/rules.ts'
import { isAbsolutePath, isPathWithin, matchAnyGlob } from '../../policy/targets.ts'
import { describeTimetable } from '../../schedule/cron/describeTimetable.ts'
import { parseCron } from '../../schedule/cron/parseCron.ts'
import { safeResolve } from '../../tools/builtin/files/guardPath.ts'
import type { ToolDescriptor } from '../../tools/contract.ts'
import { ACTION_CLASSES } from '../../types/action.ts'
import { MEMORY_SCOPES, NEW_SPECIALIST } from '../../types/agent.ts'
import { AGENT_LIMITS, AGENT_LISTS, CRITERIA_LIST, REQUEST_LIMIT } from '../../types/limits.ts'
import { isWindowsProgram } from '../../types/programs.ts'
import type { AgentDraft, AgentInput } from '../records.ts'
import { matchesMostTools, matchesNoTool, TOOL_GLOB } from '../toolPatterns.ts'
import { type Surroundings, validateAgent, WHICH_PROGRAMS, withNeededTools } from '../validateAgent.ts'

type Proposal = Readonly<Record<string, unknown>>

interface Around extends Surroundings {
  readonly now: Date
  readonly tools: readonly ToolDescriptor[]
}

type Notes = string[]

/** The most that a drafted specialist may spend. */
const DRAFT_LIMITS = { perRunUsd: 2, perDayUsd: 10 }

/** Cuts what the model proposed down to the least that the job needs, and says of each cut why. */
export function narrow(proposal: Proposal, around: Around): AgentDraft {
  const notes: Notes = []
  const delegates = texts(proposal, 'can_delegate_to').filter(id =>
    around.agents.some(agent => agent.id === id),
  )
  const listed = {
    tools: toolsOf(proposal, around.toolNames, notes),
    directories: foldersOf(proposal, notes),
    domains: websitesOf(proposal, notes),
    apps: appsOf(proposal, around, notes),
  }
  const input: AgentInput = {
    grants: { ...listed, scope: scopeFor(listed, around.tools, notes) },
    autonomy: autonomyOf(proposal, notes),
    budget: budgetOf(proposal, notes),
    delegation: { canDelegateTo: delegates, maxDepth: delegates.length > 0 ? 1 : 0 },
    alwaysAsk: texts(proposal, 'always_ask').flatMap(
      text => ACTION_CLASSES.find(known => known === text) ?? [],
    ),
    memoryScope: MEMORY_SCOPES.find(scope => scope === proposal.memory_scope) ?? NEW_SPECIALIST.memoryScope,
    name: cut(proposal, 'name', AGENT_LIMITS.name) || 'New specialist',
    purpose: cut(proposal, 'purpose', AGENT_LIMITS.purpose),
    instructions: around.redactor
      .redact(textIn(proposal, 'instructions').trim())
      .slice(0, AGENT_LIMITS.instructions),
    outputFormat: cut(proposal, 'output_format', AGENT_LIMITS.outputFormat),
    successCriteria: texts(proposal, 'success_criteria').slice(0, CRITERIA_LIST[0]),
  }
  validateAgent(input, undefined, around)
  return { input, notes, suggestedSchedule: scheduleOf(proposal, input.purpose, around.now, notes) }
}

function toolsOf(proposal: Proposal, toolNames: readonly string[], notes: Notes): readonly string[] {
  const proposed = texts(proposal, 'tools')
  const named = proposed.filter(pattern => !matchesMostTools(pattern, toolNames))
  if (named.length < proposed.length)
    notes.push('A draft never gets every tool; only the tools it named are kept.')
  const isKnown = (pattern: string) => TOOL_GLOB.test(pattern) && !matchesNoTool(pattern, toolNames)
  const unknown = named.filter(pattern => !isKnown(pattern))
  if (unknown.length > 0) notes.push(`Unknown tools left out: ${unknown.join(', ')}.`)
  return withNeededTools(named.filter(isKnown), { canDelegateTo: [] })
}

/** Models know the user's own folder only as "~", and that others lie in it. */
function foldersOf(proposal: Proposal, notes: Notes): readonly string[] {
  const proposed = texts(proposal, 'directories')
  const isClear = (folder: string) => isAbsolutePath(folder) || isPathWithin(safeResolve(folder), homedir())
  const unclear = proposed.filter(folder => !isClear(folder))
  if (unclear.length > 0) notes.push(`Folders must be full paths; left out: ${unclear.join(', ')}.`)
  return proposed
    .filter(isClear)
    .map(folder => (isAbsolutePath(folder) ? folder : safeResolve(folder)))
    .slice(0, AGENT_LISTS.directories[0])
}

function appsOf(proposal: Proposal, { hasWindows }: Surroundings, notes: Notes): readonly string[] {
  const proposed = texts(proposal, 'apps')
  const usable = proposed.filter(app => hasWindows && isWindowsProgram(app))
  const useless = proposed.filter(app => !usable.includes(app))
  if (useless.length > 0)
    notes.push(`Programs left out: ${useless.join(', ')}. ${WHICH_PROGRAMS[hasWindows ? 'windows' : 'none']}`)
  return usable.slice(0, AGENT_LISTS.apps[0])
}

function websitesOf(proposal: Proposal, notes: Notes): readonly string[] {
  const proposed = texts(proposal, 'domains')
  const named = proposed.filter(site => site !== '*')
  if (named.length < proposed.length)
    notes.push('A draft never gets every website; only the sites it named are kept.')
  return named.slice(0, AGENT_LISTS.domains[0])
}

/** With tools for things of which it names none, a specialist could do nothing unless it may ask. */
function scopeFor(
  { tools, ...lists }: Omit<Grants, 'scope'>,
  registered: readonly ToolDescriptor[],
  notes: Notes,
): Grants['scope'] {
  const needs = new Set(registered.filter(({ name }) => matchAnyGlob(name, tools)).flatMap(needOf))
  const missing = [...needs].filter(need => lists[need].length === 0)
  for (const need of missing)
    notes.push(`It names no ${NOUNS[need]}, so it asks you before it first uses one.`)
  return missing.length > 0 ? 'open' : 'strict'
}

type Need = 'directories' | 'domains' | 'apps'

const NOUNS: Readonly<Record<Need, string>> = { directories: 'folder', domains: 'website', apps: 'app' }

function needOf({ name, category }: ToolDescriptor): readonly Need[] {
  if (category === 'files' || category === 'terminal') return ['directories']
  if (category === 'desktop') return ['apps']
  // A search goes to no site of anybody's choice.
  return category === 'browser' && name !== 'web_search' ? ['domains'] : []
}

function autonomyOf({ autonomy }: Proposal, notes: Notes): 'suggest' | 'guided' {
  if (autonomy === 'trusted')
    notes.push('Drafts start in Guided autonomy; you can raise it yourself after testing.')
  return autonomy === 'suggest' ? 'suggest' : 'guided'
}

function budgetOf(proposal: Proposal, notes: Notes): NonNullable<AgentInput['budget']> {
  const capped = (name: string, fallback: number, limit: number, label: string) => {
    const proposed = numberIn(proposal, name) ?? 0
    if (!Number.isFinite(proposed) || proposed <= 0) return fallback
    if (proposed <= limit) return Math.round(proposed * 100) / 100
    notes.push(`${label} budget capped at $${limit.toFixed(2)} for a new specialist.`)
    return limit
  }
  const usual = NEW_SPECIALIST.budget
  const perRunUsd = capped('per_run_usd', usual.perRunUsd, DRAFT_LIMITS.perRunUsd, 'Per-run')
  const perDayUsd = capped('per_day_usd', usual.perDayUsd, DRAFT_LIMITS.perDayUsd, 'Daily')
  return { perRunUsd, perDayUsd: Math.max(perDayUsd, perRunUsd) }
}

function scheduleOf(
  { schedule }: Proposal,
  purpose: string,
  now: Date,
  notes: Notes,
): AgentDraft['suggestedSchedule'] {
  if (!isRecord(schedule) || typeof schedule.cron !== 'string') return null
  const timetable = describeTimetable(schedule.cron, now)
  if (!timetable.ok) {
    notes.push(
      `The suggested timetable was not valid (${timetable.error}); add one in Schedules after testing.`,
    )
    return null
  }
  if (timetable.next === null) return null
  return {
    cron: parseCron(schedule.cron).source,
    prompt: cut(schedule, 'prompt', REQUEST_LIMIT) || purpose,
    description: timetable.description,
  }
}

function cut(record: Proposal, name: string, max: number): string {
  return textIn(record, name).trim().slice(0, max)
}

function texts(proposal: Proposal, name: string): string[] {
  return textsIn(proposal, name)
    .map(text => text.trim())
    .filter(Boolean)
}
