import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Desktop, startDesktop } from '../../../../test/support/desktop.ts'
import { PATIENCE } from '../../../../test/support/patience.ts'
import { createDisplay, type Display } from './display.ts'
import { createHotkey } from './hotkey.ts'
import { readScreens } from './screens.ts'

let desktop: Desktop
let ours: Display
let other: Display
beforeAll(async () => {
  desktop = await startDesktop({ screen: '1200x700x24' })
  ours = createDisplay(desktop.display, () => undefined)
  other = createDisplay(desktop.display, () => undefined)
})
afterAll(async () => {
  await ours.close()
  await other.close()
  await desktop.stop()
})

const run = (program: string, ...args: string[]) => promisify(execFile)(program, args, { env: desktop.env })
/** Long enough for a key press to arrive. */
const settle = () => new Promise(resolve => setTimeout(resolve, 200))

test('a registered key is heard once a press, with Num Lock too, until it is released', async () => {
  const hotkey = createHotkey(ours)
  const pressed = vi.fn()
  expect(await hotkey.register('Control+Alt+Escape', pressed)).toBe('ok')
  await run('xdotool', 'key', 'ctrl+alt+Escape')
  await vi.waitFor(() => expect(pressed).toHaveBeenCalledTimes(1), PATIENCE)
  await run('xdotool', 'key', 'Num_Lock', 'ctrl+alt+Escape', 'Num_Lock')
  await vi.waitFor(() => expect(pressed).toHaveBeenCalledTimes(2), PATIENCE)
  await run('xdotool', 'key', 'ctrl+Escape')
  await run('xdotool', 'keydown', 'ctrl+alt+Escape', 'sleep', '1.5', 'keyup', 'ctrl+alt+Escape')
  await settle()
  expect(pressed).toHaveBeenCalledTimes(3)
  hotkey.release('Control+Alt+Escape')
  await run('xdotool', 'key', 'ctrl+alt+Escape')
  await settle()
  expect(pressed).toHaveBeenCalledTimes(3)
})

test('the Enter of the number pad, which the settings record as the other one, works like it', async () => {
  const hotkey = createHotkey(ours)
  const pressed = vi.fn()
  expect(await hotkey.register('Control+Alt+Return', pressed)).toBe('ok')
  await run('xdotool', 'key', 'ctrl+alt+KP_Enter')
  await expect.poll(() => pressed).toHaveBeenCalledTimes(1)
  await run('xdotool', 'key', 'ctrl+alt+Return')
  await expect.poll(() => pressed).toHaveBeenCalledTimes(2)
  hotkey.release('Control+Alt+Return')
  const next = vi.fn()
  expect(await hotkey.register('Control+Alt+Home', next)).toBe('ok')
  await run('xdotool', 'key', 'ctrl+alt+KP_Enter', 'ctrl+alt+Home')
  await expect.poll(() => next).toHaveBeenCalledOnce()
  expect(pressed).toHaveBeenCalledTimes(2)
})

test('says when another program has the key, when it is no key, and when there is no display', async () => {
  const hotkey = createHotkey(ours)
  expect(await createHotkey(other).register('Super+F5', vi.fn())).toBe('ok')
  expect(await hotkey.register('Meta+F5', vi.fn())).toBe('taken')
  expect(await hotkey.register('Hyper+F5', vi.fn())).toBe('invalid')
  expect(await createHotkey(null).register('Super+F6', vi.fn())).toBe('unsupported')
})

test('a key keeps working when the user moves it', async () => {
  const hotkey = createHotkey(ours)
  const pressed = vi.fn()
  expect(await hotkey.register('Control+Alt+Escape', pressed)).toBe('ok')
  await run('setxkbmap', '-option', 'caps:swapescape')
  // The new keyboard reaches the program a moment later.
  await vi.waitFor(async () => {
    await run('xdotool', 'key', 'ctrl+alt+Escape')
    expect(pressed).toHaveBeenCalled()
  }, PATIENCE)
})

test.each([
  // On a German keyboard "Z" is printed on the key that the settings record as "Y".
  { layout: 'de', keys: 'Control+Alt+Y', keycode: 29 },
  { layout: 'gr', keys: 'Control+Alt+S', keycode: 39 },
  { layout: 'fr', keys: 'Control+Alt+1', keycode: 10 },
])(
  'the recorded key works on every keyboard: $keys on the layout $layout',
  async ({ layout, keys, keycode }) => {
    await run('setxkbmap', layout)
    const hotkey = createHotkey(ours)
    const pressed = vi.fn()
    expect(await hotkey.register(keys, pressed)).toBe('ok')
    const [control, alt] = [37, 64]
    await run('xdotool', 'keydown', `${control}`, 'keydown', `${alt}`, 'key', `${keycode}`)
    await run('xdotool', 'keyup', `${alt}`, 'keyup', `${control}`)
    await vi.waitFor(() => expect(pressed).toHaveBeenCalledOnce(), PATIENCE)
    hotkey.release(keys)
  },
)

test('reads the screens', async () => {
  const whole = { x: 0, y: 0, width: 1200, height: 700 }
  expect(await readScreens(ours)).toEqual([
    { id: expect.any(String), primary: true, physical: whole, workArea: whole, scale: 1 },
  ])
  expect(await readScreens(createDisplay(':987', () => undefined))).toEqual([])
})
