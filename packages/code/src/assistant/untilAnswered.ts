import { asSentence, type Counted, judgeFailure } from '@velmora/core'
import { defaultRedactor, messageOf, sleep2 } from '@velmora/ground'
import { explainLocalError, type ModelTarget } from '@velmora/inference'
import type { roomOf } from '../models/clients.ts'
import type { OpenRequest } from './OpenRequests.ts'

const FIRST_WAIT_MS = 1_500
/** The user sits there and waits as well. */
const LONGEST_WAIT_MS = 60_000
const OFF = 'The model no longer runs on this computer. Start it in Models.'

/** A model as one request asks it, also where it takes a while to answer at all. */
export interface PatientModel {
  readonly room: ReturnType<typeof roomOf>
  ask<Answer extends Counted>(question: (target: ModelTarget) => Promise<Answer>): Promise<Answer>
}

/**
 * Asks a model until it answers. What ends a task only for a while, such as a busy service or a lost connection, ends
 * no work here either; the user can. `present` gives the model's place, which a restart changes, once it runs.
 */
export async function untilAnswered<Answer>(
  { signal, tell }: OpenRequest,
  present: () => ModelTarget | undefined,
  ask: (target: ModelTarget) => Promise<Answer>,
): Promise<Answer> {
  for (let wait = FIRST_WAIT_MS; ; wait = Math.min(2 * wait, LONGEST_WAIT_MS)) {
    const target = present()
    if (!target) tell({ t: 'waiting', reason: OFF })
    try {
      if (target) return await ask(target)
    } catch (error) {
      if (signal.aborted || !passes(error, target)) throw inPlainWords(error, target)
      tell({ t: 'waiting', reason: asSentence(defaultRedactor.redact(messageOf(error))) })
    }
    await sleep2(wait, signal)
  }
}

/** What a server says when it can't read its model is for nobody. */
function inPlainWords(error: unknown, target: ModelTarget | undefined): unknown {
  const plain = target?.kind === 'local' ? explainLocalError(error)?.plain : undefined
  return plain ? new Error(plain, { cause: error }) : error
}

function passes(error: unknown, target: ModelTarget | undefined): boolean {
  return (
    judgeFailure(error, target?.kind === 'local' ? { explainError: explainLocalError } : {}).next === 'wait'
  )
}
