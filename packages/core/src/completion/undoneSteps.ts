import type { ToolDescriptor } from '../tools/contract.ts'
import type { UndoneStep } from '../types/taskCause.ts'
import type { ToolCall } from '../types/toolCall.ts'
import { NOT_OBSERVING } from './evaluateCompletion.ts'
import { type TriedChange, triedChange } from './triedChange.ts'
import { sendsTheSame } from './triedRequest.ts'

interface Undone extends UndoneStep {
  readonly tried: TriedChange
  /** It was cut off, so that nothing tells what became of it. */
  readonly wasCutOff: boolean
}

/**
 * What an agent tried to change and didn't, whatever it says. Of each thing the last try counts, so the calls come in the
 * order in which they ended.
 */
export function undoneSteps(
  calls: readonly ToolCall[],
  toolOf: (name: string) => ToolDescriptor | undefined,
  summaryOf = (call: ToolCall) => call.action?.summary,
): readonly UndoneStep[] {
  let undone: readonly Undone[] = []
  const forget = (isOver: (step: Undone) => boolean) => {
    undone = undone.filter(step => !isOver(step))
  }
  /** What was written on the way, by the names of the files. */
  const written = new Map<string, string>()
  for (const call of calls) {
    const tool = toolOf(call.tool)
    const tried = triedChange(call, tool, written)
    const how = howItEnded(call, tried?.hasRun)
    // Who has looked since knows what became of a step that was cut off.
    if (how === 'done' && !NOT_OBSERVING.includes(call.tool)) forget(step => step.wasCutOff)
    if (!how || !tried || (tried.isStep && how !== 'done')) continue
    const { things, does = things, sent } = tried
    forget(({ tried }) => {
      const isOther = sent && tried.sent && !sendsTheSame(sent, tried.sent)
      return !isOther && tried.things.some(thing => (how === 'done' ? does : things).includes(thing))
    })
    const wasCutOff = how === 'unsure' && !call.verification
    if (how !== 'done')
      undone = [...undone, { what: summaryOf(call) ?? nameOf(call, tool), how, tried, wasCutOff }]
    else if (!tried.isStep) forget(step => step.tried.isVague === true)
  }
  return undone.map(({ what, how }) => ({ what, how }))
}

function howItEnded(call: ToolCall, hasRun = false): 'done' | UndoneStep['how'] | undefined {
  if (hasRun) return 'done'
  const isWrong = call.tool.startsWith('files_') && call.verification?.passed === false
  return isWrong && call.state === 'succeeded' ? 'failed' : ENDINGS[call.state]
}

/** What was cancelled was never tried. */
const ENDINGS: Partial<Record<ToolCall['state'], 'done' | UndoneStep['how']>> = {
  succeeded: 'done',
  failed: 'failed',
  denied: 'denied',
  rejected: 'rejected',
  uncertain: 'unsure',
}

/** A call that couldn't be carried out as it was written has no summary. */
function nameOf({ tool }: ToolCall, known: ToolDescriptor | undefined): string {
  return known?.title ?? tool.replaceAll('_', ' ')
}
