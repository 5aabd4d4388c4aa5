import { expect, test, vi } from 'vitest'
import type { Answer, AskedDoor } from './askDoor.ts'
import { holdRequests } from './holdRequests.ts'
import type { DevSession, PausedRequest } from './serverBrowser.ts'

/** A browser that wants to send something, and a door that answers as it is told. */
async function begin(decide: (id: number) => Answer) {
  let pause = (_: PausedRequest) => {}
  const done: string[] = []
  const givenUp = new Set<unknown>(['given up'])
  const session = {
    on: (event: string, listener: typeof pause) => {
      if (event === 'Fetch.requestPaused') pause = listener
    },
    send: async (command: string, { requestId, responseCode, body }: Record<string, unknown> = {}) => {
      if (givenUp.has(requestId)) throw new Error('Invalid InterceptionId')
      if (command === 'Fetch.getResponseBody') return { body: 'Booked', base64Encoded: false }
      if (requestId) done.push([command.slice(6), requestId, responseCode, body].filter(Boolean).join(' '))
      return undefined
    },
  }
  let count = 0
  const told: object[] = []
  const door: AskedDoor = {
    countsOf: () => ({ unjudged: 0, waiting: 0, changedAt: 0, quiet: new Set() }),
    tell: async <Told>(said: object) => void told.push(said) as Told,
    ask: async () => ({ id: ++count, decision: 'wait' }),
    decisionOn: async id => decide(id),
    giveUp: () => {},
  }
  const tabs = {
    claim: async () => '',
    ownerOf: () => undefined,
    tell: async () => {},
    told: async () => {},
    notePress: async () => () => {},
    originOf: async () => ({ pages: [] }),
    originOfPage: async () => ({ pages: [] }),
    isPart: () => false,
  }
  const mayAct = (url: string) => url.includes('delete')
  const resender = { send: async () => undefined, take: () => undefined }
  const signIns = { watch: () => () => {}, look: async () => {} }
  await holdRequests(session as unknown as DevSession, door, tabs, resender, signIns, {
    mayAct,
    mayTell: () => false,
    takeClock: () => false,
    isUnheeded: () => false,
  })
  const want = (requestId: string, method: string, url: string, more: Partial<PausedRequest> = {}) =>
    pause({ requestId, frameId: '', resourceType: 'XHR', request: { method, url, headers: {} }, ...more })
  return { done, told, want, givenUp }
}

test('holds what may do something, and nothing that a site leads to or the browser asks by itself', async () => {
  const { done, want } = await begin(() => ({ decision: 'refuse' }))
  want('1', 'GET', '/list')
  want('2', 'OPTIONS', '/book')
  want('3', 'GET', '/thanks', { resourceType: 'Document', redirectedRequestId: '0' })
  want('4', 'GET', '/delete/7')
  want('5', 'POST', '/book')
  want('6', 'GET', '/pay', { resourceType: 'Document' })
  await vi.waitFor(() => expect(done).toHaveLength(6))
  expect(done.toSorted()).toEqual([
    'continueRequest 1',
    'continueRequest 2',
    'continueRequest 3',
    'failRequest 6',
    'fulfillRequest 4 400',
    'fulfillRequest 5 400',
  ])
})

test('gives the answer to one request to all that asked the same', async () => {
  const { done, told, want } = await begin(id => ({ decision: 'go', ...(id === 2 && { sharedBy: 1 }) }))
  want('1', 'POST', '/book')
  await vi.waitFor(() => expect(told).toEqual([{ kind: 'outcome', id: 1, isSent: true }]))
  want('2', 'POST', '/book')
  want('1', 'POST', '/book', { responseStatusCode: 200 })
  await vi.waitFor(() => expect(done).toContain(`fulfillRequest 2 200 ${btoa('Booked')}`))
  want('given up', 'POST', '/book')
  await vi.waitFor(() => expect(told).toContainEqual({ kind: 'outcome', id: 3, isSent: false }))
})

test('tells at the next try that a page stopped waiting just as its answer came', async () => {
  const { told, want, givenUp } = await begin(() => ({ decision: 'go' }))
  want('1', 'POST', '/book')
  await vi.waitFor(() => expect(told).toHaveLength(1))
  givenUp.add('1')
  want('1', 'POST', '/book', { responseStatusCode: 200 })
  want('2', 'POST', '/book')
  await vi.waitFor(() => expect(told).toContainEqual({ kind: 'gaveUp', id: 1 }))
})
