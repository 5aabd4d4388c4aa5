import type { Tray, TrayItem } from '@velmora/platform'
import { expect, test, vi } from 'vitest'
import { type HostStatus, statusLine, TrayController, trayState } from './tray.ts'

test.each<[HostStatus, string, string]>([
  [{ automationEnabled: false, running: 3, needsYou: 1 }, 'Automation off', 'off'],
  [{ automationEnabled: true, running: 2, needsYou: 1 }, 'Running 2 · Needs you 1', 'attention'],
  [{ automationEnabled: true, running: 2, needsYou: 0 }, 'Running 2', 'running'],
  [{ automationEnabled: true, running: 0, needsYou: 0 }, 'Nothing running', 'idle'],
])('%o reads "%s"', (status, line, state) => {
  expect(statusLine(status)).toBe(line)
  expect(trayState(status)).toBe(state)
})

test('the menu offers what the status allows, and is built again only when something changed', () => {
  const menus: (readonly TrayItem[])[] = []
  const tray: Tray = {
    setIcon: vi.fn(),
    setTip: vi.fn(),
    setMenu: items => menus.push(items),
    onClick: vi.fn(),
    destroy: vi.fn(),
  }
  const run = vi.fn()
  const controller = new TrayController(
    { supported: () => true, create: () => tray },
    {
      open: run,
      stopAll: run,
      resume: run,
      quit: run,
      shortcut: () => 'Control+Alt+Escape',
      entries: () => [{ label: 'Pair a device…', run }],
    },
  )
  const status = { automationEnabled: true, running: 1, needsYou: 0 }
  controller.create(status)
  controller.update({ ...status })
  controller.update({ ...status, automationEnabled: false })
  const labels = menus.map(items => items.map(item => (item === 'line' ? '—' : item.label)))
  const rest = ['—', 'Pair a device…', '—', 'Quit Velmora']
  expect(labels).toEqual([
    ['Running 1', '—', 'Open Velmora', 'Stop all automation', ...rest],
    ['Automation off', '—', 'Open Velmora', 'Turn automation back on', ...rest],
  ])
  expect(menus[0]?.[3]).toMatchObject({ keys: 'Control+Alt+Escape' })
  expect(tray.setTip).toHaveBeenLastCalledWith('Velmora — Automation off')
})
