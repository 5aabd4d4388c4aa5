import { recordSchema } from '../../tools/schema.ts'
import { ACTION_CLASSES } from '../../types/action.ts'
import { AUTONOMIES, MEMORY_SCOPES } from '../../types/agent.ts'
import { AGENT_LIMITS } from '../../types/limits.ts'
import type { ModelToolSpec } from '../../types/task.ts'

const texts = { type: 'array', items: { type: 'string' } }

/** The one tool that the model answers with. Its input is a wish; `narrow` decides what becomes of it. */
export const PROPOSE_SPECIALIST: ModelToolSpec = {
  name: 'propose_specialist',
  description: 'Propose the specialist configuration.',
  inputSchema: recordSchema(['name', 'purpose', 'instructions', 'tools'], {
    name: { type: 'string', maxLength: AGENT_LIMITS.name },
    purpose: { type: 'string', maxLength: AGENT_LIMITS.purpose },
    instructions: { type: 'string', maxLength: AGENT_LIMITS.instructions },
    tools: texts,
    apps: texts,
    directories: texts,
    domains: texts,
    autonomy: { type: 'string', enum: AUTONOMIES },
    always_ask: { type: 'array', items: { type: 'string', enum: ACTION_CLASSES } },
    memory_scope: { type: 'string', enum: MEMORY_SCOPES },
    per_run_usd: { type: 'number' },
    per_day_usd: { type: 'number' },
    output_format: { type: 'string', maxLength: AGENT_LIMITS.outputFormat },
    success_criteria: texts,
    can_delegate_to: texts,
    schedule: recordSchema(['cron', 'prompt'], { cron: { type: 'string' }, prompt: { type: 'string' } }),
  }),
}
