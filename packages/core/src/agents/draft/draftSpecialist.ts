import { isRecord, parseRecord } from '@velmora/ground'
import type { ModelProvider, ModelUsage } from '../../agent/contract.ts'
import { whereFoldersAre } from '../../agent/prompt.ts'
import { askOnce } from '../../engine/askOnce.ts'
import type { ToolDescriptor } from '../../tools/contract.ts'
import type { FolderRecord } from '../../types/environment.ts'
import { AGENT_LIMITS } from '../../types/limits.ts'
import { AgentError } from '../AgentError.ts'
import { refuse } from '../checks.ts'
import type { AgentDraft } from '../records.ts'
import { type Surroundings, WHICH_PROGRAMS } from '../validateAgent.ts'
import { narrow } from './narrow.ts'
import { PROPOSE_SPECIALIST } from './proposal.ts'

interface DraftSources extends Surroundings {
  readonly now: Date
  readonly tools: readonly ToolDescriptor[]
  readonly folders: readonly FolderRecord[]
  /** Writes down what the model step cost. */
  readonly book: (usage: ModelUsage) => void
}

/** Asks the model for one proposal and cuts it down to what the job needs. */
export async function draftSpecialist(
  sources: DraftSources,
  description: string,
  model: ModelProvider,
  signal = new AbortController().signal,
): Promise<AgentDraft> {
  const job = description.trim()
  refuse(!job, 'Describe what the specialist should do.')
  const longest = AGENT_LIMITS.description
  refuse(job.length > longest, `The description is too long (${longest} characters at most).`)
  const { toolCalls, text, usage } = await askOnce(
    model,
    {
      system: systemText(sources),
      tools: [PROPOSE_SPECIALIST],
      messages: [model.userMessage(job)],
      maxTokens: 4000,
      effort: 'medium',
    },
    signal,
  )
  sources.book(usage)
  const proposal = toolCalls.find(({ name }) => name === PROPOSE_SPECIALIST.name)?.input ?? proposalIn(text)
  if (!isRecord(proposal))
    throw new AgentError(
      'No draft came back. Try describing the job differently, or fill in the form yourself.',
    )
  return narrow(proposal, sources)
}

/** Small models write the proposal into their answer, with or without the call around it. */
function proposalIn(text: string): unknown {
  const written = parseRecord(text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1))
  return isRecord(written?.arguments) ? written.arguments : written
}

function systemText({ tools, folders, agents, hasWindows }: DraftSources): string {
  const specialists = agents.map(({ id, name }) => `${id} (${name})`).join(', ') || 'none'
  return [
    "You design a specialist agent for Velmora, a personal operator that works on the user's own computer with their permission.",
    "Read the user's description and call propose_specialist exactly once. Apply least privilege: grant only the tools, apps, folders and websites the job needs. Prefer Guided autonomy. Never include secrets.",
    'Folders must be absolute paths or begin with "~/", the user\'s own folder. If the description implies a recurring time ("each morning", "every Friday"), include a schedule with a 5-field cron in local time.',
    ...whereFoldersAre(folders),
    WHICH_PROGRAMS[hasWindows ? 'windows' : 'none'],
    '',
    'Available tools (name — what it is for):',
    ...tools.map(({ name, title, category }) => `- ${name} — ${title} (${category})`),
    '',
    `Existing agents it could delegate to: ${specialists}.`,
  ].join('\n')
}
