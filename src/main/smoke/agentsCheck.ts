import { type Agent, AgentService } from '@velmora/core'
import type { AppWindow } from '@velmora/platform'
import type { VelmoraBridge } from '../../shared/bridge/index.ts'
import type { DesktopApp } from '../app/DesktopApp.ts'
import { findService } from '../services/ServicePart.ts'
import type { Services } from '../services/Services.ts'
import { cleanUp, probePage, viewShows } from './pageProbe.ts'

export interface AgentsRecord {
  readonly created: { readonly id: string; readonly enabled: boolean } | null
  readonly enableRefused: string | null
  readonly draftRefused: string | null
  readonly memoryTools: boolean
  readonly testTask: { readonly agentId: string; readonly state: string; readonly id: string } | null
  readonly enabledAfterTest: boolean
  readonly task: { readonly agentId: string } | null
  readonly cardRendered: boolean
  readonly pickerRendered: boolean
}

/** Makes a specialist as a user would, from its test run to its first task. */
export async function checkAgents(
  desktop: Pick<DesktopApp, 'navigate'>,
  { engine, store, parts, paths }: Services,
  window: AppWindow,
): Promise<AgentsRecord> {
  const agents = findService(parts, AgentService)
  if (!agents) throw new Error('There is no agent service.')
  const made = await probePage(window, AGENTS_PROBE, paths.userData)
  const { id } = made.created
  let taskId = ''
  try {
    engine.cancelTask(made.testTask.id)
    const stored: Agent | null = store.getAgent(id)
    if (stored) store.upsertAgent({ ...stored, testPassedAt: new Date().toISOString() })
    const used = await probePage(window, useProbe, id)
    taskId = used.task.id
    const card = `document.querySelector('[data-agent="${id}"]') !== null`
    return {
      ...made,
      enabledAfterTest: used.enabled,
      task: { agentId: used.task.agentId },
      cardRendered: await viewShows(desktop, window, 'agents', card),
      pickerRendered: await viewShows(desktop, window, 'home', `(${pickerShows})(${JSON.stringify(id)})`),
    }
  } finally {
    await cleanUp(
      () => engine.cancelTask(made.testTask.id),
      () => engine.cancelTask(taskId),
      () => agents.remove(id),
    )
  }
}

export function agentsProblem(record: AgentsRecord): string | null {
  const { created, testTask, task, enableRefused, draftRefused } = record
  if (!record.memoryTools) return 'The memory and delegation tools are not available to agents.'
  if (!created || created.enabled) return 'A specialist could not be created, or it started turned on.'
  if (!enableRefused || !/test/i.test(enableRefused))
    return 'A specialist could be turned on without a passed test run.'
  if (!draftRefused || !/model/i.test(draftRefused))
    return 'Drafting from a description did not refuse plainly without a model.'
  if (testTask?.agentId !== created.id) return 'The specialist’s test run was not started for it.'
  if (!record.enabledAfterTest || task?.agentId !== created.id)
    return 'After its test, the specialist could not be turned on or given a task.'
  if (!record.cardRendered || !record.pickerRendered)
    return 'The Agents view or the command bar’s agent picker did not show the specialist.'
  return null
}

const AGENTS_PROBE = async (velmora: VelmoraBridge, folder: string) => {
  const refusal = (request: Promise<unknown>) =>
    request.then(
      () => null,
      (error: Error) => error.message,
    )
  const tools = new Set((await velmora.listTools()).map(({ name }) => name))
  const { id, enabled } = await velmora.createAgent({
    name: 'Smoke researcher',
    purpose: 'Lists a folder.',
    instructions: 'List the folder you are given.',
    grants: { tools: ['files_list', 'files_read'], directories: [folder], scope: 'strict' },
    budget: { perRunUsd: 0.05, perDayUsd: 0.1 },
  })
  const enableRefused = await refusal(velmora.setAgentEnabled(id, true))
  const draftRefused = await refusal(
    velmora.draftAgent('An agent that lists my Downloads folder every morning'),
  )
  const test = await velmora.testAgent(id, 'List the folder')
  return {
    created: { id, enabled },
    enableRefused,
    draftRefused,
    memoryTools: tools.has('memory_save') && tools.has('agents_delegate'),
    testTask: { agentId: test.agentId, state: test.state, id: test.id },
  }
}

async function useProbe(velmora: VelmoraBridge, agentId: string) {
  const { enabled } = await velmora.setAgentEnabled(agentId, true)
  const task = await velmora.createTask({
    intent: 'List the folder',
    agentId,
    autonomy: 'suggest',
    budgetUsd: 0.05,
  })
  return { enabled, task: { id: task.id, agentId: task.agentId } }
}

/** The agents stand among the composer's options, which are closed at first. */
const pickerShows = `agentId => {
  const toggle = document.querySelector('button.options-toggle')
  if (toggle && toggle.getAttribute('aria-expanded') !== 'true') toggle.click()
  return document.querySelector('select[aria-label="Agent"] option[value="' + agentId + '"]') !== null
}`
