import { DEFAULT_AGENT_ID } from '../types/agent.ts'

/** A free id that shows the agent's name. */
export function newAgentId(name: string, isTaken: (id: string) => boolean): string {
  const slug =
    name
      .toLowerCase()
      .normalize('NFKD')
      .replace(/[^a-z0-9]+/g, '-')
      .replace(/^-|-$/g, '')
      .slice(0, 40) || 'agent'
  let id = slug
  for (let number = 2; id === DEFAULT_AGENT_ID || isTaken(id); number++) id = `${slug}-${number}`
  return id
}
