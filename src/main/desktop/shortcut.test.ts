import type { Hotkey } from '@velmora/platform'
import { expect, test, vi } from 'vitest'
import { StopShortcut } from './shortcut.ts'

const TAKEN = 'Control+Alt+T'
const BROKEN = 'Control+Alt+X'

/** A system on which another app has one of the shortcuts, and which fails at another one. */
function setUp(answer?: Awaited<ReturnType<Hotkey['register']>>) {
  const held = new Set<string>()
  const hotkey: Hotkey = {
    async register(keys) {
      if (keys === BROKEN) throw new Error('the display has gone')
      if (answer || keys === TAKEN) return answer ?? 'taken'
      held.add(keys)
      return 'ok'
    },
    release: keys => held.delete(keys),
  }
  const log = { info: vi.fn(), warn: vi.fn(), error: vi.fn() }
  return { held, shortcut: new StopShortcut({ hotkey, onPress: () => undefined, log }) }
}

test('a change that fails raises its reason and keeps the old shortcut working', async () => {
  const { held, shortcut } = setUp()
  await shortcut.apply('Control+Alt+Escape')
  await expect(shortcut.change(TAKEN)).rejects.toThrow(
    'Ctrl+Alt+T is already used by another app. Choose a different stop shortcut.',
  )
  await expect(shortcut.change('Shift+A')).rejects.toThrow('Include Ctrl, Alt or the Windows key')
  await expect(shortcut.change(BROKEN)).rejects.toThrow('cannot register a stop shortcut')
  expect([...held]).toEqual(['Control+Alt+Escape'])
  expect(shortcut.status()).toEqual({ accelerator: 'Control+Alt+Escape', registered: true, error: null })
})

test('changes that overlap leave one shortcut registered, and none at the end', async () => {
  const { held, shortcut } = setUp()
  await Promise.all([
    shortcut.apply('Control+Alt+A'),
    shortcut.change('Control+Alt+B'),
    shortcut.change('Alt+C'),
  ])
  expect([...held]).toEqual(['Alt+C'])
  await shortcut.dispose()
  expect(held.size).toBe(0)
})

test.each([
  ['unsupported', 'Velmora cannot register a stop shortcut on this system.'],
  ['invalid', 'Ctrl+Alt+Esc is not a valid shortcut.'],
] as const)('an %s shortcut is said in the status, not raised, at the start', async (answer, error) => {
  const { shortcut } = setUp(answer)
  const status = { accelerator: 'Control+Alt+Escape', registered: false, error }
  expect(await shortcut.apply('Control+Alt+Escape')).toEqual(status)
})
