// Runs in the page, and gets there as its own source text: it can't use anything from outside itself but the page.

/** What a page does beside sending requests. */
export interface PageWatch {
  look(): {
    /** What it says over open connections, which waits. */
    readonly messages: readonly string[]
    /** In how many milliseconds the last is done of what it put off; 0 when nothing is. */
    readonly restsIn: number
  }
  /** Sends the first of the messages that wait. */
  send(count: number): void
  /** Keeps back nothing more. What still waits is sent, or never. */
  end(isSent: boolean): void
}

interface Connection {
  send(data: unknown): void
}

type Work = (...given: readonly unknown[]) => void
type SetTimer = (work: Work, ms?: number, ...given: readonly unknown[]) => number

declare const self: {
  readonly WebSocket?: { readonly prototype: Connection }
  readonly RTCDataChannel?: { readonly prototype: Connection }
  addEventListener(event: string, listener: () => void, isFirst: boolean): void
  removeEventListener(event: string, listener: () => void, isFirst: boolean): void
  setTimeout: SetTimer
  setInterval: SetTimer
  clearTimeout(timer?: number): void
  clearInterval(timer?: number): void
}

export function watchPage(): PageWatch {
  const hands = ['mousedown', 'keydown']
  let pressedAt = Date.now()
  const notePress = () => {
    pressedAt = Date.now()
  }
  for (const event of hands) self.addEventListener(event, notePress, true)
  let isOver = false
  let waiting: { readonly text: string; send(): void }[] = []
  const connections = [self.WebSocket, self.RTCDataChannel].flatMap(each => each?.prototype ?? [])
  const sends = connections.map(connection => {
    const { send } = connection
    const hold = function (this: Connection, data: unknown): void {
      if (isOver) send.call(this, data)
      else waiting.push({ text: typeof data === 'string' ? data : '', send: () => send.call(this, data) })
    }
    connection.send = hold
    return () => {
      if (connection.send === hold) connection.send = send
    }
  })

  // Many a page saves only after a moment, or once nobody took it back.
  const [leastMs, mostMs, pressMs] = [100, 10_000, 2_500]
  const due = new Map<number, number>()
  let isPutOffAgain = false
  const follow = (kind: 'setTimeout' | 'setInterval') => {
    const set = self[kind]
    const note: SetTimer = (work, ms = 0, ...given) => {
      const isPressed = isPutOffAgain || Date.now() - pressedAt < pressMs
      if (isOver || typeof work !== 'function' || !isPressed || ms < leastMs || ms > mostMs)
        return set(work, ms, ...given)
      const run: Work = (...values) => {
        if (kind === 'setTimeout') due.delete(timer)
        isPutOffAgain = true
        try {
          work(...values)
        } finally {
          isPutOffAgain = false
        }
      }
      const timer = set(run, ms, ...given)
      due.set(timer, kind === 'setTimeout' ? Date.now() + ms : pressedAt + mostMs)
      return timer
    }
    self[kind] = note
    return () => {
      if (self[kind] === note) self[kind] = set
    }
  }
  const forget = (kind: 'clearTimeout' | 'clearInterval') => {
    const clear = self[kind]
    const note = (timer?: number) => {
      if (timer !== undefined) due.delete(timer)
      clear(timer)
    }
    self[kind] = note
    return () => {
      if (self[kind] === note) self[kind] = clear
    }
  }
  const ends = [
    ...sends,
    follow('setTimeout'),
    follow('setInterval'),
    forget('clearTimeout'),
    forget('clearInterval'),
  ]
  return {
    look: () => ({
      messages: waiting.map(({ text }) => text),
      restsIn: due.size > 0 ? Math.max(1, Math.max(...due.values()) - Date.now()) : 0,
    }),
    send: count => {
      for (const each of waiting.splice(0, count)) each.send()
    },
    end: isSent => {
      isOver = true
      for (const event of hands) self.removeEventListener(event, notePress, true)
      for (const each of ends) each()
      if (isSent) for (const each of waiting) each.send()
      waiting = []
    },
  }
}
