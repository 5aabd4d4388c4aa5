import type { SentRequest } from './SentRequest.ts'

// They run in the automation server, and get there as their own source text: none can use anything from outside itself but
// what it is given, and these types.

/** As much of the server's page as is used here. */
interface TriedPage {
  context(): { trial?: Trial | undefined } & Routes
  frames(): readonly Frame[]
  on(event: string, listener: () => void): void
  off(event: string, listener: () => void): void
  waitForLoadState(state: string, limit: { readonly timeout: number }): Promise<void>
}

interface Routes {
  route(url: string, handler: (route: Route) => void): Promise<void>
  unroute(url: string, handler: (route: Route) => void): Promise<void>
}

interface Frame {
  evaluateHandle<Result>(run: () => Result): Promise<PageHandle<Result>>
}

interface PageHandle<Value> {
  evaluate<Given, Result>(run: (value: Value, given: Given) => Result, given: Given): Promise<Result>
}

interface Route {
  request(): Request
  continue(): Promise<void>
  abort(reason: string): Promise<void>
}

interface Request {
  method(): string
  url(): string
  resourceType(): string
  postData(): string | null
  isNavigationRequest(): boolean
  frame(): { parentFrame(): unknown }
  failure(): unknown
  response(): Promise<{ finished(): Promise<unknown> } | null>
}

/** What stands between a page and its site while a step is tried. */
interface Trial {
  /** What waits until somebody knows what it is. */
  held: readonly Route[]
  /** How much of that was told. */
  told: number
  /** What the page says over connections that are open already, which waits, too. */
  readonly messages: readonly PageHandle<Messages>[]
  /** How much of what went out has no answer yet. */
  unanswered: number
  changedAt: number
  /** The step is over, and what only reads may go its way. */
  isOver: boolean
  /** So may everything. */
  isOpen: boolean
  stop(): Promise<void>
}

interface Messages {
  /** Gives what waits. */
  look(): readonly string[]
  /** Sends what was looked at. */
  sendSeen(): void
  /** Keeps back nothing more. What still waits is sent, or never. */
  end(isSent: boolean): void
}

interface Connection {
  send(data: unknown): void
}

declare const WebSocket: { readonly prototype: Connection }
declare const RTCDataChannel: { readonly prototype: Connection }

/** What these scripts fail with when the page wants to send something, followed by what that is. */
export const WANTS = 'The page wants to send this: '

/** What they fail with when nothing waits any more. */
export const NOTHING = 'The page wants to send nothing.'

/**
 * Runs a script that acts on the page, and lets the page fetch nothing meanwhile but parts of itself. What would act more
 * than once can ask whether the page wants to send something already.
 */
export function tryScript(act: string): string {
  return `async page => {
    const trial = await (${begin})(page)
    await (${act})(page, async () => (await (${list})(trial)).length > 0)
    await (${settle})(page, ${list}, ${JSON.stringify(WANTS)})
  }`
}

/** Lets out what waits, and goes on with the trial. */
export const GO_ON = `async page => {
  await (${letOut})(page, false)
  await (${settle})(page, ${list}, ${JSON.stringify(WANTS)})
}`

/** Lets out what waits, and from then on everything. */
export const RELEASE = `async page => {
  if (!(await (${letOut})(page, true))) throw new Error(${JSON.stringify(NOTHING)})
}`

/** Ends the trial: what still waits never goes out. Fails with that. */
export const END = `async page => {
  const wanted = await (${end})(page, ${list})
  throw new Error(wanted.length > 0 ? ${JSON.stringify(WANTS)} + JSON.stringify(wanted) : ${JSON.stringify(NOTHING)})
}`

async function begin(page: TriedPage): Promise<Trial> {
  const browser = page.context()
  const isPart = /^(?:stylesheet|script|image|media|font|texttrack|manifest)$/
  // What follows an answer to the page's own question is judged with that answer.
  const noteQuestion = () => {
    trial.isOpen = true
  }
  const questions = ['dialog', 'filechooser']
  const hold = (route: Route) => {
    const request = route.request()
    const isGet = request.method() === 'GET'
    if (trial.isOpen || (isGet && (trial.isOver || isPart.test(request.resourceType())))) {
      route.continue().catch(() => {})
      return
    }
    trial.held = [...trial.held, route]
    trial.changedAt = Date.now()
  }
  const holdMessages = (): Messages => {
    let waiting: { readonly text: string; send(): void }[] = []
    let seen = 0
    const ends = [WebSocket, RTCDataChannel].map(({ prototype }) => {
      const { send } = prototype
      prototype.send = function (data) {
        waiting.push({ text: typeof data === 'string' ? data : '', send: () => send.call(this, data) })
      }
      return () => {
        prototype.send = send
      }
    })
    return {
      look: () => {
        seen = waiting.length
        return waiting.map(({ text }) => text)
      },
      sendSeen: () => {
        for (const each of waiting.splice(0, seen)) each.send()
        seen = 0
      },
      end: isSent => {
        for (const each of ends) each()
        if (isSent) for (const each of waiting) each.send()
        waiting = []
      },
    }
  }
  const trial: Trial = {
    held: [],
    told: 0,
    messages: [],
    unanswered: 0,
    changedAt: Date.now(),
    isOver: false,
    isOpen: false,
    stop: async () => {
      for (const event of questions) page.off(event, noteQuestion)
      await browser.unroute('**/*', hold)
    },
  }
  for (const event of questions) page.on(event, noteQuestion)
  await browser.route('**/*', hold)
  const handles = await Promise.allSettled(page.frames().map(frame => frame.evaluateHandle(holdMessages)))
  const messages = handles.flatMap(each => (each.status === 'fulfilled' ? [each.value] : []))
  browser.trial = Object.assign(trial, { messages })
  return browser.trial
}

async function list(trial: Trial): Promise<readonly SentRequest[]> {
  const requests = trial.held.map(route => route.request())
  trial.told = requests.length
  // A page that is to give way to another doesn't answer.
  const asked = requests.some(request => request.isNavigationRequest()) ? [] : trial.messages
  const said = Promise.all(
    asked.map(each => each.evaluate(messages => messages.look(), null).catch(() => [])),
  )
  // Nor does one that is busy.
  const late = new Promise<readonly string[][]>(resolve => setTimeout(() => resolve([]), 1000))
  return [
    ...requests.map(request => ({
      method: request.method(),
      url: request.url(),
      kind: request.resourceType(),
      body: (request.postData() ?? '').slice(0, 50_000),
    })),
    ...(await Promise.race([said, late]))
      .flat()
      .map(body => ({ method: '', url: '', kind: 'message', body })),
  ]
}

/** Ends once the page has come to rest, and fails as soon as it wants to send something. */
async function settle(page: TriedPage, find: typeof list, wants: string): Promise<void> {
  const { trial } = page.context()
  if (!trial) return
  const begunAt = Date.now()
  const isAtRest = () => {
    const now = Date.now()
    const isQuiet = now - Math.max(begunAt, trial.changedAt) > 300
    return isQuiet && (trial.unanswered === 0 || now - begunAt > 3000)
  }
  do {
    await new Promise(resolve => setTimeout(resolve, 50))
    const wanted = await find(trial)
    if (wanted.length > 0) throw new Error(wants + JSON.stringify(wanted))
  } while (!isAtRest())
  trial.isOver = true
}

/** Gives whether the page still wanted to send what waited. */
async function letOut(page: TriedPage, isLast: boolean): Promise<boolean> {
  const browser = page.context()
  const { trial } = browser
  if (!trial) return false
  const count = isLast ? trial.held.length : trial.told
  const held = trial.held.slice(0, count)
  trial.held = trial.held.slice(count)
  const requests = held.map(route => route.request())
  const isWanted = requests.every(request => !request.failure())
  // A new window has no frame yet.
  const isWholePage = (request: Request) => {
    try {
      return request.isNavigationRequest() && request.frame().parentFrame() === null
    } catch {
      return true
    }
  }
  const leaves = requests.some(isWholePage)
  const answers = requests.map(async request => {
    trial.unanswered++
    const response = await request.response().catch(() => null)
    if (!request.isNavigationRequest()) await response?.finished().catch(() => {})
    trial.unanswered--
    trial.changedAt = Date.now()
  })
  // What another page does by itself is nothing that was pressed here.
  const isEnd = isLast || leaves
  if (isEnd) {
    browser.trial = undefined
    trial.isOpen = true
  }
  await Promise.allSettled([
    ...held.map(route => route.continue()),
    ...trial.messages.map(each => each.evaluate(messages => messages.sendSeen(), null)),
  ])
  if (isEnd) {
    await trial.stop()
    for (const each of trial.messages)
      each.evaluate((messages, isSent) => messages.end(isSent), isLast).catch(() => {})
    await Promise.race([Promise.all(answers), new Promise(resolve => setTimeout(resolve, 5000))])
  }
  if (leaves) await page.waitForLoadState('load', { timeout: 10_000 }).catch(() => {})
  return isWanted
}

/** Gives what never went out. */
async function end(page: TriedPage, find: typeof list): Promise<readonly SentRequest[]> {
  const browser = page.context()
  const { trial } = browser
  if (!trial) return []
  browser.trial = undefined
  const wanted = await find(trial)
  // What waited when it stops would go out.
  await Promise.allSettled(trial.held.map(route => route.abort('aborted')))
  await trial.stop()
  for (const each of trial.messages) each.evaluate(messages => messages.end(false), null).catch(() => {})
  return wanted
}
