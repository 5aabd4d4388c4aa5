import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { FakeWindow } from '../testing/FakeWindow.ts'
import { MainWindow } from './MainWindow.ts'

const log = { info: () => {}, warn: () => {}, error: () => {} }
const onFailed = vi.fn()
let made: FakeWindow[]

beforeEach(() => {
  made = []
  onFailed.mockClear()
  vi.useFakeTimers()
})
afterEach(() => vi.useRealTimers())

function mainWindow() {
  const main = new MainWindow({
    create: () => {
      const window = new FakeWindow()
      made.push(window)
      return window
    },
    address: () => 'app://velmora/index.html',
    log,
    isQuitting: () => false,
    onClose: () => {},
    draftsKept: async () => true,
    onPainted: () => {},
    onFailed,
  })
  return main
}
const sent = () => made.at(-1)?.pushed.map(({ value }) => value)

test('a place asked for while no page listens is handed over once', () => {
  const main = mainWindow()
  main.navigate({ view: 'now' })
  main.open({ view: 'needs' })
  expect(sent()).toEqual([])
  expect(main.subscribed()).toEqual({ view: 'needs' })
  expect(main.subscribed()).toBeNull()
  main.navigate({ view: 'done' })
  expect(sent()).toEqual([{ type: 'app.navigate', target: { view: 'done' } }])
  main.reload()
  main.navigate({ view: 'home' })
  expect(main.subscribed()).toEqual({ view: 'home' })
})

test('what can wait starts after the page, or at once without one', async () => {
  const main = mainWindow()
  await main.listening()
  main.show()
  let listens = false
  const waiting = main.listening().then(() => (listens = true))
  await Promise.resolve()
  expect(listens).toBe(false)
  main.subscribed()
  await waiting
  await main.listening()
})

test('a crashed page comes back by itself once a minute, and whenever the user opens the window', () => {
  const main = mainWindow()
  main.show()
  const [window] = made
  const crash = () => {
    window?.emit('gone', 'crashed')
    return window?.loaded.length
  }
  expect(crash()).toBe(2)
  expect(crash()).toBe(2)
  main.show()
  expect(window?.loaded).toHaveLength(3)
  main.show()
  expect(window?.loaded).toHaveLength(3)
  vi.advanceTimersByTime(60_000)
  expect(crash()).toBe(4)
  expect(crash()).toBe(4)
  vi.advanceTimersByTime(59_999)
  expect(window?.loaded).toHaveLength(4)
  vi.advanceTimersByTime(1)
  expect(window?.loaded).toHaveLength(5)
})

test('who follows a page can load another one after a crash, which has all of its time again', () => {
  const main = mainWindow()
  main.subscribe((event, reason) => {
    if (event === 'gone' && reason === 'crashed') main.reload()
  })
  main.ensureWindow(true)
  const [window] = made
  for (const loads of [2, 3]) {
    vi.advanceTimersByTime(10_000)
    window?.emit('gone', 'crashed')
    expect(window?.loaded).toHaveLength(loads)
  }
  vi.advanceTimersByTime(14_999)
  expect(onFailed).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(onFailed).toHaveBeenCalledOnce()
})

test('the user is told when there can be no window, at every try', async () => {
  const main = mainWindow()
  const window = main.ensureWindow(true)
  vi.spyOn(window, 'load').mockRejectedValue(new Error('The browser ends as soon as it starts.'))
  main.reload()
  await vi.waitFor(() => expect(onFailed).toHaveBeenCalledOnce(), 10_000)
  main.show()
  await vi.waitFor(() => expect(onFailed).toHaveBeenCalledTimes(2), 10_000)
})

test('a page that loads but draws nothing is reported, and loaded again when the window is wanted', () => {
  const main = mainWindow()
  main.ensureWindow(true)
  vi.advanceTimersByTime(15_000)
  expect(onFailed).toHaveBeenCalledOnce()
  main.show()
  expect(made[0]?.loaded).toHaveLength(2)
  made[0]?.emit('first-paint')
  vi.advanceTimersByTime(15_000)
  expect(onFailed).toHaveBeenCalledOnce()
})

test('a page that hangs keeps nobody from quitting', async () => {
  const main = mainWindow()
  main.show()
  const [window] = made
  if (window) window.page.mayUnload = () => new Promise(() => {})
  const asked = vi.fn()
  void main.mayUnload().then(asked)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(asked).toHaveBeenCalledWith(true)
})

test('a window that is gone is made anew; it shows with its first picture', () => {
  const main = mainWindow()
  main.ensureWindow(true)
  expect(made[0]?.state).toBe('hidden')
  made[0]?.emit('first-paint')
  expect(made[0]?.state).toBe('shown')
  made[0]?.destroy()
  main.ensureWindow(false)
  made[1]?.emit('first-paint')
  expect(made[1]?.state).toBe('hidden')
})
