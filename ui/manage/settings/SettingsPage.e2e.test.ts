import { Deferred } from '@velmora/ground'
import { expect } from 'vitest'
import type { OperatorView } from '../../../src/shared/bridge/index.ts'
import { SIGNED_OUT, STORED_KEY } from '../../testing/account.ts'
import { OPERATOR, RULES } from '../../testing/permissions.ts'
import { SETTINGS } from '../../testing/samples.ts'
import { test } from '../../testing/test.ts'

const at = (section: string) => ({ view: 'settings', section }) as const

test('The search finds a setting from any section and brings it into view', async ({ open }) => {
  const { page, bridge } = await open({ route: { view: 'agents' }, height: 600 })
  const search = page.getByRole('combobox', { name: 'Search settings' })
  const selected = page.getByRole('option', { selected: true })
  await search.fill('key')
  await page.getByRole('button', { name: 'Schedules', exact: true }).last().click()
  expect(await search.inputValue()).toBe('key')
  expect(await selected.isVisible()).toBe(false)
  await search.press('ArrowUp')
  const last = await selected.textContent()
  await search.press('ArrowDown')
  expect(await selected.textContent()).toBe('Anthropic API keyAccount and AI')
  await search.press('ArrowUp')
  expect(await selected.textContent()).toBe(last)
  await search.press('Escape')
  expect(await search.inputValue()).toBe('')

  await search.fill('  zebra')
  await page.getByText('Nothing matches “zebra”. Try “budget”, “key” or “login”.').waitFor()
  await search.fill('budget')
  await search.press('Enter')
  await page.getByRole('heading', { name: 'Budgets', exact: true }).waitFor()
  await page.clock.runFor(100)
  expect(await page.evaluate(() => document.activeElement?.ariaLabel)).toBe('Default budget per task')
  expect(bridge.callsOf('getSettings')).toHaveLength(2)
  expect(await page.evaluate(() => document.documentElement.scrollHeight)).toBe(600)
})

test('The search leads the keyboard also to a setting that is still loading', async ({ open }) => {
  const operator = new Deferred<OperatorView>()
  const { page } = await open({ route: at('general'), answers: { getOperator: () => operator.promise } })
  await page.clock.pauseAt(await page.evaluate(() => Date.now() + 60_000))
  const search = page.getByRole('combobox', { name: 'Search settings' })
  await search.fill('apps folders')
  await search.press('Enter')
  await page.getByRole('heading', { name: 'What Velmora may use' }).waitFor()
  await page.clock.runFor(100)
  operator.resolve(OPERATOR)
  await expect.poll(() => page.evaluate(() => document.activeElement?.ariaLabel)).toBe('Add to apps')
})

test('Automation is switched from the keyboard, and a refusal is explained', async ({ open }) => {
  let automationEnabled = true
  const { page, bridge } = await open({
    route: at('general'),
    answers: {
      getSettings: () => ({ ...SETTINGS, automationEnabled }),
      stopAll: () => {
        automationEnabled = false
      },
      setAutomationEnabled: () => {
        throw new Error('The engine is not ready.')
      },
    },
  })
  await page.getByRole('switch', { name: 'Automation' }).focus()
  await page.keyboard.press('Space')
  await page.getByText('Automation is off', { exact: true }).last().waitFor()
  await expect.poll(() => page.evaluate(() => document.activeElement?.ariaLabel)).toBe('Automation')
  await page.keyboard.press('Space')
  await page.getByRole('alert').getByText('The engine is not ready.').waitFor()
  expect(bridge.callsOf('stopAll')).toHaveLength(1)
  expect(bridge.callsOf('setAutomationEnabled')).toEqual([[true]])
})

test('A refused amount gives way to the stored one', async ({ open }) => {
  const { page, bridge } = await open({
    route: at('autonomy'),
    answers: {
      updateSettings: () => {
        throw new Error('The settings could not be saved.')
      },
    },
  })
  const field = page.getByLabel('Default budget per task')
  await field.fill('2,5')
  await field.press('Enter')
  await page.getByRole('alert').getByText('The settings could not be saved.').waitFor()
  expect(bridge.callsOf('updateSettings')).toEqual([[{ taskBudgetUsd: 2.5 }]])
  await expect.poll(() => field.inputValue()).toBe('2.00')
})

test('A key is replaced, refused and cleared', async ({ open }) => {
  const { page, bridge } = await open({
    route: at('model'),
    answers: {
      getApiKeyStatus: () => STORED_KEY,
      checkApiKey: () => ({ ok: false, reason: 'rejected', message: 'Not accepted.' }),
      setApiKey: () => ({ ...STORED_KEY, hint: '····new1' }),
      clearApiKey: () => ({ ...STORED_KEY, set: false, source: null, hint: null }),
    },
  })
  await page.getByText('Your own Anthropic key', { exact: true }).last().click()
  const field = page.getByLabel('Anthropic API key')
  await page.getByRole('button', { name: 'Replace' }).click()
  await page.keyboard.type('left over')
  await page.getByRole('button', { name: 'Keep current key' }).click()
  await page.getByRole('button', { name: 'Replace' }).click()
  expect(await field.inputValue()).toBe('')
  await field.fill(' new key ')
  await field.press('Enter')
  await page.getByRole('alert').getByText('Not accepted.').waitFor()
  expect(await field.inputValue()).toBe(' new key ')
  expect(bridge.callsOf('setApiKey')).toEqual([])

  bridge.answer({ checkApiKey: () => ({ ok: true }) })
  await field.press('Enter')
  await page.getByText('····new1').waitFor()
  expect(bridge.callsOf('setApiKey')).toEqual([['new key']])
  expect(await field.count()).toBe(0)
  await page.getByRole('button', { name: 'Clear' }).click()
  expect(bridge.callsOf('clearApiKey')).toEqual([])
  await page.getByRole('button', { name: 'Yes, clear' }).click()
  expect(await field.inputValue()).toBe('')
})

test('Grants are added and removed one after the other from the keyboard', async ({ open }) => {
  let grants = OPERATOR.grants
  const { page, bridge } = await open({
    route: at('permissions'),
    answers: {
      chooseDirectory: () => null,
      updateOperatorGrants: ({ kind, op, value }) => {
        if (value.includes('\\')) throw new Error('Enter the program file name.')
        const others = grants[kind].filter(entry => entry !== value)
        grants = { ...grants, [kind]: op === 'add' ? [...others, value] : others }
        return { ...OPERATOR, grants }
      },
    },
  })
  const field = page.getByLabel('Add to apps')
  await field.fill('C:\\notepad.exe')
  await field.press('Enter')
  await page.getByRole('alert').getByText('Enter the program file name.').waitFor()
  await field.fill(' winword.exe ')
  await field.press('Enter')
  await page.getByRole('button', { name: 'Remove winword.exe' }).waitFor()
  expect(await field.inputValue()).toBe('')

  await page.getByRole('button', { name: 'Remove notepad.exe' }).focus()
  const focused = () => page.evaluate(() => document.activeElement?.ariaLabel)
  for (const next of ['Remove excel.exe', 'Remove winword.exe', 'Add to apps']) {
    // Two quick presses would count as one.
    await page.clock.runFor(500)
    await page.keyboard.down('Enter')
    await expect.poll(focused).toBe(next)
    // The key is still held down when the next one has the focus.
    await page.keyboard.down('Enter')
    await page.keyboard.up('Enter')
  }
  await page.getByText('No apps yet.').waitFor()
  await page.getByRole('button', { name: 'Choose a folder…' }).click()
  await expect.poll(() => bridge.callsOf('chooseDirectory')).toHaveLength(1)
  expect(bridge.callsOf('updateOperatorGrants')).toHaveLength(5)
})

test('A rule is deleted only when asked twice', async ({ open }) => {
  const { page, bridge } = await open({
    route: at('permissions'),
    answers: {
      deleteRule: () => {
        throw new Error('That rule no longer exists.')
      },
    },
  })
  const row = page.getByRole('row').filter({ hasText: 'terminal_*' })
  await row.getByRole('button', { name: 'Remove…' }).dblclick()
  await row.getByRole('button', { name: 'Remove…' }).click()
  await page.keyboard.press('Escape')
  expect(await row.getByRole('button', { name: 'Delete' }).count()).toBe(0)
  expect(bridge.callsOf('deleteRule')).toEqual([])

  await row.getByRole('button', { name: 'Remove…' }).click()
  await row.getByRole('button', { name: 'Delete' }).click()
  await row.getByRole('alert').getByText('That rule no longer exists.').waitFor()
  bridge.answer({ deleteRule: () => RULES.slice(0, 2) })
  await row.getByRole('button', { name: 'Delete' }).click()
  await expect.poll(() => row.count()).toBe(0)
  expect(await page.getByRole('row').count()).toBe(3)
})

test('Where data goes depends on where tasks run', async ({ open }) => {
  const { page, bridge, send } = await open({
    route: at('privacy'),
    answers: { getAccountStatus: () => SIGNED_OUT },
  })
  await page.getByText('Anthropic gets neither the request').waitFor()
  bridge.answer({ getAccountStatus: () => ({ ...SIGNED_OUT, aiSource: 'byok' }) })
  await send({ type: 'account.changed' })
  await page.getByText('Velmora sends Anthropic the request').waitFor()
})

test('The stop shortcut is the combination pressed, which does nothing else', async ({ open }) => {
  const { page, bridge } = await open({ route: at('shortcuts') })
  const change = page.getByRole('button', { name: 'Change' })
  await change.click()
  await page.keyboard.press('Control')
  await page.keyboard.press('Shift+Escape')
  await page.getByText('Include Ctrl, Alt or the Windows key so normal typing never triggers it.').waitFor()
  await page.keyboard.press('Escape')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Control+k')
  await change.click()
  await page.keyboard.press('Control+Alt+Escape')
  await change.waitFor()
  expect(await page.getByRole('dialog').count()).toBe(0)
  expect(bridge.callsOf('stopAll')).toEqual([])
  expect(bridge.callsOf('updateSettings')).toEqual([
    [{ stopShortcut: 'Control+K' }],
    [{ stopShortcut: 'Control+Alt+Escape' }],
  ])
})
