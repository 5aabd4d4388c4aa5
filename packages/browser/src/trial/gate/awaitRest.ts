import type { AskedDoor } from './askDoor.ts'
import type { GatedBrowser, GatedPage, SeenRequest } from './serverBrowser.ts'

// Runs in the automation server, and gets there as its own source text: it can't use anything from outside itself but what it
// is given, and these types.

export interface Rest {
  /** What is left undone from before is no concern of the next press. */
  begin(): void
  /** A frame has put something off. */
  notePutOff(frame: unknown, untilMs: number): void
  /** Waits until pages have done all that, or something waits for the user. */
  until(page: GatedPage, patienceMs: number): Promise<void>
}

/** Knows when pages have come to rest. */
export function awaitRest(browser: GatedBrowser, { counts }: AskedDoor): Rest {
  /** How long nothing may happen before a page counts as done, on a computer that has nothing else to do. */
  const leastQuietMs = 250
  const begun = new Map<SeenRequest, number>()
  /** Their sites answer only once there is something new. */
  const slow = new Set<string>()
  const placeOf = (request: SeenRequest) => request.url().split('?')[0] ?? ''
  const isWholePage = (request: SeenRequest) => {
    // A new window has no frame yet.
    try {
      return request.isNavigationRequest() && !request.frame().parentFrame()
    } catch {
      return false
    }
  }
  let isLeaving = false
  const putOff = new Map<unknown, number>()
  browser.on('request', request => {
    if (isWholePage(request)) isLeaving = true
    // A button may have its code loaded first.
    if (!/^(?:document|script|xhr|fetch)$/.test(request.resourceType()) || slow.has(placeOf(request))) return
    begun.set(request, Date.now())
    counts.changedAt = Date.now()
  })
  const noteEnd = (request: SeenRequest) => {
    const since = begun.get(request)
    if (since === undefined) return
    begun.delete(request)
    counts.changedAt = Date.now()
    if (Date.now() - since > 2_000) slow.add(placeOf(request))
  }
  browser.on('requestfinished', noteEnd)
  browser.on('requestfailed', noteEnd)
  return {
    begin: () => {
      begun.clear()
      putOff.clear()
      isLeaving = false
      counts.changedAt = Date.now()
    },
    notePutOff: (frame, until) => {
      putOff.set(frame, until)
      counts.changedAt = Date.now()
    },
    until: async (page, patienceMs) => {
      const begin = Date.now()
      const end = begin + patienceMs
      const late = new Promise(resolve => setTimeout(resolve, 1_000))
      // A busy page may not have heard of the press yet, and one that gives way to another doesn't answer.
      await Promise.race([page.evaluate(() => 0).catch(() => {}), late])
      const quietMs = leastQuietMs + 4 * (Date.now() - begin)
      while (counts.waiting === 0 || counts.unjudged > 0) {
        const now = Date.now()
        const isPuttingOff = [...putOff.values()].some(until => now < until + quietMs && until < end)
        const isBusy = counts.unjudged + begun.size > 0 || isPuttingOff || now - counts.changedAt < quietMs
        if (!isBusy || now > end) break
        await new Promise(resolve => setTimeout(resolve, 20))
      }
      for (const [request, since] of begun) if (Date.now() - since > 2_000) slow.add(placeOf(request))
      if (isLeaving && counts.waiting === 0)
        await page.waitForLoadState('load', { timeout: 10_000 }).catch(() => {})
    },
  }
}
