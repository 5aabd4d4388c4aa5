import type { PageHost } from '@velmora/platform'
import { beforeAll, expect, test, vi } from 'vitest'
import type { VelmoraBridge } from '../shared/bridge/index.ts'
import type { IndicatorBridge } from '../shared/indicator.ts'

declare const velmora: VelmoraBridge
declare const indicator: IndicatorBridge

/** Stands for the main process. */
const listeners = new Set<(value: unknown) => void>()
const host = {
  request: vi.fn<PageHost['request']>(),
  send: vi.fn<PageHost['send']>(),
  on: vi.fn<PageHost['on']>((_, listener) => {
    listeners.add(listener)
    return () => listeners.delete(listener)
  }),
}
function push(value: unknown) {
  for (const listener of listeners) listener(value)
}

const document = new EventTarget()

beforeAll(async () => {
  vi.stubGlobal('host', host)
  vi.stubGlobal('document', document)
  await import('./page.ts')
  await import('./indicator.ts')
})

test('what the page asks first is answered before its own code is there, once, and no event gets lost', async () => {
  host.request.mockResolvedValue({ ok: true, value: 'early' })
  document.dispatchEvent(new Event('readystatechange'))
  push('meanwhile')
  host.request.mockResolvedValue({ ok: true, value: 'late' })

  const events: unknown[] = []
  const off = velmora.onEvent(event => events.push(event))
  expect(events).toEqual(['meanwhile'])
  off()
  expect(await velmora.listTasks({ limit: 300 })).toBe('early')
  expect(await velmora.listTasks({ limit: 300 })).toBe('late')
  document.dispatchEvent(new Event('DOMContentLoaded'))
  expect(await velmora.getSettings()).toBe('late')
})

test('a request passes exactly the arguments that its method declares', async () => {
  host.request.mockResolvedValue({ ok: true, value: 7 })
  const careless = velmora.isAutomationEnabled as (...args: unknown[]) => Promise<unknown>
  expect(await careless(false)).toBe(7)
  expect(host.request).toHaveBeenLastCalledWith('velmora:isAutomationEnabled', [])
  await velmora.decideApproval('apr_1', 'reject')
  expect(host.request).toHaveBeenLastCalledWith('velmora:decideApproval', ['apr_1', 'reject', undefined])
})

test.each([
  [{ ok: false, error: 'The request is empty.' }, 'The request is empty.'],
  [undefined, 'Velmora did not answer. Try again.'],
  [{ value: 1 }, 'Velmora did not answer. Try again.'],
])('the answer %j rejects with %j', async (answer, message) => {
  host.request.mockResolvedValue(answer)
  await expect(velmora.getAppInfo()).rejects.toThrow(new Error(message))
})

test('each subscription gets every event until it is removed', () => {
  const first = vi.fn()
  const second = vi.fn()
  const off = velmora.onEvent(first)
  velmora.onEvent(second)
  push('one')
  off()
  push('two')
  expect(first.mock.calls).toEqual([['one']])
  expect(second.mock.calls).toEqual([['one'], ['two']])
})

test('the indicator can stop its task and ask for clicks, and nothing else', async () => {
  host.request.mockResolvedValue(false)
  await expect(indicator.stop()).resolves.toBeUndefined()
  const setInteractive = indicator.setInteractive as (value: unknown) => void
  setInteractive('yes')
  setInteractive(true)
  expect(host.send.mock.calls).toEqual([
    ['indicator:interactive', [false]],
    ['indicator:interactive', [true]],
  ])
  expect(Object.keys(indicator)).toEqual(['stop', 'setInteractive', 'onState'])
})
