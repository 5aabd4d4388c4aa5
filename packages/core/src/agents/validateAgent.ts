import type { Redactor } from '@velmora/ground'
import type { Grants } from '../policy/rules.ts'
import { isAbsolutePath, matchAnyGlob } from '../policy/targets.ts'
import { DELEGATE_TOOL } from '../tools/builtin/task/taskToolList.ts'
import { ACTION_CLASSES } from '../types/action.ts'
import {
  type Agent,
  AUTONOMIES,
  DEFAULT_MODEL,
  EFFORTS,
  MEMORY_SCOPES,
  NEW_SPECIALIST,
} from '../types/agent.ts'
import { AGENT_LIMITS, AGENT_LISTS, AGENT_RANGES, CRITERIA_LIST } from '../types/limits.ts'
import { isWindowsProgram, TERMINAL_PROGRAMS } from '../types/programs.ts'
import { amount, list, oneOf, refuse, text } from './checks.ts'
import type { AgentFields, AgentInput } from './records.ts'
import { matchesNoTool, TOOL_GLOB } from './toolPatterns.ts'

const WEBSITE = /^(?:\*|(?:\*\.)?[a-z0-9-]+(?:\.[a-z0-9-]+)*)$/i
const MODEL = /^claude-[a-z0-9-]{1,60}$/

/** What an agent's fields are compared with. */
export interface Surroundings {
  readonly agents: readonly Agent[]
  readonly toolNames: readonly string[]
  /** Agents can use the windows of programs here. */
  readonly hasWindows: boolean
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
    purpose: text(input.purpose, 'The purpose is', AGENT_LIMITS.purpose),
    instructions: validInstructions(input.instructions ?? current?.instructions ?? '', around),
    grants: validGrants(input.grants ?? {}, current?.grants, around),
    autonomy: oneOf(
      AUTONOMIES,
      input.autonomy ?? current?.autonomy ?? NEW_SPECIALIST.autonomy,
      'Autonomy is Suggest, Guided or Trusted.',
    ),
    alwaysAsk: (input.alwaysAsk ?? current?.alwaysAsk ?? []).map(actionClass =>
      oneOf(ACTION_CLASSES, actionClass, `"${actionClass}" is not an action type.`),
    ),
    memoryScope: oneOf(
      MEMORY_SCOPES,
      input.memoryScope ?? current?.memoryScope ?? NEW_SPECIALIST.memoryScope,
      'Memory is private, shared (read) or shared (read and write).',
    ),
    model: validModel({ ...current?.model, ...input.model }),
    budget: validBudget(input.budget ?? {}, current?.budget),
    notifications: { ...NEW_SPECIALIST.notifications, ...current?.notifications, ...input.notifications },
    outputFormat: text(
      input.outputFormat ?? current?.outputFormat ?? '',
      'The output format is',
      AGENT_LIMITS.outputFormat,
    ),
    successCriteria: input.successCriteria
      ? list(input.successCriteria, 'Success criteria', ...CRITERIA_LIST)
      : (current?.successCriteria ?? []),
    delegation: validDelegation(input.delegation ?? {}, current, around),
    accounts: input.accounts ? validAccounts(input.accounts, around) : (current?.accounts ?? []),
  }
  const tools = withNeededTools(fields.grants.tools, fields.delegation)
  return { ...fields, grants: { ...fields.grants, tools } }
}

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
  refuse(name.length > AGENT_LIMITS.name, `The name is too long (${AGENT_LIMITS.name} characters at most).`)
  const namesake = agents.find(
    other => other.id !== current?.id && other.name.toLowerCase() === name.toLowerCase(),
  )
  refuse(namesake !== undefined, `There is already an agent called "${namesake?.name}".`)
  return name
}

function validInstructions(given: string, { redactor }: Surroundings): string {
  const instructions = text(given, 'The instructions are', AGENT_LIMITS.instructions)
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
    apps: given.apps ? validApps(given.apps, current?.apps, around) : (current?.apps ?? []),
    domains: given.domains ? validWebsites(given.domains) : (current?.domains ?? []),
    scope: oneOf(
      ['strict', 'open'],
      given.scope ?? current?.scope ?? NEW_SPECIALIST.scope,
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
  const tools = list(given, 'Tools', ...AGENT_LISTS.tools)
  const malformed = tools.find(pattern => !TOOL_GLOB.test(pattern))
  refuse(malformed !== undefined, `"${malformed}" is not a valid tool name or pattern.`)
  const unmatched = tools.find(pattern => !current.includes(pattern) && matchesNoTool(pattern, toolNames))
  refuse(unmatched !== undefined, `No tool matches "${unmatched}".`)
  return tools
}

function validApps(
  given: readonly string[],
  current: readonly string[] = [],
  { hasWindows }: Surroundings,
): readonly string[] {
  const apps = list(given, 'Apps', ...AGENT_LISTS.apps)
  const useless = apps.find(app => !current.includes(app) && !(hasWindows && isWindowsProgram(app)))
  refuse(
    useless !== undefined,
    `"${useless}" can't be allowed. ${WHICH_PROGRAMS[hasWindows ? 'windows' : 'none']}`,
  )
  return apps
}

const TERMINAL_ONLY = `"Run a program" runs ${TERMINAL_PROGRAMS.join(', ')} and no others.`

/** Which programs an agent can be given, by whether there are any whose windows it can use. */
export const WHICH_PROGRAMS = {
  windows: `Apps are programs with windows, by their file, such as notepad.exe. ${TERMINAL_ONLY}`,
  none: `Agents use the windows of programs only on Windows. ${TERMINAL_ONLY}`,
}

function validFolders(given: readonly string[]): readonly string[] {
  const folders = list(given, 'Folders', ...AGENT_LISTS.directories)
  const relative = folders.find(folder => !isAbsolutePath(folder))
  refuse(relative !== undefined, `"${relative}" is not a full folder path.`)
  return folders
}

function validWebsites(given: readonly string[]): readonly string[] {
  const sites = list(given, 'Websites', ...AGENT_LISTS.domains)
  const wrong = sites.find(site => !WEBSITE.test(site))
  refuse(wrong !== undefined, `"${wrong}" is not a website name (such as example.com or *.example.com).`)
  return sites
}

function validModel(given: NonNullable<AgentInput['model']>): Agent['model'] {
  const { model = DEFAULT_MODEL, effort = NEW_SPECIALIST.effort } = given
  refuse(!MODEL.test(model), `"${model}" is not a model Velmora knows.`)
  oneOf(EFFORTS, effort, 'Effort must be low, medium, high, xhigh or max.')
  return { provider: 'anthropic', model, effort }
}

function validBudget(
  given: NonNullable<AgentInput['budget']>,
  current: Agent['budget'] | undefined,
): Agent['budget'] {
  const usual = current ?? NEW_SPECIALIST.budget
  const perRunUsd =
    amount(given.perRunUsd, 'The per-run budget', ...AGENT_RANGES.perRunUsd) ?? usual.perRunUsd
  const daily = amount(given.perDayUsd, 'The daily budget', ...AGENT_RANGES.perDayUsd)
  const perDayUsd = daily ?? current?.perDayUsd ?? Math.max(usual.perDayUsd, perRunUsd)
  refuse(perDayUsd < perRunUsd, 'The daily budget must be at least the per-run budget.')
  const maxSteps = amount(given.maxSteps, 'The step limit', ...AGENT_RANGES.maxSteps) ?? usual.maxSteps
  const duration = amount(given.maxDurationMs, 'The time limit', ...AGENT_RANGES.maxDurationMs)
  const maxDurationMs = duration ?? usual.maxDurationMs
  return { perRunUsd, perDayUsd, maxSteps: Math.round(maxSteps), maxDurationMs: Math.round(maxDurationMs) }
}

function validDelegation(
  given: Partial<Agent['delegation']>,
  current: Agent | undefined,
  { agents }: Surroundings,
): Agent['delegation'] {
  const targets = list(given.canDelegateTo ?? [], 'Delegation targets', ...AGENT_LISTS.canDelegateTo)
  refuse(current !== undefined && targets.includes(current.id), 'An agent cannot delegate to itself.')
  const unknown = targets.find(id => !agents.some(agent => agent.id === id))
  refuse(unknown !== undefined, `There is no agent "${unknown}" to delegate to.`)
  const canDelegateTo = given.canDelegateTo ? targets : (current?.delegation.canDelegateTo ?? [])
  const wanted = amount(given.maxDepth, 'The delegation depth', ...AGENT_RANGES.delegationDepth)
  const depth = wanted ?? current?.delegation.maxDepth
  return { canDelegateTo, maxDepth: Math.round(depth ?? (canDelegateTo.length > 0 ? 1 : 0)) }
}

function validAccounts(given: readonly string[], { hasConnection }: Surroundings): readonly string[] {
  const accounts = list(given, 'Connections', ...AGENT_LISTS.accounts)
  refuse(!accounts.every(hasConnection), 'One of the chosen connections no longer exists.')
  return accounts
}
