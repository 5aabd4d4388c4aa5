import { realpath } from 'node:fs/promises'
import { afterEach, expect, it, vi } from 'vitest'
import { testTool } from '../../testing/testTools.ts'
import { call } from '../testing/openEngine.ts'
import { testEngine } from '../testing/testEngine.ts'

vi.mock('node:fs/promises', { spy: true })
afterEach(() => vi.restoreAllMocks())

it('looks at nothing on the network of Windows while the user decides on it', async () => {
  const paths = ['\\\\server\\share\\a.txt', '\\\\?\\UNC\\server\\share\\a.txt', 'C:\\a.txt']
  const targets = paths.map(value => ({ kind: 'path', value }) as const)
  const { engine } = await testEngine({
    script: [call('read')],
    tools: [testTool('read', { action: { targets } })],
  })
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  engine.createTask({ intent: 'Read them' })
  await engine.idle()
  const lookedAt = () => vi.mocked(realpath).mock.calls.map(([path]) => String(path))
  await expect.poll(lookedAt).toContain('C:\\a.txt')
  expect(lookedAt().filter(path => path.startsWith('\\\\'))).toEqual([])
})
