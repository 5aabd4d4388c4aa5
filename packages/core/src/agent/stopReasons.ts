import type { StopReason } from './contract.ts'

/** Why a model of Anthropic's API stopped. */
export function mapStopReason(reason: string | null | undefined): StopReason {
  switch (reason) {
    case 'end_turn':
    case 'stop_sequence':
      return 'end_turn'
    case 'tool_use':
    case 'max_tokens':
    case 'refusal':
    case 'pause_turn':
      return reason
    default:
      return 'other'
  }
}

/** Why a model behind a chat completions server stopped. */
export function mapFinish(reason: unknown, hasCalls: boolean): StopReason {
  if (hasCalls || reason === 'tool_calls') return 'tool_use'
  if (reason === 'stop') return 'end_turn'
  return reason === 'length' ? 'max_tokens' : 'other'
}
