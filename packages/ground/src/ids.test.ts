import { afterEach, expect, it, vi } from 'vitest'
import { newId } from './ids.ts'

afterEach(() => vi.useRealTimers())

it('makes identifiers whose text order is their order of creation', () => {
  vi.useFakeTimers({ now: Date.parse('2026-01-01T00:00:00.000Z') })
  const first = newId('task')
  const second = newId('task')
  vi.advanceTimersByTime(1)
  const third = newId('task')
  expect(first).toMatch(/^task_0mjuohs00000[0-9a-f]{12}$/)
  expect(second).toMatch(/^task_0mjuohs00001[0-9a-f]{12}$/)
  expect(third).toMatch(/^task_0mjuohs01000[0-9a-f]{12}$/)
  expect(newId()).toHaveLength(24)
})
