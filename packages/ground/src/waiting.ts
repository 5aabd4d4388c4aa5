import { Patience } from './Patience.ts'

/** Gives what the promise gives, or "timeout" when that takes longer. The timer alone keeps no process alive. */
export async function within<T>(promise: Promise<T>, ms: number): Promise<T | 'timeout'> {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<'timeout'>(resolve => {
    timer = setTimeout(() => resolve('timeout'), ms).unref()
  })
  try {
    return await Promise.race([promise, late])
  } finally {
    clearTimeout(timer)
  }
}

/** Fails with the problem when the work takes longer. */
export async function inTime<T>(work: Promise<T>, ms: number, problem: string): Promise<T> {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(problem)), ms)
  })
  try {
    return await Promise.race([work, late])
  } finally {
    clearTimeout(timer)
  }
}

const LOOK_EVERY_MS = 100

/** Whether the condition came to hold in time. */
export async function until(condition: () => boolean, timeoutMs: number): Promise<boolean> {
  const patience = new Patience(timeoutMs)
  while (!condition()) {
    if (patience.isOver()) return condition()
    await pause(Math.min(LOOK_EVERY_MS, timeoutMs))
  }
  return true
}

export function pause(ms: number): Promise<void> {
  return new Promise(resolve => setTimeout(resolve, ms))
}
