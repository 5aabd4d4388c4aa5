import { digestOf, plainLine } from '@velmora/ground'
import { type Action, type ActionDraft, ALWAYS_ASK_CLASSES } from '../types/action.ts'
import type { ClassifyContext, ForeseenAction, ToolDescriptor, ToolInput } from './contract.ts'

/**
 * Classifies one tool call. The digest covers the tool, the class, the targets and the input, and nothing that
 * is only words: an approval holds for exactly these. An error of the tool's own classification passes through.
 */
export function describeAction(tool: ToolDescriptor, input: ToolInput, ctx: ClassifyContext): Action {
  return actionOf(tool, tool.classify(input, ctx), digestOf(input))
}

export function actionOf(
  tool: Pick<ToolDescriptor, 'name' | 'background'>,
  draft: ActionDraft,
  payloadDigest: string,
): Action {
  const targets = draft.targets.map(({ kind, value }) => ({ kind, value }))
  return {
    class: draft.class,
    summary: plainLine(draft.summary),
    ...(draft.heading && { heading: plainLine(draft.heading) }),
    ...(draft.because && { because: draft.because }),
    ...(draft.leaves && { leaves: draft.leaves }),
    targets,
    consequential: draft.consequential || ALWAYS_ASK_CLASSES.includes(draft.class),
    reversible: draft.reversible,
    needsForeground: draft.needsForeground || !tool.background,
    ...(draft.onlyLooks && { onlyLooks: true }),
    ...(draft.createsIn && { createsIn: draft.createsIn }),
    ...(draft.inEachRun && { inEachRun: draft.inEachRun }),
    ...(draft.lasting && { lasting: draft.lasting }),
    tool: tool.name,
    payloadDigest,
    digest: digestOf({ tool: tool.name, class: draft.class, targets, payloadDigest }),
  }
}

/** The same action as a tool tells it that has looked ahead. */
export function asForeseen(action: Action, foreseen: ForeseenAction = {}): Action {
  const { summary, consequential, reversible, lasting, ...others } = { ...action, ...foreseen }
  return {
    ...others,
    summary: plainLine(summary),
    consequential: consequential || ALWAYS_ASK_CLASSES.includes(action.class),
    reversible,
    ...(lasting && { lasting }),
  }
}

/** Stays the same for one call however often it is tried, so that a tool can refuse to act twice. */
export function idempotencyKey(taskId: string, seq: number, payloadDigest: string): string {
  return `${taskId}:${seq}:${payloadDigest.slice(0, 16)}`
}
