import { isDeepStrictEqual } from 'node:util'
import { givenIn } from '../tools/resultText.ts'
import type { ToolCall } from '../types/toolCall.ts'

/** After as many rounds, a model rarely finds out by itself. */
const MOST_ROUNDS = 5
/** In calls: it may look after each thing that it does. */
const LONGEST_ROUND = 3
/** So many of the latest calls tell whether they go round in a circle. */
export const CIRCLE_CALLS = MOST_ROUNDS * LONGEST_ROUND

export interface Circle {
  readonly times: number
  /** What it does in each round. */
  readonly round: readonly ToolCall[]
}

/**
 * The round in which the latest calls, the newest last, were made again and again with the same results. Whoever waits in
 * between expects a change. A press or a key may have done something each time that nobody has looked at: `isHand` tells
 * these apart.
 */
export function circleIn(
  latest: readonly ToolCall[],
  isHand: (call: ToolCall) => boolean,
): Circle | undefined {
  for (let length = 1; length <= LONGEST_ROUND; length++) {
    const calls = latest.slice(-length * MOST_ROUNDS)
    const round = calls.slice(0, length)
    if (calls.length < length * MOST_ROUNDS || round.some(({ tool }) => WAITS.test(tool))) continue
    if (round.some(isHand) && round.every(call => isHand(call) || call.action?.class !== 'observe')) continue
    if (calls.every((call, index) => isSame(call, round[index % length])))
      return { times: MOST_ROUNDS, round }
  }
  return undefined
}

const WAITS = /(?:^|_)wait(?:_|$)/

function isSame(call: ToolCall, other: ToolCall | undefined): boolean {
  return (
    call.tool === other?.tool &&
    call.state === other.state &&
    givenIn(call.resultText ?? '') === givenIn(other.resultText ?? '') &&
    isDeepStrictEqual(call.input, other.input)
  )
}
