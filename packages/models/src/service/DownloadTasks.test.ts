import { DownloadError } from '@velmora/download'
import { expect, onTestFinished, test, vi } from 'vitest'
import { DownloadTasks } from './DownloadTasks.ts'

test.for([
  ['offline', 2],
  ['http_404', 1],
] as const)('After "%s", attempts without any press: %i', async ([code, attempts]) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const log = { info: () => {}, warn: () => {}, error: () => {} }
  const tasks = new DownloadTasks({ log, changed: () => {}, ended: async () => {} })
  const work = vi.fn(async () => {
    if (work.mock.calls.length === 1) throw new DownloadError(code, 'It failed.')
  })
  tasks.add({ key: 'a', kind: 'model', modelId: 'a', variantId: 'a', label: 'A', total: 1 }, work)
  await vi.runAllTimersAsync()
  expect(work).toHaveBeenCalledTimes(attempts)
})
