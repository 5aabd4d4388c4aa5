import type { AskedDoor } from './askDoor.ts'
import type { Tabs } from './followTabs.ts'
import type { GatedBrowser, GatedPage, SeenRequest } from './serverBrowser.ts'

// Runs in the automation server, and gets there as its own source text: it can't use anything from outside itself but what it
// is given, and these types.

export interface Rest {
  /** What is left undone from before is no concern of a page's next press. */
  begin(page: GatedPage): void
  /** A frame of a task's page has put something off, for so many milliseconds each. */
  notePutOff(page: GatedPage, frame: object, owner: string | undefined, inMs: readonly number[]): void
  /** Somebody acts on a task's page while a timer of its own runs. */
  noteClock(owner: string | undefined): void
  /**
   * Waits until the pages of a task have done all that, or something waits for the user. What was typed, some pages save only
   * when their clock says so.
   */
  until(page: GatedPage, patienceMs: number, isTyped?: boolean): Promise<void>
}

interface Busy {
  readonly page: GatedPage | undefined
  readonly owner: string | undefined
}

/** Knows when pages have come to rest. What those of another task do is no concern of a press. */
export function awaitRest(browser: GatedBrowser, { countsOf }: AskedDoor, tabs: Pick<Tabs, 'ownerOf'>): Rest {
  /** How long nothing may happen before a page counts as done, on a computer that has nothing else to do. */
  const leastQuietMs = 250
  const begun = new Map<SeenRequest, Busy & { readonly since: number }>()
  /** Their sites answer only once there is something new. */
  const slow = new Set<string>()
  const placeOf = (request: SeenRequest) => request.url().split('?')[0] ?? ''
  /** A new window has no frame yet, and a service worker never has one. */
  const frameOf = (request: SeenRequest) => {
    try {
      return request.frame()
    } catch {
      return undefined
    }
  }
  const leaving = new Set<string | undefined>()
  const putOff = new Map<object, Busy & { readonly until: readonly number[] }>()
  /** The pages with a clock of their own, and the addresses where it saves nothing that is typed. */
  const clocks = new Set<string | undefined>()
  const idle = new Set<string>()
  browser.on('request', request => {
    const frame = frameOf(request)
    const page = frame?.page()
    const owner = page && tabs.ownerOf(page)
    if (request.isNavigationRequest() && frame && !frame.parentFrame()) leaving.add(owner)
    // A button may have its code loaded first.
    if (!/^(?:document|script|xhr|fetch)$/.test(request.resourceType()) || slow.has(placeOf(request))) return
    begun.set(request, { since: Date.now(), page, owner })
    countsOf(owner).changedAt = Date.now()
  })
  const noteEnd = (request: SeenRequest) => {
    const known = begun.get(request)
    if (known === undefined) return
    begun.delete(request)
    countsOf(known.owner).changedAt = Date.now()
    if (Date.now() - known.since > 2_000) slow.add(placeOf(request))
  }
  browser.on('requestfinished', noteEnd)
  browser.on('requestfailed', noteEnd)
  /** A page that closes has nothing more to do, and doesn't tell of it. */
  const watch = (page: GatedPage) =>
    page.on('close', () => {
      for (const [request, known] of begun) if (known.page === page) begun.delete(request)
      for (const [frame, known] of putOff) if (known.page === page) putOff.delete(frame)
    })
  browser.on('page', watch)
  for (const page of browser.pages()) watch(page)
  const isOf = (page: GatedPage) => {
    const own = tabs.ownerOf(page)
    // Nobody knows yet whose it is.
    return ({ owner }: { readonly owner: string | undefined }) => owner === own || owner === undefined
  }
  return {
    begin: page => {
      const isOwn = isOf(page)
      for (const [request, known] of begun) if (isOwn(known)) begun.delete(request)
      for (const [frame, known] of putOff) if (isOwn(known)) putOff.delete(frame)
      leaving.delete(tabs.ownerOf(page))
      countsOf(tabs.ownerOf(page)).changedAt = Date.now()
    },
    noteClock: owner => void clocks.add(owner),
    notePutOff: (page, frame, owner, inMs) => {
      putOff.set(frame, { until: inMs.map(ms => Date.now() + ms), page, owner })
      countsOf(owner).changedAt = Date.now()
    },
    until: async (page, patienceMs, isTyped) => {
      const counts = countsOf(tabs.ownerOf(page))
      const untraced = countsOf(undefined)
      const begin = Date.now()
      const end = begin + patienceMs
      const late = new Promise(resolve => setTimeout(resolve, 1_000))
      // A busy page may not have heard of the press yet, and one that gives way to another doesn't answer.
      await Promise.race([page.evaluate(() => 0).catch(() => {}), late])
      const quietMs = leastQuietMs + 4 * (Date.now() - begin)
      const isOwn = isOf(page)
      const ownBegun = () =>
        [...begun].filter(([request, known]) => isOwn(known) && !counts.quiet.has(request.url()))
      while (counts.waiting === 0 || counts.unjudged > 0) {
        const unjudged = counts.unjudged + untraced.unjudged
        const changedAt = Math.max(counts.changedAt, untraced.changedAt)
        const now = Date.now()
        const isPuttingOff = [...putOff.values()]
          .filter(isOwn)
          .some(({ until }) => until.some(at => now < at + quietMs && at < end))
        const isBusy = unjudged + ownBegun().length > 0 || isPuttingOff || now - changedAt < quietMs
        // What has been sent by then is still judged.
        if (!isBusy || now > (unjudged > 0 ? end + 1_000 : end)) break
        await new Promise(resolve => setTimeout(resolve, 20))
      }
      const place = page.url().split('?')[0] ?? ''
      if (isTyped && clocks.has(tabs.ownerOf(page)) && !idle.has(place)) {
        while (counts.waiting === 0 && Date.now() < end) await new Promise(resolve => setTimeout(resolve, 20))
        if (counts.waiting === 0) idle.add(place)
      }
      for (const [request, { since }] of ownBegun())
        if (Date.now() - since > 2_000) slow.add(placeOf(request))
      if (leaving.has(tabs.ownerOf(page)) && counts.waiting === 0)
        await page.waitForLoadState('load', { timeout: 10_000 }).catch(() => {})
    },
  }
}
