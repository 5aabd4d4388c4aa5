import type { GatedPage } from './serverBrowser.ts'

// Runs in the automation server, and gets there as its own source text: it can't use anything from outside itself but what it
// is given, and these types.

type Values = Readonly<Record<string, string>>

interface Stored {
  readonly site: string
  readonly values: Values
}

/** Of what is kept, only that which changed. */
interface Change {
  readonly before: Stored
  readonly after: Stored
}

export interface Storage {
  /** What a step does to the page may change what its site keeps in the browser. */
  watch<Result>(page: GatedPage, step: string, act: () => Promise<Result>): Promise<Result>
  /** Puts back what a step changed there, and nobody has changed since. */
  takeBack(page: GatedPage, step: string): Promise<void>
  /** Puts back what the page has changed since then, because the user said no. */
  takeBackMore(page: GatedPage): Promise<void>
}

declare const location: { readonly origin: string }
declare const localStorage: Values & {
  setItem(key: string, value: string): void
  removeItem(key: string): void
}

/**
 * Some pages keep what is done in the browser until they have sent it, also when they are opened anew. Then a "no" has to
 * take it back there, too.
 */
export function keepStorage(): Storage {
  const [maxSteps, patienceMs, reactionMs] = [50, 500, 300]
  /** A page may keep nothing, hang, or give way to another. */
  const soon = <Result>(asked: Promise<Result>): Promise<Result | undefined> => {
    const late = new Promise<undefined>(resolve => setTimeout(() => resolve(undefined), patienceMs))
    return Promise.race([asked.catch(() => undefined), late])
  }
  const read = (page: GatedPage) =>
    soon(page.evaluate((): Stored => ({ site: location.origin, values: { ...localStorage } })))
  const changedIn = ({ site, values: before }: Stored, { site: now, values: after }: Stored) => {
    // A press may lead to another site, which has nothing to do with what the first one keeps.
    const keys = site === now ? new Set([...Object.keys(before), ...Object.keys(after)]) : []
    return [...keys].filter(key => before[key] !== after[key])
  }
  const only = ({ site, values }: Stored, keys: readonly string[]): Stored => ({
    site,
    values: Object.fromEntries(Object.entries(values).filter(([key]) => keys.includes(key))),
  })
  const putBack = async (page: GatedPage, keys: readonly string[], { site, values: before }: Stored) => {
    if (keys.length === 0) return
    const values = keys.map(key => [key, before[key] ?? null] as const)
    const change = (given: { readonly site: string; readonly values: typeof values }) => {
      if (location.origin !== given.site) return
      for (const [key, value] of given.values) {
        if (value === null) localStorage.removeItem(key)
        else localStorage.setItem(key, value)
      }
    }
    await soon(page.evaluate(change, { site, values }))
  }

  const changes = new WeakMap<GatedPage, Map<string, Change>>()
  const takenBack = new WeakMap<GatedPage, Stored>()
  return {
    watch: async (page, step, act) => {
      const before = await read(page)
      const result = await act()
      const after = before && (await read(page))
      const steps = changes.get(page) ?? new Map<string, Change>()
      changes.set(page, steps)
      steps.delete(step)
      const changed = before && after ? changedIn(before, after) : []
      if (before && after && changed.length > 0)
        steps.set(step, { before: only(before, changed), after: only(after, changed) })
      const [oldest] = steps.keys()
      if (steps.size > maxSteps && oldest !== undefined) steps.delete(oldest)
      return result
    },
    takeBack: async (page, step) => {
      const now = await read(page)
      const known = changes.get(page)?.get(step)
      if (!now) return
      if (known) {
        const { before, after } = known
        const isUntouched = (key: string) => now.values[key] === after.values[key]
        await putBack(page, changedIn(before, after).filter(isUntouched), before)
      }
      takenBack.set(page, (await read(page)) ?? now)
    },
    takeBackMore: async page => {
      const before = takenBack.get(page)
      takenBack.delete(page)
      if (!before) return
      await new Promise(resolve => setTimeout(resolve, reactionMs))
      await putBack(page, changedIn(before, (await read(page)) ?? before), before)
    },
  }
}
