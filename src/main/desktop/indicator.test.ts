import { fileURLToPath } from 'node:url'
import type { Channels, Screen, Sender } from '@velmora/platform'
import { beforeEach, expect, test, vi } from 'vitest'
import { FakeWindow } from '../testing/FakeWindow.ts'
import { ControlIndicator, stripBounds } from './indicator.ts'

const STATE = { title: 'Book a table', shortcut: 'Ctrl+Alt+Esc' }
const SCREEN: Screen = {
  id: '1',
  primary: true,
  physical: { x: 0, y: 0, width: 1600, height: 1000 },
  workArea: { x: 0, y: 30, width: 1600, height: 970 },
  scale: 1,
}
const onStop = vi.fn()
let strip: FakeWindow
let indicator: ControlIndicator
let page: Map<string, Parameters<Channels['answer']>[1]>
let readScreens: () => Promise<readonly Screen[]>

beforeEach(() => {
  onStop.mockClear()
  page = new Map()
  readScreens = async () => [SCREEN]
  const listen: Channels['answer'] = (name, handler) => {
    page.set(name, handler)
    return () => page.delete(name)
  }
  indicator = new ControlIndicator({
    platform: {
      createWindow() {
        strip = new FakeWindow()
        return strip
      },
      channels: { answer: listen, listen },
      screens: () => readScreens(),
      host: { installed: true },
    },
    // Any file that can be read will do.
    paths: { indicatorBridgeScript: fileURLToPath(import.meta.url) },
    log: { info: () => {}, warn: () => {}, error: () => {} },
    onStop,
  })
})
const from = (id: string): Sender => ({ page: id, frame: { address: '', top: true } })

test('the strip names the task, lets clicks through, and takes them when its own page asks', async () => {
  await indicator.show(STATE)
  expect(strip.pushed).toContainEqual({ channel: 'indicator:state', value: STATE })
  expect(indicator.snapshot()).toMatchObject({ visible: true, title: STATE.title, clickThrough: true })

  const interactive = page.get('indicator:interactive')
  interactive?.(from('page-2'), true)
  interactive?.(from('page-1'), 'yes')
  expect(strip.passesClicks).toBe(true)
  interactive?.(from('page-1'), true)
  expect(strip.passesClicks).toBe(false)
  indicator.hide()
  interactive?.(from('page-1'), true)
  expect(strip.passesClicks).toBe(true)
})

test('only its own page stops the task', async () => {
  const stop = page.get('indicator:stop')
  expect(stop?.(from('page-1'))).toBe(false)
  await indicator.show(STATE)
  expect(stop?.(from('page-2'))).toBe(false)
  expect(onStop).not.toHaveBeenCalled()
  expect(stop?.(from('page-1'))).toBe(true)
  expect(onStop).toHaveBeenCalledOnce()
})

test('a task that gives the mouse back at once never shows the strip', async () => {
  const shown = indicator.show(STATE)
  indicator.hide()
  await shown
  expect(strip.state).toBe('hidden')
})

test('a strip that crashed comes back while the task has the mouse', async () => {
  vi.useFakeTimers()
  await indicator.show(STATE)
  const crashed = strip
  crashed.emit('gone', 'crashed')
  crashed.emit('closed')
  await vi.advanceTimersByTimeAsync(1000)
  vi.useRealTimers()
  expect(crashed.state).toBe('destroyed')
  expect(strip.state).toBe('shown')
})

test.each([
  [{ x: 0, y: 30, width: 1600, height: 970 }, 1, { x: 500, y: 40, width: 600, height: 46 }],
  [{ x: 100, y: 0, width: 400, height: 700 }, 1, { x: 116, y: 10, width: 368, height: 46 }],
  [{ x: 0, y: 60, width: 3200, height: 1940 }, 2, { x: 500, y: 40, width: 600, height: 46 }],
])('on %j at scale %d it stands at %j', (workArea, scale, bounds) => {
  expect(stripBounds({ workArea, scale })).toEqual(bounds)
})
