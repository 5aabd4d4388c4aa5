import { createDefaultOperatorAgent, SqliteStore } from '@velmora/core'
import type { LoginItem } from '@velmora/platform'
import { beforeEach, expect, test, vi } from 'vitest'
import type { SettingsPatch, ShortcutStatus } from '../../shared/bridge/index.ts'
import { SettingsService } from './settings.ts'
import { parseSettingsPatch } from './settingsPatch.ts'

let store: SqliteStore
let established: boolean
let loginOn: boolean
const login = {
  get: vi.fn<LoginItem['get']>(() => ({ on: loginOn, willStart: loginOn })),
  set: vi.fn<LoginItem['set']>(on => {
    loginOn = on
  }),
}
let status: ShortcutStatus
const register = async (accelerator: string) => (status = { accelerator, registered: true, error: null })
const shortcut = { status: () => status, apply: vi.fn(register), change: vi.fn(register) }

function service(installed = false): SettingsService {
  return new SettingsService({
    store,
    login,
    shortcut,
    tray: { supported: () => true },
    host: { installed },
    engine: { isAutomationEnabled: () => true },
    established: () => established,
  })
}

beforeEach(async () => {
  vi.clearAllMocks()
  established = false
  loginOn = false
  await register('Control+Alt+Escape')
  store = await SqliteStore.open(':memory:')
  store.upsertAgent(createDefaultOperatorAgent(new Date().toISOString()))
})

test('a patch changes the settings, the operator and the daily budget, rounded to cents', async () => {
  store.addUsage({
    id: 'use_1',
    at: new Date().toISOString(),
    taskId: null,
    agentId: 'operator',
    category: 'model',
    amountUsd: 0.123456,
    detail: {},
  })
  const patch: SettingsPatch = {
    defaultAutonomy: 'suggest',
    taskBudgetUsd: 1.234,
    globalDailyBudgetUsd: 20.005,
    effort: 'high',
    notifications: 'none',
    keepRunningInBackground: false,
    launchAtLogin: true,
    stopShortcut: 'Ctrl+Alt+S',
  }
  const before = service().get()
  const view = await service().update(parseSettingsPatch(patch))
  expect(view).toEqual({
    ...before,
    ...patch,
    taskBudgetUsd: 1.23,
    operatorDailyBudgetUsd: 10,
    globalDailyBudgetUsd: 20.01,
    spentTodayUsd: 0.1235,
    stopShortcut: status,
  })
  expect(service().get()).toEqual(view)
  expect(service().stopShortcut()).toBe('Ctrl+Alt+S')
})

test('a shortcut that another app holds leaves everything as it was', async () => {
  const before = service().get()
  shortcut.change.mockRejectedValueOnce(new Error('taken'))
  await expect(
    service().update({ stopShortcut: 'Ctrl+B', launchAtLogin: true, effort: 'low' }),
  ).rejects.toThrow('taken')
  expect(service().get()).toEqual(before)
  expect(login.set).not.toHaveBeenCalled()
})

test('when launching at login can’t be set, the old shortcut comes back', async () => {
  const before = service().get()
  login.set.mockImplementationOnce(() => {
    throw new Error('no permission')
  })
  await expect(
    service().update({ stopShortcut: 'Ctrl+B', launchAtLogin: true, effort: 'low' }),
  ).rejects.toThrow('no permission')
  expect(service().get()).toEqual(before)
  expect(service().stopShortcut()).toBe('Control+Alt+Escape')
  await service().update({ stopShortcut: 'Control+Alt+Escape' })
  expect(shortcut.change).toHaveBeenCalledTimes(1)
})

test('a shortcut that another app held can be chosen again', async () => {
  status = { ...status, registered: false, error: 'taken' }
  const { stopShortcut } = await service().update({ stopShortcut: status.accelerator })
  expect(stopShortcut.registered).toBe(true)
})

test('whoever used Velmora before needs no welcome, now and later', () => {
  expect(service().get().onboardingCompleted).toBe(false)
  established = true
  expect(service().get().onboardingCompleted).toBe(true)
  established = false
  expect(service().get().onboardingCompleted).toBe(true)
})

test('only an installed build turns launching at login on by itself, and enters itself anew until the user turns it off', async () => {
  service(false).applyLaunchDefault()
  expect(login.set).not.toHaveBeenCalled()
  login.set.mockImplementationOnce(() => {
    throw new Error('This system has no login items.')
  })
  service(true).applyLaunchDefault()
  expect(loginOn).toBe(false)
  service(true).applyLaunchDefault()
  // Its folder may have moved since.
  service(true).applyLaunchDefault()
  expect(login.set.mock.calls.slice(1)).toEqual([
    [true, ['--hidden']],
    [true, ['--hidden']],
  ])
  await service(true).update({ launchAtLogin: false })
  service(true).applyLaunchDefault()
  expect(loginOn).toBe(false)
})

test('the notice about the tray is given once, and can be dismissed when it was missed', async () => {
  expect([service().takeBackgroundHint(), service().takeBackgroundHint()]).toEqual([true, false])
  service().noteBackgroundNoticeMissed()
  expect(service().get().backgroundNoticeMissed).toBe(true)
  expect((await service().update({ backgroundNoticeMissed: false })).backgroundNoticeMissed).toBe(false)
})

test.each([
  [{ taskBudgetUsd: 0.04 }, 'The task budget must be between 0.05 and 100.'],
  [{ effort: 1, defaultAutonomy: 'trusted' }, 'Default autonomy must be one of: suggest, guided.'],
  [{ backgroundNoticeMissed: true }, 'The background notice can only be dismissed.'],
  [{ model: 'x' }, 'Settings has an unexpected field "model".'],
])('%j is refused', (patch, message) => {
  expect(() => parseSettingsPatch(patch)).toThrow(message)
})
