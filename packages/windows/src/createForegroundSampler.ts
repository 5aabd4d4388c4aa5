import type { ForegroundSampler } from '@velmora/core'
import { isRecord, numberIn, textIn } from '@velmora/ground'
import { ensureHelperBuilt } from './ensureHelperBuilt.ts'
import { HelperClient } from './HelperClient.ts'
import { readWindow } from './readWindow.ts'

const TIMEOUT_MS = 5_000

/** Tells what is in front. It has a helper process of its own, so it never waits for a task that types. */
export function createForegroundSampler(helperPath: string): ForegroundSampler {
  let client: HelperClient | null = null
  let closings = 0
  return {
    async sample() {
      if (!client) {
        const before = closings
        await ensureHelperBuilt(helperPath)
        // Nobody would end a helper that started only now.
        if (closings !== before) throw new Error('The sampler was closed.')
        client ??= new HelperClient(helperPath)
      }
      const answer = await client.call('session', {}, { timeoutMs: TIMEOUT_MS })
      const session = isRecord(answer) ? answer : {}
      const front = readWindow(session.foreground)
      return {
        locked: session.locked === true,
        idleMs: numberIn(session, 'idleMs') ?? null,
        processName: front?.processName ?? null,
        title: front?.title ?? null,
        spokenTitle: textIn(session, 'spokenTitle') || null,
      }
    },
    async close() {
      closings++
      const closing = client
      client = null
      await closing?.stop()
    },
  }
}
