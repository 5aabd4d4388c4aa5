import { REQUEST_LIMIT } from '@velmora/core/types'
import { Deferred } from '@velmora/ground'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import type { AccountStatus, TaskView } from '../../src/shared/bridge/index.ts'
import { SIGNED_OUT } from '../testing/account.ts'
import { sampleAgent, UNTESTED, VELMORA } from '../testing/automation.ts'
import { isFocused, isInSight } from '../testing/browser.ts'
import { RUNNING_COUNCIL } from '../testing/councils.ts'
import { lookAt } from '../testing/lookAt.ts'
import { sampleAi, sampleInstalled, sampleServer } from '../testing/models.ts'
import { catalogStatus, licensedPlan } from '../testing/modelsPage.ts'
import { SETTINGS, sampleId, sampleTask, TASK_PREVIEW } from '../testing/samples.ts'
import type { Answers } from '../testing/scriptedBridge.ts'
import { taskDetail } from '../testing/taskDetails.ts'
import { test } from '../testing/test.ts'

const field = (page: Page) => page.getByRole('textbox', { name: 'What should Velmora do?' })
const button = (page: Page, name: string) => page.getByRole('main').getByRole('button', { name, exact: true })
const shownView = (page: Page) => page.locator('main').getAttribute('data-view')

const SPECIALISTS: Answers = {
  listAgents: () => [
    VELMORA,
    sampleAgent('researcher', 'Researcher'),
    sampleAgent('untested', 'Untested', UNTESTED),
  ],
}
const ON_OWN_KEY: AccountStatus = { ...SIGNED_OUT, aiSource: 'byok', byokSet: true }

test('Enter runs what was typed and opens its task', async ({ open }) => {
  const task = sampleTask({ id: sampleId('task', 900), title: 'List the invoices', state: 'queued' })
  let refuse = true
  const { page, bridge } = await open({
    answers: {
      createTask: () => {
        if (refuse) throw new Error('The request is too long.')
        return task
      },
      getTaskDetail: () => taskDetail(task, []),
    },
  })
  // The field has the focus from the start.
  await page.keyboard.type('  ')
  await page.keyboard.press('Enter')
  await button(page, 'Headlines from example.com').waitFor()
  await field(page).fill(' List the invoices')
  expect(await page.getByRole('group', { name: 'Suggestions' }).getByRole('button').count()).toBe(0)
  await page.keyboard.press('Shift+Enter')
  await page.keyboard.type('by date')
  await field(page).dispatchEvent('keydown', { key: 'Enter', isComposing: true })
  expect(bridge.callsOf('createTask')).toEqual([])

  await page.keyboard.press('Enter')
  await page.getByRole('alert').getByText('The request is too long.').waitFor()
  refuse = false
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'List the invoices' }).waitFor()
  const request = { successCriteria: [], autonomy: 'guided', budgetUsd: 2 }
  expect(bridge.callsOf('createTask').at(-1)).toEqual([{ intent: 'List the invoices\nby date', ...request }])
  await expect.poll(() => page.getByRole('textbox', { name: 'Reply' }).evaluate(isFocused)).toBe(true)
})

test('Whoever writes the next request while the first is being sent keeps it, and stays', async ({
  open,
}) => {
  const created = new Deferred<TaskView>()
  const { page } = await open({ answers: { createTask: () => created.promise } })
  await page.keyboard.type('List the invoices')
  await page.keyboard.press('Enter')
  await page.keyboard.type('Call')
  created.resolve(sampleTask({ id: sampleId('task', 900), title: 'List the invoices', state: 'queued' }))
  await expect.poll(() => field(page).inputValue()).toBe('Call')
  await page.keyboard.type(' me')
  expect([await field(page).inputValue(), await shownView(page)]).toEqual(['Call me', 'home'])
})

test('A contract can be pasted above the question, and what is too long stays whole until it is shortened', async ({
  open,
}) => {
  const { page, bridge } = await open({ answers: { createTask: () => sampleTask({ state: 'queued' }) } })
  const contract = `${'The parties agree. '.repeat(4_000)}\nMay I cancel in June?`
  const paste = (text: string) =>
    field(page).evaluate((element: HTMLTextAreaElement, pasted) => {
      element.select()
      document.execCommand('insertText', false, pasted)
    }, text)
  await paste('x'.repeat(REQUEST_LIMIT) + contract)
  await page.getByText(`This text is ${contract.length} characters too long`).waitFor()
  await page.keyboard.press('Enter')
  expect(await field(page).inputValue()).toContain('May I cancel')
  await paste(contract)
  await page.keyboard.press('Enter')
  await expect.poll(() => bridge.callsOf('createTask')).toMatchObject([[{ intent: contract }]])
})

test('The field grows with its text and shrinks again', async ({ open }) => {
  const { page } = await open({ width: 880, height: 600 })
  const height = async () => (await field(page).boundingBox())?.height
  const heights = [await height()]
  for (const text of ['one\ntwo\nthree', 'line\n'.repeat(50), 'one']) {
    await field(page).fill(text)
    heights.push(await height())
  }
  expect(heights).toEqual([56, 88, 280, 56])

  await field(page).fill('x'.repeat(REQUEST_LIMIT + 1))
  await page.getByText('This text is 1 character too long').waitFor()
  expect(await page.locator('.composer-bar').evaluate(isInSight)).toBe(true)
})

test('In a small window that is enlarged, nothing covers what is typed', async ({ open }) => {
  const { page } = await open({ width: 517, height: 353 })
  await page.keyboard.type('Sort the folders by month. '.repeat(16))
  const { y = 0, height = 0 } = (await field(page).boundingBox()) ?? {}
  const bar = await page.locator('.composer-bar').boundingBox()
  expect(y + height).toBeLessThanOrEqual(bar?.y ?? 0)
})

test('Options count for one task, and a new default replaces them', async ({ open }) => {
  const { page, bridge, send } = await open({
    answers: {
      ...SPECIALISTS,
      getAccountStatus: () => ON_OWN_KEY,
      createTask: () => {
        throw new Error('The engine is not ready.')
      },
      startCouncil: () => RUNNING_COUNCIL,
    },
  })
  const toggle = page.locator('.options-toggle')
  await toggle.click()
  const agent = page.getByRole('combobox', { name: 'Agent' })
  expect(await agent.getByRole('option').allInnerTexts()).toEqual(['Velmora', 'Researcher'])
  await agent.selectOption('researcher')
  await page.getByRole('radio', { name: 'Plan only' }).click()
  const limit = page.getByLabel('Spending limit for this task')
  await field(page).fill('Rent or buy?')
  await limit.fill('0.01')
  await limit.press('Enter')
  await page.getByText('$0.05 is the least.').waitFor()
  expect(await lookAt(page, 'least-limit')).toEqual([])
  await limit.fill('5')
  await limit.press('Enter')
  const chosen = { autonomy: 'suggest', budgetUsd: 5, agentId: 'researcher' }
  await expect.poll(() => bridge.callsOf('createTask').at(-1)).toMatchObject([chosen])
  expect(bridge.callsOf('previewTask').at(-1)).toEqual([chosen])

  bridge.answer({ getSettings: () => ({ ...SETTINGS, taskBudgetUsd: 3 }) })
  await send({ type: 'settings.changed' })
  await expect.poll(() => limit.inputValue()).toBe('3.00')
  await button(page, 'Use defaults').click()
  expect(await toggle.innerText()).toBe('Options')
  await page.keyboard.press('Escape')
  expect(await toggle.getAttribute('aria-expanded')).toBe('false')
  expect(await toggle.evaluate(isFocused)).toBe(true)

  await button(page, 'Council').click()
  await expect.poll(() => shownView(page)).toBe('council')
  expect(bridge.callsOf('startCouncil')).toMatchObject([[{ question: 'Rent or buy?' }]])
})

test('Another model is loaded before the next task, and a missing one is pointed out', async ({ open }) => {
  const gemma = { modelId: 'gemma4-e4b', variantId: 'q8' }
  const ai = sampleAi({ models: [], installed: [sampleInstalled({ ...gemma, name: 'Gemma 4' })] })
  const { page, bridge, send, go } = await open({
    answers: {
      getAiStatus: () => ai,
      getAccountStatus: () => ON_OWN_KEY,
      setAiSource: aiSource => ({ ...ON_OWN_KEY, aiSource }),
      loadModel: () => {
        throw new Error('A model is already loading. Wait for it to finish.')
      },
    },
  })
  await page.locator('.options-toggle').click()
  const model = page.getByRole('combobox', { name: 'Model' })
  // A closed list shows its choices first; one key must not load another model.
  await model.focus()
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Escape')
  expect([await model.inputValue(), bridge.callsOf('setAiSource')]).toEqual(['byok', []])
  await model.selectOption('Gemma 4')
  await page.getByRole('alert').getByText('A model is already loading. Wait for it to finish.').waitFor()
  expect(bridge.callsOf('setAiSource')).toEqual([['local']])
  expect(bridge.callsOf('loadModel')).toEqual([[gemma.modelId, gemma.variantId]])
  expect(await model.locator('option:checked').innerText()).toBe('Choose a model')

  bridge.answer({
    previewTask: () => ({
      ...TASK_PREVIEW,
      model: { ok: false, reason: 'No model is running (Settings → Account and AI).' },
    }),
  })
  await send({ type: 'ai.status', status: { ...ai, server: sampleServer({ state: 'error', ...gemma }) } })
  await page.getByText('No model is running (Settings → Account and AI). Open Models.').waitFor()
  await button(page, 'Open Models').click()
  expect(await shownView(page)).toBe('models')
  await go({ view: 'home' })
  await button(page, 'Settings → Account and AI').click()
  expect(await page.title()).toBe('Account and AI · Settings — Velmora')
})

test('Without any model, the one that suits this computer is offered', async ({ open }) => {
  const status = await catalogStatus()
  const { page, bridge } = await open({
    answers: {
      getAiStatus: () => status,
      previewTask: () => ({ ...TASK_PREVIEW, model: { ok: false, reason: 'No model is running.' } }),
      planModelDownload: () => ({ ...licensedPlan(status), enoughDisk: false }),
    },
  })
  const offer = page.getByRole('region', { name: 'A free model for this computer' })
  await offer.getByRole('button', { name: /^Download \d/ }).click()
  await offer.getByText('Not enough space: this needs').waitFor()
  expect(bridge.callsOf('startAiDownload')).toEqual([])
  expect(await lookAt(page, 'home-offer')).toEqual([])
  await offer.getByRole('button', { name: 'Other models' }).click()
  expect(await shownView(page)).toBe('models')
})
