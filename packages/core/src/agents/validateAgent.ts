import type { Redactor } from '@velmora/ground'
import type { Grants } from '../policy/rules.ts'
import { isAbsolutePath, matchAnyGlob } from '../policy/targets.ts'
import { DELEGATE_TOOL } from '../tools/builtin/task/taskToolList.ts'
import { ACTION_CLASSES } from '../types/action.ts'
import { type Agent, AUTONOMIES, DEFAULT_MODEL, EFFORTS, MEMORY_SCOPES } from '../types/agent.ts'
import { amount, list, oneOf, refuse, text } from './checks.ts'
import type { AgentFields, AgentInput } from './records.ts'
import { matchesNoTool, TOOL_GLOB } from './toolPatterns.ts'

const WEBSITE = /^(?:\*|(?:\*\.)?[a-z0-9-]+(?:\.[a-z0-9-]+)*)$/i
const MODEL = /^claude-[a-z0-9-]{1,60}$/

/** What an agent's fields are compared with. */
export interface Surroundings {
  readonly agents: readonly Agent[]
  readonly toolNames: readonly string[]
  readonly hasConnection: (id: string) => boolean
  readonly redactor: Pick<Redactor, 'redact'>
}

/**
 * Completes what was given for an agent, `current` or a new one, or throws the first thing that is wrong with it.
 * What was not given stays as it is, unchecked: a tool or connection that is gone meanwhile must not keep the user
 * from changing something else.
 */
export function validateAgent(
  input: AgentInput,
  current: Agent | undefined,
  around: Surroundings,
): AgentFields {
  const fields = {
    name: validName(input.name, current, around),
    purpose: text(input.purpose, 'The purpose is', 300),
    instructions: validInstructions(input.instructions ?? current?.instructions ?? '', around),
    grants: validGrants(input.grants ?? {}, current?.grants, around),
    autonomy: oneOf(
      AUTONOMIES,
      input.autonomy ?? current?.autonomy ?? 'guided',
      'Autonomy is Suggest, Guided or Trusted.',
    ),
    alwaysAsk: (input.alwaysAsk ?? current?.alwaysAsk ?? []).map(actionClass =>
      oneOf(ACTION_CLASSES, actionClass, `"${actionClass}" is not an action type.`),
    ),
    memoryScope: oneOf(
      MEMORY_SCOPES,
      input.memoryScope ?? current?.memoryScope ?? 'private',
      'Memory is private, shared (read) or shared (read and write).',
    ),
    model: validModel({ ...current?.model, ...input.model }),
    budget: validBudget(input.budget ?? {}, current?.budget),
    notifications: { ...ALL_NOTICES, ...current?.notifications, ...input.notifications },
    outputFormat: text(input.outputFormat ?? current?.outputFormat ?? '', 'The output format is', 2000),
    successCriteria: input.successCriteria
      ? list(input.successCriteria, 'Success criteria', 20, 500)
      : (current?.successCriteria ?? []),
    delegation: validDelegation(input.delegation ?? {}, current, around),
    accounts: input.accounts ? validAccounts(input.accounts, around) : (current?.accounts ?? []),
  }
  const tools = withNeededTools(fields.grants.tools, fields.delegation)
  return { ...fields, grants: { ...fields.grants, tools } }
}

const ALL_NOTICES = { onComplete: true, onApproval: true, onFailure: true }

/** Every agent can finish its task; only one with somebody to hand work to can do that. */
export function withNeededTools(
  tools: readonly string[],
  { canDelegateTo }: Pick<Agent['delegation'], 'canDelegateTo'>,
): readonly string[] {
  const needed = matchAnyGlob('task_complete', tools) ? tools : [...tools, 'task_*']
  const delegates = canDelegateTo.length > 0 && !matchAnyGlob(DELEGATE_TOOL, needed)
  return delegates ? [...needed, DELEGATE_TOOL] : needed
}

function validName(given: string, current: Agent | undefined, { agents }: Surroundings): string {
  const name = given.replace(/\s+/g, ' ').trim()
  refuse(!name, 'Give the agent a name.')
  refuse(name.length > 60, 'The name is too long (60 characters at most).')
  const namesake = agents.find(
    other => other.id !== current?.id && other.name.toLowerCase() === name.toLowerCase(),
  )
  refuse(namesake !== undefined, `There is already an agent called "${namesake?.name}".`)
  return name
}

function validInstructions(given: string, { redactor }: Surroundings): string {
  const instructions = text(given, 'The instructions are', 8000)
  refuse(
    redactor.redact(instructions) !== instructions,
    'The instructions look like they contain a secret (a key, token or password). Remove it: agents never need secrets in their instructions.',
  )
  return instructions
}

function validGrants(given: Partial<Grants>, current: Grants | undefined, around: Surroundings): Grants {
  return {
    tools: given.tools ? validTools(given.tools, current?.tools, around) : (current?.tools ?? []),
    directories: given.directories ? validFolders(given.directories) : (current?.directories ?? []),
    apps: given.apps ? list(given.apps, 'Apps', 50, 120) : (current?.apps ?? []),
    domains: given.domains ? validWebsites(given.domains) : (current?.domains ?? []),
    scope: oneOf(
      ['strict', 'open'],
      given.scope ?? current?.scope ?? 'strict',
      'Scope is either strict or open.',
    ),
  }
}

/** Those that it has already may be gone for a while, as when the program of their connection doesn't start. */
function validTools(
  given: readonly string[],
  current: readonly string[] = [],
  { toolNames }: Surroundings,
): readonly string[] {
  const tools = list(given, 'Tools', 50, 64)
  const malformed = tools.find(pattern => !TOOL_GLOB.test(pattern))
  refuse(malformed !== undefined, `"${malformed}" is not a valid tool name or pattern.`)
  const unmatched = tools.find(pattern => !current.includes(pattern) && matchesNoTool(pattern, toolNames))
  refuse(unmatched !== undefined, `No tool matches "${unmatched}".`)
  return tools
}

function validFolders(given: readonly string[]): readonly string[] {
  const folders = list(given, 'Folders', 50, 260)
  const relative = folders.find(folder => !isAbsolutePath(folder))
  refuse(relative !== undefined, `"${relative}" is not a full folder path.`)
  return folders
}

function validWebsites(given: readonly string[]): readonly string[] {
  const sites = list(given, 'Websites', 50, 253)
  const wrong = sites.find(site => !WEBSITE.test(site))
  refuse(wrong !== undefined, `"${wrong}" is not a website name (such as example.com or *.example.com).`)
  return sites
}

function validModel(given: NonNullable<AgentInput['model']>): Agent['model'] {
  const { model = DEFAULT_MODEL, effort = 'medium' } = given
  refuse(!MODEL.test(model), `"${model}" is not a model Velmora knows.`)
  oneOf(EFFORTS, effort, 'Effort must be low, medium, high, xhigh or max.')
  return { provider: 'anthropic', model, effort }
}

function validBudget(
  given: NonNullable<AgentInput['budget']>,
  current: Agent['budget'] | undefined,
): Agent['budget'] {
  const perRunUsd = amount(given.perRunUsd, 'The per-run budget', 0.01, 100) ?? current?.perRunUsd ?? 0.5
  const daily = amount(given.perDayUsd, 'The daily budget', 0.01, 1000)
  const perDayUsd = daily ?? current?.perDayUsd ?? Math.max(2, perRunUsd)
  refuse(perDayUsd < perRunUsd, 'The daily budget must be at least the per-run budget.')
  const maxSteps = amount(given.maxSteps, 'The step limit', 1, 500) ?? current?.maxSteps ?? 40
  const duration = amount(given.maxDurationMs, 'The time limit', 60_000, 28_800_000)
  const maxDurationMs = duration ?? current?.maxDurationMs ?? 1_200_000
  return { perRunUsd, perDayUsd, maxSteps: Math.round(maxSteps), maxDurationMs: Math.round(maxDurationMs) }
}

function validDelegation(
  given: Partial<Agent['delegation']>,
  current: Agent | undefined,
  { agents }: Surroundings,
): Agent['delegation'] {
  const targets = list(given.canDelegateTo ?? [], 'Delegation targets', 20, 64)
  refuse(current !== undefined && targets.includes(current.id), 'An agent cannot delegate to itself.')
  const unknown = targets.find(id => !agents.some(agent => agent.id === id))
  refuse(unknown !== undefined, `There is no agent "${unknown}" to delegate to.`)
  const canDelegateTo = given.canDelegateTo ? targets : (current?.delegation.canDelegateTo ?? [])
  const depth = amount(given.maxDepth, 'The delegation depth', 0, 3) ?? current?.delegation.maxDepth
  return { canDelegateTo, maxDepth: Math.round(depth ?? (canDelegateTo.length > 0 ? 1 : 0)) }
}

function validAccounts(given: readonly string[], { hasConnection }: Surroundings): readonly string[] {
  const accounts = list(given, 'Connections', 50, 64)
  refuse(!accounts.every(hasConnection), 'One of the chosen connections no longer exists.')
  return accounts
}
