import { maskedAddress } from '@velmora/ground'
import { isRecord, type Json } from '@velmora/ground/json'
import { safeResolve } from '../tools/builtin/files/guardPath.ts'
import type { Action, Target } from '../types/action.ts'
import type { ApprovalDetail } from '../types/approval.ts'
import { readableInput } from './readableInput.ts'

/**
 * What an action touches, with every text whole. A tool may name only the beginning of a long text, or nothing of what
 * it passes on to a service, but harm could stand in the rest. The input is redacted as the action's own texts are, and
 * what one of the details tells in full is left out.
 */
export function wholeTargets(
  action: Action,
  input: Json,
  details: readonly ApprovalDetail[] = [],
): readonly Target[] {
  const isTold = ({ kind, value }: Target) =>
    kind === 'text' && details.some(detail => detail.value === value)
  return allTargets(action, input).filter(target => !isTold(target))
}

function allTargets({ class: kind, targets }: Action, input: Json): readonly Target[] {
  if (!isRecord(input)) return targets
  const texts = Object.values(input).filter(value => typeof value === 'string')
  const whole = targets.map(target => (isCut(target) ? textsBeginningWith(target.value, texts) : [target]))
  const saysAll = targets.some(target => target.kind === 'text') && whole.every(found => found.length > 0)
  const onlyLooks = targets.length > 0 && (kind === 'observe' || kind === 'navigate')
  if (saysAll || onlyLooks) return whole.flat()

  const isNamed = (value: unknown) => targets.some(target => isNamedBy(target, value))
  const unnamed = Object.entries(input).filter(([, value]) =>
    // An empty list may take all away.
    Array.isArray(value) ? value.length === 0 || !value.every(isNamed) : !isNamed(value),
  )
  if (unnamed.length === 0) return targets
  return [...targets, { kind: 'text', value: readableInput(Object.fromEntries(unnamed)) }]
}

/** Models call the user's own folder "~", and the path is named as the tool understands it. */
function isNamedBy({ kind, value }: Target, given: unknown): boolean {
  if (given === value || typeof given !== 'string') return given === value
  return kind === 'url' ? maskedAddress(given) === value : kind === 'path' && safeResolve(given) === value
}

function isCut({ kind, value }: Target): boolean {
  return kind === 'text' && value.endsWith('…')
}

/** Several members of the input may begin alike: all of them count. */
function textsBeginningWith(cut: string, texts: readonly string[]): readonly Target[] {
  return texts.filter(text => text.startsWith(cut.slice(0, -1))).map(value => ({ kind: 'text', value }))
}
