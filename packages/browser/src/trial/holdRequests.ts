import type { SentRequest } from './SentRequest.ts'
import type { PageWatch, watchPage } from './watchPage.ts'

// Runs in the automation server, and gets there as its own source text: it can't use anything from outside itself but what it
// is given, and these types.

/** Stands between a page and its site while a step is tried. */
export interface Hold {
  /** Runs a script that acts on the page, and tells it whether the page wants to send something already. */
  act(script: Act): Promise<void>
  /** Gives what the page wants to send. */
  look(): Promise<readonly SentRequest[]>
  /** Gives that, or nothing once it has come to rest, or this long after the step. */
  settle(patienceMs: number): Promise<readonly SentRequest[]>
  /** Lets out what was told. */
  letOut(): Promise<void>
  /** Lets out everything, and keeps back nothing more. Gives whether the page still wanted any of it. */
  release(): Promise<boolean>
  /** Keeps back nothing more. Gives what still waited, which never goes out. */
  end(): Promise<readonly SentRequest[]>
}

export type Act = (page: TriedPage, isSending: () => Promise<boolean>) => Promise<void>

export async function holdRequests(
  page: TriedPage,
  watch: typeof watchPage,
  mayAct: (url: string, isPart: boolean) => boolean,
): Promise<Hold> {
  const browser = page.context()
  const others = browser.pages().filter(each => each !== page)
  const watches: Handle<PageWatch>[] = []
  let held: readonly Route[] = []
  /** How much of what waits was told: requests, and messages by page. */
  let told = 0
  let toldMessages = new Map<Handle<PageWatch>, number>()
  /** How much of what went out has no answer yet. */
  let unanswered = 0
  let changedAt = 0
  /** When the page was last acted on, or let go on. */
  let actedAt = 0
  /** Nothing is kept back any more. */
  let isOver = false

  const pause = (ms: number) => new Promise<undefined>(resolve => setTimeout(resolve, ms, undefined))
  const isPart = (request: Request) =>
    /^(?:stylesheet|script|image|media|font|texttrack|manifest)$/.test(request.resourceType())
  // A new window has no frame yet.
  const frameOf = (request: Request) => {
    try {
      return request.frame()
    } catch {
      return undefined
    }
  }
  const isWholePage = (route: Route) => {
    const request = route.request()
    return request.isNavigationRequest() && !frameOf(request)?.parentFrame()
  }
  const isToBeJudged = (request: Request) =>
    request.method() !== 'GET' || request.isNavigationRequest() || mayAct(request.url(), isPart(request))
  const letGo = async (route: Route) => {
    const request = route.request()
    const isAwaited = !isPart(request) && !/^(?:eventsource|ping)$/.test(request.resourceType())
    if (isAwaited) unanswered++
    await route.continue().catch(() => {})
    if (!isAwaited) return
    const response = await request.response().catch(() => null)
    if (!request.isNavigationRequest()) await response?.finished().catch(() => {})
    unanswered--
    changedAt = Date.now()
  }
  const hold = (route: Route) => {
    const request = route.request()
    const isOther = others.includes(frameOf(request)?.page())
    if (isOver || isOther) route.continue().catch(() => {})
    else if (isToBeJudged(request)) held = [...held, route]
    else letGo(route)
    if (!isOther) changedAt = Date.now()
  }

  const endWatches = (isSent: boolean) => {
    for (const each of watches) each.evaluate((seen, sends) => seen.end(sends), isSent).catch(() => {})
  }

  // What follows an answer to the page's own question was judged with that answer.
  const endingWith = <Given, Result>(answer: (given: Given) => Result) => {
    return (given: Given) => {
      isOver = true
      endWatches(true)
      return answer(given)
    }
  }
  const noteDialog = (dialog: Dialog) => {
    if (dialog.type() !== 'alert') dialog.accept = endingWith(dialog.accept.bind(dialog))
  }
  const noteChooser = (chooser: FileChooser) => {
    chooser.setFiles = endingWith(chooser.setFiles.bind(chooser))
  }

  // A page that takes itself for offline would soon send it again.
  const refuse = (route: Route) =>
    route.request().isNavigationRequest() ? route.abort('aborted') : route.fulfill({ status: 400 })

  const stop = async (isSent: boolean) => {
    isOver = true
    if (browser.hold === own) browser.hold = undefined
    page.off('dialog', noteDialog)
    page.off('filechooser', noteChooser)
    // What waits when it stops would go out.
    await Promise.allSettled(held.map(refuse))
    held = []
    // A busy page hears of it later.
    await Promise.race([browser.unroute('**/*', hold), pause(1000)])
    endWatches(isSent)
  }

  const listen = async () => {
    // A page that is to give way to another doesn't answer, nor does one that is busy.
    const isLeaving = held.some(route => route.request().isNavigationRequest())
    const looks = (isLeaving ? [] : watches).map(async each => {
      const seen = await each.evaluate(there => there.look(), null).catch(() => undefined)
      return seen ? [{ ...seen, from: each }] : []
    })
    return (await Promise.race([Promise.all(looks), pause(1000)]))?.flat()
  }

  const look = async () => {
    const answers = await listen()
    const seen = answers ?? []
    toldMessages = new Map(seen.map(({ from, messages }) => [from, messages.length]))
    told = held.length
    const requests = held.map(route => route.request())
    const wanted = [
      ...requests.map(request => ({
        method: request.method(),
        url: request.url(),
        kind: request.resourceType(),
        body: (request.postData() ?? '').slice(0, 50_000),
      })),
      ...seen.flatMap(({ messages }) =>
        messages.map(body => ({ method: '', url: '', kind: 'message', body })),
      ),
    ]
    return { wanted, restsIn: answers ? Math.max(0, ...seen.map(each => each.restsIn)) : 1 }
  }

  /** The next step may not come for long, and a page that can send nothing loses its connection, or its sign-in. */
  const endIdle = async () => {
    const isWaiting = held.length > 0 || (await listen())?.some(({ messages }) => messages.length > 0)
    if (!isWaiting && !isOver) await stop(true)
  }

  const sendTold = () =>
    Promise.allSettled(
      [...toldMessages].map(([each, count]) => each.evaluate((seen, sent) => seen.send(sent), count)),
    )

  const letAllGo = async (routes: readonly Route[]) => {
    const isLeft = routes.some(isWholePage)
    // What another page does by itself is nothing that was pressed here.
    if (isLeft) isOver = true
    const answers = Promise.all(routes.map(letGo))
    if (isOver) await Promise.race([answers, pause(5000)])
    if (isLeft) await page.waitForLoadState('load', { timeout: 10_000 }).catch(() => {})
  }

  const own: Hold = {
    act: async script => {
      await script(page, async () => (await look()).wanted.length > 0)
      actedAt = Date.now()
      setTimeout(() => endIdle().catch(() => {}), 10_000)
    },
    look: async () => (await look()).wanted,
    settle: async patienceMs => {
      const end = actedAt + patienceMs
      for (;;) {
        const { wanted, restsIn } = await look()
        if (wanted.length > 0) return wanted
        const now = Date.now()
        // What the page put off may send something a moment after it is done.
        if (restsIn > 0 && now + restsIn < end) changedAt = now
        const isBusy = unanswered > 0 || now - Math.max(actedAt, changedAt) < 300
        if (held.length === 0 && (!isBusy || now > end)) return []
        await pause(50)
      }
    },
    letOut: async () => {
      const [out, later] = [held.slice(0, told), held.slice(told)]
      // Whoever leaves a page may not take along what nobody looked at.
      if (later.length > 0 && out.some(isWholePage)) return
      held = later
      told = 0
      actedAt = Date.now()
      await sendTold()
      await letAllGo(out)
      if (isOver) await stop(false)
    },
    release: async () => {
      const out = held.filter(route => !route.request().failure())
      const isWanted = out.length > 0 || [...toldMessages.values()].some(count => count > 0)
      held = []
      isOver = true
      await sendTold()
      const sent = letAllGo(out)
      await stop(true)
      await sent
      return isWanted
    },
    end: async () => {
      const { wanted } = await look()
      await stop(false)
      return wanted
    },
  }
  page.on('dialog', noteDialog)
  page.on('filechooser', noteChooser)
  await browser.route('**/*', hold)
  const begun = [...page.frames(), ...page.workers()].map(async each => {
    const seen = await each.evaluateHandle(watch)
    if (isOver) await seen.evaluate(there => there.end(true), null)
    else watches.push(seen)
  })
  // A part of the page may never have loaded.
  await Promise.race([Promise.allSettled(begun), pause(1000)])
  return own
}

/** As much of the server's page as is used here. */
interface TriedPage {
  context(): Browser
  frames(): readonly Place[]
  workers(): readonly Place[]
  on(event: 'dialog', listener: (dialog: Dialog) => void): void
  on(event: 'filechooser', listener: (chooser: FileChooser) => void): void
  off(event: 'dialog', listener: (dialog: Dialog) => void): void
  off(event: 'filechooser', listener: (chooser: FileChooser) => void): void
  waitForLoadState(state: string, limit: { readonly timeout: number }): Promise<void>
}

interface Browser {
  hold?: Hold | undefined
  pages(): readonly unknown[]
  route(url: string, handler: (route: Route) => void): Promise<void>
  unroute(url: string, handler: (route: Route) => void): Promise<void>
}

interface Place {
  evaluateHandle<Result>(run: () => Result): Promise<Handle<Result>>
}

interface Handle<Value> {
  evaluate<Given, Result>(run: (value: Value, given: Given) => Result, given: Given): Promise<Result>
}

interface Dialog {
  type(): string
  accept(text?: string): Promise<void>
}

interface FileChooser {
  setFiles(files: unknown): Promise<void>
}

interface Route {
  request(): Request
  continue(): Promise<void>
  abort(reason: string): Promise<void>
  fulfill(answer: { readonly status: number }): Promise<void>
}

interface Request {
  method(): string
  url(): string
  resourceType(): string
  postData(): string | null
  isNavigationRequest(): boolean
  frame(): { parentFrame(): unknown; page(): unknown }
  failure(): unknown
  response(): Promise<{ finished(): Promise<unknown> } | null>
}
