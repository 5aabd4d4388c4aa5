import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AppEvent } from '../../src/shared/bridge/index.ts'
import { type Reading, Reloader, type ReloadRules } from './Reloader.ts'

/** A reader whose answers come when the test says so. */
function start(rules: ReloadRules = {}) {
  const asked: { readonly resolve: (value: string) => void; readonly reject: (error: Error) => void }[] = []
  const shown: Reading<string>[] = []
  let send = (_: AppEvent) => {}
  const read = () => new Promise<string>((resolve, reject) => asked.push({ resolve, reject }))
  const reloader = new Reloader(read, reading => shown.push(reading), rules)
  const stop = reloader.follow({
    onAppEvent: listener => {
      send = listener
      return () => {
        send = () => {}
      }
    },
  })
  return {
    asked,
    shown,
    reloader,
    stop,
    send: (type: 'agents.changed' | 'devices.changed') => send({ type }),
  }
}

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

test('A burst of events is one read, counted from its first', async () => {
  const { asked, send, stop } = start({ on: event => event.type === 'agents.changed', delayMs: 200 })
  send('agents.changed')
  await vi.advanceTimersByTimeAsync(150)
  send('agents.changed')
  send('devices.changed')
  expect(asked).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(50)
  expect(asked).toHaveLength(2)
  send('agents.changed')
  stop()
  await vi.advanceTimersByTimeAsync(1000)
  expect(asked).toHaveLength(2)
})

test('Only answers that are still news are shown', async () => {
  const { asked, shown, reloader, stop } = start()
  reloader.reload()
  asked[1]?.resolve('new')
  await vi.advanceTimersByTimeAsync(0)
  asked[0]?.resolve('old')
  await vi.advanceTimersByTimeAsync(0)
  reloader.reload()
  reloader.take('changed')
  asked[2]?.reject(new Error('Overtaken.'))
  await vi.advanceTimersByTimeAsync(0)
  reloader.reload()
  asked[3]?.reject(new Error('No answer.'))
  await vi.advanceTimersByTimeAsync(0)
  reloader.reload()
  stop()
  asked[4]?.resolve('after closing')
  await vi.advanceTimersByTimeAsync(0)
  expect(shown).toEqual([
    { value: 'new', error: null },
    { value: 'changed', error: null },
    { value: 'changed', error: 'No answer.' },
  ])
})
