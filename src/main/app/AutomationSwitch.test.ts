import { sampleTask } from '@velmora/core/testing'
import { expect, test, vi } from 'vitest'
import { AutomationSwitch } from './AutomationSwitch.ts'

const log = { info: () => {}, warn: () => {}, error: () => {} }

test('the user is told that everything stopped only when it did', () => {
  const shown: string[] = []
  const engine = {
    stopAll: vi.fn(),
    setAutomationEnabled: vi.fn(),
    foregroundOwner: () => sampleTask('task_1'),
    pauseTask: () => {
      throw new Error('disk full')
    },
  }
  const confirm = (title: string, body: string, onMissed?: () => void) => {
    shown.push(`${title}: ${body}`)
    onMissed?.()
  }
  const errorBox = vi.fn(async () => {})
  const automation = new AutomationSwitch({ engine, notifier: { confirm }, dialogs: { errorBox }, log })

  automation.stopFromShortcut()
  expect(engine.stopAll).toHaveBeenCalledWith('Stop shortcut pressed', 'shortcut')
  expect(shown.splice(0)).toEqual([
    expect.stringMatching(/^Velmora stopped all automation: Every task is paused\./),
  ])

  engine.stopAll.mockImplementation(() => {
    throw new Error('disk full')
  })
  const warning = 'Velmora could not stop everything. Quit Velmora to stop it now.'
  automation.stopFromShortcut()
  automation.stopFromTray()
  automation.stopForegroundTask()
  expect(shown).toEqual(Array(3).fill(`Velmora: ${warning}`))
  expect(errorBox).toHaveBeenCalledWith('Velmora', warning)
  expect(() => automation.stopAll('Stopped from the Velmora window')).toThrow('disk full')
})
