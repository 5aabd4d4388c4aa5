import { EventEmitter } from 'node:events'
import { expect, it, vi } from 'vitest'
import { killTree } from './killTree.ts'

it('ends the whole tree on Windows, and ignores that it was gone', () => {
  const platform = vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  const taskkill = new EventEmitter()
  const start = vi.fn(() => taskkill)
  killTree(7, start)
  killTree(undefined, start)
  platform.mockRestore()
  expect(start.mock.calls).toEqual([
    ['taskkill', ['/PID', '7', '/T', '/F'], { windowsHide: true, stdio: 'ignore' }],
  ])
  expect(taskkill.emit('error', new Error('not found'))).toBe(true)
})
