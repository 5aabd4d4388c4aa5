import type { Timers } from './watchPage.ts'

// Runs in each document and worker before its own code does, and gets there as its own source text: it can't use anything from
// outside itself but what it is given.

/** Notes what a page wanted to say, and when that is decided. */
export type NoteWaiting = (saidAt: number, decided: Promise<unknown>) => void

/**
 * Many a page gives up after some seconds without an answer, and then leaves out the rest of what it was about to do. So while
 * something waits for the user, the timer that the page set along with it stands still.
 */
export function keepPatience(timers: Timers): NoteWaiting {
  // Shorter ones wait for no answer, and longer ones end a visit or the like.
  const [alongMs, leastMs, mostMs] = [100, 2_000, 120_000]
  let waits: readonly { readonly saidAt: number; readonly decidedAt: Promise<number> }[] = []
  const { setTimeout: set, clearTimeout: clear } = timers
  /** Of those that stood still, by the number that the page knows, the one that runs out the rest. */
  const rests = new Map<number, number | undefined>()
  timers.setTimeout = (work, ms = 0, ...given) => {
    if (typeof work !== 'function' || ms < leastMs || ms > mostMs) return set(work, ms, ...given)
    const setAt = Date.now()
    const end = () => {
      const along = waits.filter(({ saidAt }) => Math.abs(saidAt - setAt) < alongMs)
      if (along.length === 0) return work(...given)
      const goOn = (decidedAt: readonly number[]) => {
        if (!rests.has(timer)) return
        const rest = () => rests.delete(timer) && work(...given)
        rests.set(timer, set(rest, Math.max(...decidedAt) + ms - Date.now()))
      }
      rests.set(timer, undefined)
      Promise.all(along.map(({ decidedAt }) => decidedAt)).then(goOn)
    }
    const timer = set(end, ms)
    return timer
  }
  // Either ends both kinds.
  for (const kind of ['clearTimeout', 'clearInterval'] as const)
    timers[kind] = (timer = 0) => {
      clear(rests.get(timer) ?? timer)
      rests.delete(timer)
    }
  return (saidAt, decided) => {
    const now = () => Date.now()
    // A page may say something every second, and the user may take a night.
    waits = [...waits.slice(-100), { saidAt, decidedAt: decided.then(now, now) }]
  }
}
