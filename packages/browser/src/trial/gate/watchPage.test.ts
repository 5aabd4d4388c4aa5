import { beforeEach, expect, test, vi } from 'vitest'
import { keepPatience } from './keepPatience.ts'
import { type PageSaid, watchPage } from './watchPage.ts'

const sent: unknown[] = []
let said: PageSaid[] = []
let press = () => {}
let goOnline = () => {}
let decision: unknown

const opened: unknown[] = []

class Connection {
  readyState = 1
  constructor(url?: string) {
    opened.push(url)
  }
  addEventListener() {}
  send(data: unknown) {
    sent.push(data)
  }
}

class Asked {
  answer = () => {}
  open() {}
  send() {}
  addEventListener(_: string, listener: () => void) {
    this.answer = listener
  }
}

/** A page with an open connection. Whatever is said over it waits, but for signs of life. */
beforeEach(() => {
  vi.useFakeTimers()
  sent.length = 0
  opened.length = 0
  said = []
  decision = { id: 7, decision: 'go' }
  const { setTimeout, setInterval, clearTimeout, clearInterval } = globalThis
  vi.stubGlobal('self', {
    WebSocket: class extends Connection {},
    XMLHttpRequest: class extends Asked {},
    addEventListener: (event: string, listener: () => void) => {
      if (event === 'click') press = listener
      if (event === 'online') goOnline = listener
    },
    navigator: { onLine: false },
    ...{ setTimeout, setInterval, clearTimeout, clearInterval },
  })
  const answer = async (each: PageSaid): Promise<unknown> => {
    said.push(each)
    if (each.kind === 'isFree') return true
    if (each.kind === 'untilPressed') return new Promise(() => {})
    if (each.kind === 'decision') return decision
    return { id: 7, decision: each.kind === 'message' && each.text !== 'ping' ? 'wait' : 'go' }
  }
  watchPage(answer as Parameters<typeof watchPage>[0], keepPatience)
  return () => {
    vi.unstubAllGlobals()
    vi.useRealTimers()
  }
})

declare const self: {
  readonly WebSocket: new (url?: string) => Connection
  readonly XMLHttpRequest: new () => Asked
  readonly setTimeout: typeof setTimeout
  readonly setInterval: typeof setInterval
  readonly clearTimeout: typeof clearTimeout
  readonly clearInterval: typeof clearInterval
}

test('says over a connection what it likes until somebody presses', async () => {
  await vi.advanceTimersByTimeAsync(1)
  const connection = new self.WebSocket()
  connection.send('first')
  expect(sent).toEqual(['first'])
  press()
  connection.send('second')
  connection.send('ping')
  expect(sent).toEqual(['first'])
  await vi.advanceTimersByTimeAsync(1)
  expect(sent).toContain('ping')
})

test('says what a message held when the page sent it', async () => {
  const connection = new self.WebSocket()
  press()
  const bytes = new Uint8Array([0])
  for (const each of [1, 2, 6]) {
    bytes[0] = each
    connection.send(each === 2 ? bytes.buffer : bytes)
  }
  await vi.advanceTimersByTimeAsync(1)
  expect(sent).toEqual([1, 2, 6].map(each => new Uint8Array([each])))
})

test('says nothing over a connection that has closed meanwhile, and tells so', async () => {
  const connection = new self.WebSocket()
  press()
  connection.send('late')
  connection.readyState = 3
  await vi.advanceTimersByTimeAsync(1)
  expect(sent).toEqual([])
  expect(said).toContainEqual({ kind: 'outcome', id: 7, isSent: false })
})

test('opens a connection for a press only once that is decided, and stands for it until then', async () => {
  const place = 'wss://house.example'
  new self.WebSocket(`${place}/news`)
  press()
  const connection = new self.WebSocket(`${place}/relay?on`)
  new self.WebSocket(`${place}/news?again`)
  expect([opened, connection.readyState]).toEqual([[`${place}/news`, `${place}/news?again`], 0])
  await vi.advanceTimersByTimeAsync(1)
  expect([opened.at(-1), connection.readyState]).toEqual([`${place}/relay?on`, 1])
  expect(said).toContainEqual({ kind: 'connection', to: `${place}/relay?on` })
})

test('tells how long it takes to do what was put off', async () => {
  press()
  self.setTimeout(() => {}, 5_000)
  expect(said.at(-1)).toEqual({ kind: 'rests', inMs: [5_000] })
  await vi.advanceTimersByTimeAsync(5_000)
  expect(said.at(-1)).toEqual({ kind: 'rests', inMs: [] })
})

test('tells what is put off through a library that wraps all timers alike, each time', async () => {
  const later = (work: () => void) => {
    const timer = self.setInterval(() => [self.clearInterval(timer), work()], 500)
  }
  const poll = () => later(poll)
  poll()
  await vi.advanceTimersByTimeAsync(5_000)
  for (let time = 0; time < 6; time++) {
    press()
    later(() => {})
    expect(said.at(-1)).toEqual({ kind: 'rests', inMs: [500] })
    await vi.advanceTimersByTimeAsync(3_000)
  }
})

test('tells that it now does what was put off for a minute, or until it is online again', async () => {
  const late = { kind: 'rests', inMs: [2_500] }
  goOnline()
  expect(said).not.toContainEqual(late)
  press()
  self.setTimeout(() => {}, 60_000)
  expect(said).not.toContainEqual(late)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(said).toContainEqual(late)
  said = []
  goOnline()
  goOnline()
  expect(said).toEqual([late])
})

test('tells that it has counted down for a press', async () => {
  press()
  let seconds = 14
  const count = self.setInterval(() => --seconds === 0 && self.clearInterval(count), 1_000)
  await vi.advanceTimersByTimeAsync(13_500)
  expect(said.at(-1)).toEqual({ kind: 'rests', inMs: [] })
  await vi.advanceTimersByTimeAsync(1_000)
  expect(said.at(-1)).toEqual({ kind: 'rests', inMs: [2_500] })
})

test('tells what the page sends because its site answers something that it asked before the press', async () => {
  const ask = () => {
    const asked = new self.XMLHttpRequest()
    asked.open()
    asked.send()
    return asked
  }
  const before = ask()
  await vi.advanceTimersByTimeAsync(200)
  press()
  ask().answer()
  ask()
  expect(said).not.toContainEqual({ kind: 'sendsByClock' })
  await vi.advanceTimersByTimeAsync(1)
  before.answer()
  ask()
  expect(said).toContainEqual({ kind: 'sendsByClock' })
})

test('has the patience that a page has for an answer stand still while the user is asked, and nothing else', async () => {
  let decide = () => {}
  decision = new Promise(resolve => {
    decide = () => resolve({ id: 7, decision: 'go' })
  })
  const over: string[] = []
  const wait = (what: string, ms = 30_000) => self.setTimeout(() => over.push(what), ms)
  const connection = new self.WebSocket()
  press()
  wait('before')
  await vi.advanceTimersByTimeAsync(1_000)
  wait('answer')
  connection.send('late')
  const given = wait('given up by the page')
  wait('soon', 500)
  await vi.advanceTimersByTimeAsync(1_000)
  wait('after')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(over).toEqual(['soon', 'before', 'after'])
  self.clearTimeout(given)
  decide()
  await vi.advanceTimersByTimeAsync(29_000)
  expect(over).toHaveLength(3)
  await vi.advanceTimersByTimeAsync(2_000)
  expect(over.slice(3)).toEqual(['answer'])
})
