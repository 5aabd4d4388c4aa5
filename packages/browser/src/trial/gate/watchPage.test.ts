import { beforeEach, expect, test, vi } from 'vitest'
import type { PageSaid } from './watchPage.ts'
import { watchPage } from './watchPage.ts'

const sent: unknown[] = []
let said: PageSaid[] = []
let press = () => {}

class Connection {
  readyState = 1
  addEventListener() {}
  send(data: unknown) {
    sent.push(data)
  }
}

/** A page with an open connection. Whatever is said over it waits, but for signs of life. */
beforeEach(() => {
  vi.useFakeTimers()
  sent.length = 0
  said = []
  const { setTimeout, setInterval, clearTimeout, clearInterval } = globalThis
  vi.stubGlobal('self', {
    WebSocket: class extends Connection {},
    addEventListener: (event: string, listener: () => void) => {
      if (event === 'click') press = listener
    },
    ...{ setTimeout, setInterval, clearTimeout, clearInterval },
  })
  const answer = async (each: PageSaid): Promise<unknown> => {
    said.push(each)
    if (each.kind === 'isFree') return true
    if (each.kind === 'untilPressed') return new Promise(() => {})
    if (each.kind === 'decision') return { id: each.id, decision: 'go' }
    return { id: 7, decision: each.kind === 'message' && each.text !== 'ping' ? 'wait' : 'go' }
  }
  watchPage(answer as Parameters<typeof watchPage>[0])
  return () => {
    vi.unstubAllGlobals()
    vi.useRealTimers()
  }
})

declare const self: { readonly WebSocket: new () => Connection; readonly setTimeout: typeof setTimeout }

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
  press()
  const connection = new self.WebSocket()
  const bytes = new Uint8Array([0])
  for (const each of [1, 2, 6]) {
    bytes[0] = each
    connection.send(each === 2 ? bytes.buffer : bytes)
  }
  await vi.advanceTimersByTimeAsync(1)
  expect(sent).toEqual([1, 2, 6].map(each => new Uint8Array([each])))
})

test('says nothing over a connection that has closed meanwhile, and tells so', async () => {
  press()
  const connection = new self.WebSocket()
  connection.send('late')
  connection.readyState = 3
  await vi.advanceTimersByTimeAsync(1)
  expect(sent).toEqual([])
  expect(said).toContainEqual({ kind: 'outcome', id: 7, isSent: false })
})

test('tells how long it takes to do what was put off', async () => {
  press()
  self.setTimeout(() => {}, 5_000)
  expect(said.at(-1)).toEqual({ kind: 'rests', inMs: [5_000] })
  await vi.advanceTimersByTimeAsync(5_000)
  expect(said.at(-1)).toEqual({ kind: 'rests', inMs: [] })
})
