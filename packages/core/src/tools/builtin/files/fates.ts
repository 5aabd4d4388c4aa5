import { isRecord } from '@velmora/ground/json'
import type { ToolResult } from '../../contract.ts'

/** What becomes of what a file holds when a step takes it away. */
export type Fate = 'kept' | 'bin' | 'gone'

export const FATES: Readonly<Record<Fate, string>> = {
  kept: 'Can be put back for a month',
  bin: 'Goes to the bin',
  gone: 'Is lost for good',
}

/** Tells the agent, too, what it may say to the user. */
export function withFate(result: ToolResult, fate: Fate | undefined): ToolResult {
  if (!result.ok || !fate || fate === 'gone') return result
  const text =
    fate === 'kept'
      ? 'What the file held before can be put back for a month, with files_restore.'
      : 'What the file held before is in the bin of this computer, and takes up its room until the user empties the bin.'
  return {
    ...result,
    content: [...result.content, { type: 'text', text }],
    ...(isRecord(result.data) && { data: { ...result.data, earlier: fate } }),
  }
}
