import type { holdWork as holdBackWork } from './holdWork.ts'
import type { NoteWaiting } from './keepPatience.ts'

// Runs in each document and worker before its own code does, and gets there as its own source text: it can't use anything from
// outside itself but what it is given, and the page.

/** What it tells the gate, and asks of it. */
export type PageSaid =
  /** Whether nobody has acted on the page yet. */
  | { readonly kind: 'isFree' }
  /** Answered once somebody does. */
  | { readonly kind: 'untilPressed' }
  /** Something is to go out over an open connection, or went out while nobody acted. */
  | {
      readonly kind: 'message'
      readonly text: string
      readonly to: string
      readonly isSent?: true
      /** It is said to a worker of the page's own. */
      readonly isWork?: true
    }
  /** The page's own code works with what its site has in the browser, and leaves that to no worker. */
  | { readonly kind: 'keeps' }
  /** It only opens that. */
  | { readonly kind: 'opensStore' }
  /** Somebody has acted on the page, and it opens a connection to a place of which it had none yet. */
  | { readonly kind: 'connection'; readonly to: string }
  /** What was decided about one that had to wait, and what became of it. */
  | { readonly kind: 'decision'; readonly id: number }
  | { readonly kind: 'outcome'; readonly id: number; readonly isSent: boolean }
  /** The connection of one that waits has closed. */
  | { readonly kind: 'gaveUp'; readonly id: number }
  /** In how many milliseconds each thing is done that the page put off. */
  | { readonly kind: 'rests'; readonly inMs: readonly number[] }
  /** Somebody acts while a timer of the page's own runs. */
  | { readonly kind: 'ticks' }
  /** A timer that was running before the last press now sends something. */
  | { readonly kind: 'sendsByClock' }
  /** The page asks for an address, and doesn't wait for the answer. */
  | { readonly kind: 'unheeded'; readonly url: string }

/** The answers to those, in their order. */
interface PageVoice {
  (said: { readonly kind: 'isFree' }): Promise<boolean>
  (said: Extract<PageSaid, { readonly kind: 'message' | 'connection' | 'decision' }>): Promise<MessageAnswer>
  (said: PageSaid): Promise<unknown>
}

export interface MessageAnswer {
  readonly id: number
  readonly decision: 'go' | 'refuse' | 'wait'
}

type Message = Extract<PageSaid, { readonly kind: 'message' }>

interface Connection {
  /** Browsers don't tell it of connections between people. */
  readonly url?: string
  readonly readyState: number | string
  send(data: unknown): void
  addEventListener(event: string, listener: (event: Event) => void): void
}

type Work = (...given: readonly unknown[]) => void
type SetTimer = (work: Work, ms?: number, ...given: readonly unknown[]) => number

export interface Timers {
  setTimeout: SetTimer
  setInterval: SetTimer
  clearTimeout(timer?: number): void
  clearInterval(timer?: number): void
}

interface Xhr {
  open(...given: readonly unknown[]): void
  send(...given: readonly unknown[]): void
  addEventListener(...given: readonly unknown[]): void
}

declare const self: Timers & {
  fetch?(...given: readonly unknown[]): Promise<unknown>
  readonly Response?: { readonly prototype: Record<'json' | 'text', () => Promise<unknown>> }
  readonly XMLHttpRequest?: { readonly prototype: Xhr }
  readonly navigator?: {
    readonly onLine: boolean
    readonly storage?: { getDirectory(): Promise<{ keys(): AsyncIterator<string> }> }
  }
  readonly indexedDB?: { databases(): Promise<readonly unknown[]> }
  readonly Navigator?: { readonly prototype: { sendBeacon(...given: readonly unknown[]): unknown } }
  readonly WorkerGlobalScope?: { readonly prototype: Timers }
  WebSocket?: { new (...given: readonly unknown[]): Connection; readonly prototype: Connection }
  readonly location?: { readonly href: string }
  readonly document?: { readonly baseURI: string }
  readonly RTCDataChannel?: { readonly prototype: Connection }
  addEventListener(event: string, listener: () => void, isFirst: boolean): void
}

export function watchPage(
  say: PageVoice,
  keepPatience: (timers: Timers) => NoteWaiting,
  holdWork?: typeof holdBackWork,
): void {
  // A worker that hasn't begun yet has them only by what it inherits.
  for (const kind of ['setTimeout', 'setInterval', 'clearTimeout', 'clearInterval'] as const)
    Object.assign(self, { [kind]: self[kind] ?? self.WorkerGlobalScope?.prototype[kind] })
  const noteWaiting = keepPatience(self)
  let pressedAt = 0
  /** A click, and a word that is typed, are several events, and a page may put off something at each. */
  let begunAt = 0
  const oneMs = 100
  let isFree = false
  /** Timers of the page's own, for which nobody pressed. */
  const running = new Set<number>()
  let isTicking = false
  /** What the page does now began before the last press. */
  let isByClock = false
  let isPressedOffline = false
  const notePress = () => {
    const now = Date.now()
    isPressedOffline ||= self.navigator?.onLine === false
    if (now - pressedAt > oneMs) begunAt = now
    pressedAt = now
    isByClock = false
    isFree = false
    if (running.size > 0 && !isTicking) say({ kind: 'ticks' }).catch(() => {})
    isTicking ||= running.size > 0
  }
  const begin = async () => {
    isFree = await say({ kind: 'isFree' })
    await say({ kind: 'untilPressed' })
    notePress()
  }
  begin().catch(() => {})
  for (const event of ['mousedown', 'keydown', 'input', 'click'])
    self.addEventListener(event, notePress, true)

  const bytesOf = (data: unknown) => {
    if (data instanceof ArrayBuffer) return new Uint8Array(data)
    return ArrayBuffer.isView(data)
      ? new Uint8Array(data.buffer, data.byteOffset, data.byteLength)
      : undefined
  }
  const textOf = (data: unknown) => {
    if (typeof data === 'string') return data.slice(0, 50_000)
    return String.fromCharCode(...(bytesOf(data)?.subarray(0, 5_000) ?? []))
  }
  // In their order, but for those that wait for the user.
  let judged: Promise<unknown> = Promise.resolve()
  interface Way {
    readonly isOpen: () => boolean
    readonly whenClosed?: (listener: () => void) => void
    readonly send: () => void
  }
  const decisionOn = (id: number, saidAt: number) => {
    const decided = say({ kind: 'decision', id })
    noteWaiting(saidAt, decided)
    return decided
  }
  const ask = async (said: Message, { isOpen, whenClosed, send }: Way, before: Promise<unknown>) => {
    const saidAt = Date.now()
    const first = say(said)
    await before
    const { id, decision } = await first
    const isWaiting = decision === 'wait'
    const giveUp = () => void say({ kind: 'gaveUp', id }).catch(() => {})
    if (isWaiting && !isOpen()) giveUp()
    else if (isWaiting) whenClosed?.(giveUp)
    const finish = async () => {
      const last = isWaiting ? await decisionOn(id, saidAt) : { decision }
      const isSent = last.decision === 'go' && isOpen()
      if (isSent) send()
      if (isWaiting) await say({ kind: 'outcome', id, isSent })
    }
    finish().catch(() => {})
  }
  const hold = (said: Message, way: Way) => {
    judged = ask(said, way, judged).catch(() => {})
  }
  for (const kind of [self.WebSocket, self.RTCDataChannel]) {
    if (!kind) continue
    const { send } = kind.prototype
    kind.prototype.send = function (this: Connection, data: unknown): void {
      const said = { kind: 'message', text: textOf(data), to: this.url ?? '' } as const
      if (isFree) {
        send.call(this, data)
        say({ ...said, isSent: true }).catch(() => {})
        return
      }
      // Many a page writes its next message into the same bytes.
      const kept = bytesOf(data)?.slice() ?? data
      hold(said, {
        isOpen: () => this.readyState === 1 || this.readyState === 'open',
        whenClosed: listener => this.addEventListener('close', listener),
        send: () => send.call(this, kept),
      })
    }
  }
  /** Where a site has nothing in the browser, its workers keep nothing, and a map or an editor says a lot to them. */
  const hasStore = async () => {
    const files = (await self.navigator?.storage?.getDirectory())?.keys()
    const [databases, first] = await Promise.all([self.indexedDB?.databases(), files?.next()])
    return (databases ?? []).length > 0 || first?.done === false
  }
  let stored: Promise<boolean> | undefined
  const isStored = () => {
    // Some sites may not even ask.
    const looking = stored ?? hasStore().catch(() => false)
    stored = looking
    // It may begin to keep something at any time.
    looking.then(is => {
      if (!is) stored = undefined
    })
    return looking
  }
  let isKept = false
  holdWork?.({
    tell: text => {
      const said = { kind: 'message', text, to: '', isWork: true } as const
      const asked = isStored()
      if (pressedAt === 0) {
        asked.then(async is => void (is && (await say({ ...said, isSent: true })))).catch(() => {})
        return undefined
      }
      // Later, it is the page's own life, of which a film or a game has a lot.
      const isForPress = Date.now() - pressedAt < countedMs
      return send => {
        const before = judged
        const way = { isOpen: () => true, send }
        judged = asked
          .then(is => (is && isForPress ? ask(said, way, before) : before.then(send)))
          .catch(() => {})
      }
    },
    noteKept: () => {
      if (!isKept) say({ kind: 'keeps' }).catch(() => {})
      isKept = true
    },
    noteOpened: () => void say({ kind: 'opensStore' }).catch(() => {}),
  })

  const { WebSocket } = self
  const placeOf = (url: unknown) => String(url).replace(/[?#].*/s, '')
  const known = new Set<string>()
  /** Its address may itself tell the site to do something: until that is decided, another stands for the connection. */
  const standFor = (open: () => Connection, to: string, prototype: object): object => {
    let own: Connection | undefined
    const events = ['open', 'message', 'error', 'close']
    const stand = new EventTarget()
    // An event is heard once only.
    const hear = (event: Event) =>
      stand.dispatchEvent(Reflect.construct(event.constructor, [event.type, event]))
    const kept: Record<string, unknown> = { url: to, readyState: 0, binaryType: 'blob', bufferedAmount: 0 }
    const property = (name: string) => ({
      get: () => (own ? Reflect.get(own, name) : kept[name]),
      set: (value: unknown) => {
        kept[name] = value
        if (own) Reflect.set(own, name, value)
      },
    })
    const end = () => {
      kept.readyState = 3
      for (const name of ['error', 'close']) stand.dispatchEvent(new Event(name))
    }
    Object.setPrototypeOf(stand, prototype)
    for (const name of ['url', 'readyState', 'binaryType', 'bufferedAmount', 'protocol', 'extensions'])
      Object.defineProperty(stand, name, property(name))
    for (const name of events) {
      const listener = `on${name}`
      Object.defineProperty(stand, listener, { value: null, writable: true })
      stand.addEventListener(name, event => Reflect.get(stand, listener)?.call(stand, event))
    }
    const send = (data: unknown) => {
      if (!own) throw new DOMException('The connection is not open yet.', 'InvalidStateError')
      own.send(data)
    }
    const close = (...given: unknown[]) => {
      if (own) Reflect.get(own, 'close').apply(own, given)
      else if (kept.readyState === 0) end()
    }
    Object.defineProperties(stand, { send: { value: send }, close: { value: close } })
    const decide = async () => {
      const saidAt = Date.now()
      const first = await say({ kind: 'connection', to })
      const isWaiting = first.decision === 'wait'
      const { decision } = isWaiting ? await decisionOn(first.id, saidAt) : first
      const isOpened = decision === 'go' && kept.readyState === 0
      if (isWaiting) await say({ kind: 'outcome', id: first.id, isSent: isOpened })
      if (!isOpened) return kept.readyState === 0 ? end() : undefined
      own = open()
      Reflect.set(own, 'binaryType', kept.binaryType)
      for (const name of events) own.addEventListener(name, hear)
    }
    decide().catch(end)
    return stand
  }
  if (WebSocket)
    self.WebSocket = new Proxy(WebSocket, {
      construct: (kind, given, target) => {
        const open = () => Reflect.construct(kind, given, target)
        const place = placeOf(given[0])
        // What a page opens for itself, it opens before anybody presses.
        if (pressedAt === 0 || known.has(place)) {
          known.add(place)
          return open()
        }
        const to = new URL(String(given[0]), self.location?.href).href.replace(/^http/, 'ws')
        return standFor(open, to, target.prototype)
      },
    })
  // Nobody could read what goes out over these. Pages that know them do without.
  for (const kind of ['WebSocketStream', 'WebTransport']) Reflect.deleteProperty(self, kind)

  // Many a page saves only after a moment, or once nobody took it back.
  const [leastMs, mostMs, longestMs, pressMs, countedMs] = [100, 30_000, 120_000, 2_500, 10_000]
  const due = new Map<number, number>()
  const tellRest = () => {
    const inMs = [...due.values()].map(at => Math.max(1, at - Date.now()))
    say({ kind: 'rests', inMs }).catch(() => {})
  }
  /** What the page does again and again by itself, by its time and by where in the page's code it begins. */
  const habits = new Map<string, number>()
  /** Many a library gives the same function of its own to all timers. What called it lies below its many steps. */
  const placeInCode = () => {
    const { stackTraceLimit } = Error
    Error.stackTraceLimit = 50
    const { stack } = new Error('Where is this?')
    Error.stackTraceLimit = stackTraceLimit
    // As a number, since a page that runs for days has many such places.
    let place = 0
    for (const letter of String(stack)) place = (place * 31 + letter.charCodeAt(0)) | 0
    return place
  }
  const note = (habit: string) => habits.set(habit, (habits.get(habit) ?? 0) + 1)
  // Seconds may be counted down before something is sent.
  const isHabit = (habit: string, ms: number) => (habits.get(habit) ?? 0) > (ms < 1_000 ? 3 : 10)
  let isPutOffAgain = false
  const setSoon = self.setTimeout
  /** What is given back notes, once the page goes on, whether somebody has pressed since. */
  const noteNow = () => {
    const setAt = isByClock ? 0 : Date.now()
    return () => {
      if (setAt >= begunAt || Date.now() - pressedAt >= countedMs) return
      isByClock = true
      // By then, it has done all that it does at once.
      setSoon(() => {
        isByClock = false
      })
    }
  }
  const asOfNow = (work: Work): Work => {
    const goOn = noteNow()
    return (...values) => {
      goOn()
      work(...values)
    }
  }
  /** What was put off for longer than a step waits, or until the page is online again, is still done for the press. */
  const beginLate = () => {
    due.set(0, Date.now() + pressMs)
    tellRest()
    setSoon(() => due.delete(0) && tellRest(), pressMs)
  }
  /** Begun by a press: many a page counts down with them, for as long as something can be taken back. */
  const counting = new Set<number>()
  for (const kind of ['setTimeout', 'setInterval'] as const) {
    const set = self[kind]
    self[kind] = (task, ms = 0, ...given) => {
      if (typeof task !== 'function' || ms < leastMs) return set(task, ms, ...given)
      const work = asOfNow(task)
      const isPressed = isPutOffAgain || Date.now() - pressedAt < pressMs
      if (ms > mostMs) {
        // Longer ones end a visit or the like.
        const isForPress = isPressed && kind === 'setTimeout' && ms <= longestMs
        const late: Work = (...values) => {
          beginLate()
          work(...values)
        }
        return set(isForPress ? late : work, ms, ...given)
      }
      const habit = `${ms} ${placeInCode()}`
      if (!isPressed || isPutOffAgain) note(habit)
      if (!isPressed || isHabit(habit, ms)) {
        const own: Work = (...values) => {
          if (kind === 'setTimeout') running.delete(timer)
          work(...values)
        }
        const timer = set(own, ms, ...given)
        running.add(timer)
        return timer
      }
      const run: Work = (...values) => {
        if (counting.has(timer)) note(habit)
        const isOver = kind === 'setTimeout' || isHabit(habit, ms)
        if (isOver && due.delete(timer)) tellRest()
        isPutOffAgain = true
        try {
          work(...values)
        } finally {
          isPutOffAgain = false
        }
        // Many a library ends it after the first time, which only puts something off.
        if (kind === 'setTimeout' || !due.has(timer) || counting.has(timer)) return
        counting.add(timer)
        due.set(timer, pressedAt + countedMs)
        tellRest()
      }
      const timer = set(run, ms, ...given)
      due.set(timer, Date.now() + ms)
      tellRest()
      return timer
    }
  }
  for (const kind of ['clearTimeout', 'clearInterval'] as const) {
    const clear = self[kind]
    self[kind] = timer => {
      if (timer !== undefined && due.delete(timer)) tellRest()
      if (timer !== undefined) running.delete(timer)
      // One that ends by itself has counted down.
      if (timer !== undefined && counting.delete(timer) && isPutOffAgain) beginLate()
      clear(timer)
    }
  }

  const noteOnline = () => {
    if (isPressedOffline) beginLate()
    isPressedOffline = false
  }
  self.addEventListener('online', noteOnline, true)

  const tellClock = () => {
    if (isByClock) say({ kind: 'sendsByClock' }).catch(() => {})
  }
  const { fetch, Response, XMLHttpRequest, Navigator } = self
  const telling = <Given extends unknown[], Result>(send: (...given: Given) => Result) =>
    function (this: unknown, ...given: Given): Result {
      tellClock()
      return send.apply(this, given)
    }
  /** A page may wait for an answer to do something again, and not for a timer. */
  const awaiting = <Given extends unknown[]>(ask: (...given: Given) => Promise<unknown>) =>
    function (this: unknown, ...given: Given): Promise<unknown> {
      const goOn = noteNow()
      const answer = ask.apply(this, given)
      answer.then(goOn, goOn)
      return answer
    }
  const isForPress = () => pressedAt > 0 && Date.now() - pressedAt < countedMs
  /** What the page asks for without waiting for the answer, it doesn't ask to show it. That is told before it goes out. */
  const tellUnheeded = async (asked: unknown, isHeeded: () => boolean) => {
    // By then, the page has done all that it does at once.
    await undefined
    if (isHeeded()) return
    const url = new URL(String(asked), self.document?.baseURI ?? self.location?.href).href
    await say({ kind: 'unheeded', url })
  }
  if (fetch)
    self.fetch = function (this: unknown, ...given: unknown[]) {
      const [to, init] = given
      const part = (of: unknown, name: string) => (of instanceof Object ? Reflect.get(of, name) : undefined)
      const isReading = /^get$/i.test(part(init, 'method') ?? part(to, 'method') ?? 'get')
      let isHeeded = false
      const begin = async () => {
        await tellUnheeded(part(to, 'url') ?? to, () => isHeeded).catch(() => {})
        return await fetch.apply(this, given)
      }
      const send = () => (isReading && isForPress() ? begin() : fetch.apply(this, given))
      const answer = awaiting(telling(send))()
      // Whoever waits for it looks at one of these first.
      for (const name of ['then', 'constructor'] as const) {
        const value = answer[name]
        const get = () => {
          isHeeded = true
          return value
        }
        Object.defineProperty(answer, name, { get, configurable: true })
      }
      return answer
    }
  for (const kind of ['json', 'text'] as const)
    if (Response) Response.prototype[kind] = awaiting(Response.prototype[kind])
  if (XMLHttpRequest) {
    const { prototype } = XMLHttpRequest
    const { open, send } = prototype
    const tellAndSend = telling(send)
    /** For each of them, which may be used again. */
    const goOn = new WeakMap<Xhr, () => void>()
    const asked = new WeakMap<Xhr, readonly unknown[]>()
    const heeded = new WeakSet<Xhr>()
    // Its libraries may have put their own way to listen below this one since.
    const listen = (xhr: Xhr, given: readonly unknown[]) =>
      Reflect.apply(Reflect.get(Object.getPrototypeOf(prototype), 'addEventListener', xhr), xhr, given)
    prototype.addEventListener = function (...given) {
      heeded.add(this)
      listen(this, given)
    }
    prototype.open = function (...given: unknown[]) {
      // Before the page's own listeners.
      if (!goOn.has(this)) listen(this, ['readystatechange', () => goOn.get(this)?.()])
      goOn.set(this, noteNow())
      asked.set(this, given)
      open.apply(this, given)
    }
    prototype.send = function (...given: unknown[]) {
      const [method, url, mayWait = true] = asked.get(this) ?? []
      const listeners = ['onreadystatechange', 'onload', 'onloadend', 'onprogress']
      const isHeeded = () =>
        heeded.has(this) || listeners.some(name => Reflect.get(this, name) instanceof Function)
      const send = () => tellAndSend.apply(this, given)
      if (!mayWait || !/^get$/i.test(String(method)) || !isForPress() || isHeeded()) return send()
      tellUnheeded(url, isHeeded)
        .catch(() => {})
        .then(send)
        // It may have been called off.
        .catch(() => {})
    }
  }
  if (Navigator) Navigator.prototype.sendBeacon = telling(Navigator.prototype.sendBeacon)
}
