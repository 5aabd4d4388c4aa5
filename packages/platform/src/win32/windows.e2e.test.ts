import { execFileSync } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import { describe, expect, test, vi } from 'vitest'
import { PATIENCE } from '../../../../test/support/patience.ts'
import { hasWine, startWindows } from '../../../../test/support/wine.ts'

describe.skipIf(!hasWine)('what Windows offers, under Wine', () => {
  test('secrets, login, screens, windows, keys, tray, notifications, power and the end of the session', async () => {
    const windows = await startWindows()
    try {
      const entry = fileURLToPath(new URL('../testing/onWindows.ts', import.meta.url))
      const program = await windows.runNode(entry)
      const said = (): Record<string, unknown> =>
        Object.fromEntries(program.lines().map(line => JSON.parse(line)))
      const user = (...action: string[]): string =>
        execFileSync('xdotool', action, { env: windows.desktop.env, encoding: 'utf8' })

      await expect.poll(said).toHaveProperty('tray')
      const trayWindow = user('search', '--name', 'Wine System Tray').trim().split('\n')[0] ?? ''
      user('mousemove', '--window', trayWindow, '10', '10', 'click', '1')
      await expect.poll(said).toHaveProperty('tray clicked')
      const toIcon = ['mousemove', '--window', trayWindow, '10', '10']
      const choose = ['click', '3', 'sleep', '1', 'mousemove_relative', '25', '37', 'click', '1']
      await vi.waitFor(
        () => {
          // The menu may open too late for the click.
          if (!('tray menu' in said())) user(...toIcon, ...choose)
          expect(said()).toHaveProperty('tray menu')
        },
        { ...PATIENCE, interval: 2000 },
      )

      await expect.poll(said).toHaveProperty('power')
      expect(await program.ended).toBe('')
      const whole = { x: 0, y: 0, width: 1280, height: 900 }
      expect(said()).toEqual({
        sealed: [true, false, 'sk-Ω'],
        changed: 'refused',
        login: [false, true, false],
        'user folders': ['~\\Desktop', '~\\OneDrive\\Документы', '~\\Downloads'],
        screens: [{ id: '\\\\.\\DISPLAY1', primary: true, physical: whole, workArea: whole, scale: 1 }],
        folder: true,
        'fits the screen': true,
        window: [true, false, true, true],
        strip: { page: [true, true, false, false], passes: true },
        'strip rests': true,
        registered: ['ok', 'taken', 'ok', 'invalid'],
        pressed: ['Control+Alt+Escape', 'Control+Alt+Y'],
        tray: true,
        'tray clicked': true,
        'tray menu': true,
        'notification clicked': true,
        power: ['lock-screen', 'unlock-screen', 'suspend', 'resume'],
      })
    } finally {
      await windows.stop()
    }
  })
})
