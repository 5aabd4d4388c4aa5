import { stepAnthropic, streamAnthropic } from './anthropicModel.ts'
import type {
  CodeModelTarget,
  CodeToolSpec,
  CodeTurn,
  Reply,
  ReplyListener,
  ReplyOptions,
  ToolStep,
} from './conversation.ts'
import { stepLocal, streamLocal } from './localModel.ts'

/** Streams one reply, with the model's thoughts apart from its text. */
export function streamReply(
  target: CodeModelTarget,
  system: string,
  turns: readonly CodeTurn[],
  listener: ReplyListener,
  signal: AbortSignal,
  options: ReplyOptions = {},
): Promise<Reply> {
  return target.kind === 'local'
    ? streamLocal(target, system, turns, listener, signal, options)
    : streamAnthropic(target, system, turns, listener, signal, options)
}

/** Asks for one step, in which the model may call tools. */
export function toolStep(
  target: CodeModelTarget,
  system: string,
  turns: readonly CodeTurn[],
  tools: readonly CodeToolSpec[],
  signal: AbortSignal,
): Promise<ToolStep> {
  return target.kind === 'local'
    ? stepLocal(target, system, turns, tools, signal)
    : stepAnthropic(target, system, turns, tools, signal)
}
