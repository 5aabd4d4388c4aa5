import type { StopReason } from './contract.ts'

/** Why a model of Anthropic's API stopped. */
export function mapStopReason(reason: string | null | undefined): StopReason {
  switch (reason) {
    case 'end_turn':
    case 'stop_sequence':
      return 'end_turn'
    // What was being written, such as the text of a file, lacks its end as well.
    case 'model_context_window_exceeded':
      return 'max_tokens'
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
  // Also of a call, which may lack its end then.
  if (reason === 'length') return 'max_tokens'
  if (hasCalls || reason === 'tool_calls') return 'tool_use'
  return reason === 'stop' ? 'end_turn' : 'other'
}
