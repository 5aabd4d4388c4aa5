import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import type { SettingsView } from '../../src/shared/bridge/index.ts'
import { firstModel } from '../models/modelOffer.ts'
import { NO_KEY, SIGNED_OUT, STORED_KEY } from '../testing/account.ts'
import { isFocused } from '../testing/browser.ts'
import { lookAt } from '../testing/lookAt.ts'
import { LOADED_AI, sampleAi, sampleDownload, sampleInstalled } from '../testing/models.ts'
import { catalogStatus, licensedPlan } from '../testing/modelsPage.ts'
import { INVOICES, SETTINGS, sampleTask } from '../testing/samples.ts'
import type { Answers } from '../testing/scriptedBridge.ts'
import { test } from '../testing/test.ts'

const KEY = 'sk-ant-api03-abcdefghijklmnop'

/** A computer on which Velmora has just been installed. */
function newComputer(): Answers {
  let settings: SettingsView = { ...SETTINGS, onboardingCompleted: false }
  return {
    listTasks: () => [],
    listPendingApprovals: () => [],
    listOpenQuestions: () => [],
    getSettings: () => settings,
    updateSettings: ({ stopShortcut: _, ...patch }) => {
      settings = { ...settings, ...patch }
      return settings
    },
    getAiStatus: () => sampleAi(),
    getApiKeyStatus: () => NO_KEY,
    getAccountStatus: () => SIGNED_OUT,
    checkApiKey: () => ({ ok: true }),
    setApiKey: () => STORED_KEY,
    setAiSource: aiSource => ({ ...SIGNED_OUT, aiSource, byokSet: true }),
    createTask: ({ intent }) => sampleTask({ title: intent, state: 'queued' }),
  }
}

const heading = (page: Page) => page.getByRole('heading', { level: 1 }).textContent()
const openKeyForm = (page: Page) => page.getByText('Use your own Anthropic key instead').click()
const keyField = (page: Page) => page.getByLabel('Anthropic API key')

test('the keyboard alone leads from the first start over a refused key to a running task', async ({
  open,
}) => {
  const { page, bridge } = await open({ answers: newComputer() })
  const press = (key: string) => page.keyboard.press(key)
  expect(bridge.callsOf('updateSettings')).toEqual([[{ onboardingCompleted: false }]])
  await press('Escape')
  expect(await heading(page)).toContain('One connected AI.')

  // Without a key or an account there is nothing to continue with, and Enter doesn't sign in.
  await press('Enter')
  await press('Enter')
  expect(await heading(page)).toBe('Choose your AI')
  expect(bridge.callsOf('signIn')).toEqual([])
  await openKeyForm(page)
  expect(await keyField(page).evaluate(isFocused)).toBe(true)
  await keyField(page).fill(`${KEY} `)
  bridge.answer({ checkApiKey: () => ({ ok: false, reason: 'rejected', message: 'Not accepted.' }) })
  await page.getByRole('button', { name: 'Connect' }).press('Enter')
  await page.getByRole('alert').getByText('Not accepted.').waitFor()
  expect(await keyField(page).evaluate(isFocused)).toBe(true)
  expect(bridge.callsOf('setApiKey')).toEqual([])

  bridge.answer({ checkApiKey: () => ({ ok: true }) })
  const unhurried = () => page.clock.runFor(500)
  await unhurried()
  await press('Enter')
  await page.getByText('Connected. Claude is ready.').waitFor()
  expect(bridge.callsOf('setApiKey')).toEqual([[KEY]])
  await unhurried()
  await press('Enter')
  await press('Enter')
  await press('Enter')
  expect(await heading(page)).toBe('Try a first task')
  expect(await page.getByText('model for this computer').count()).toBe(0)

  // A retry goes on with the task that has already begun.
  const { updateSettings = () => SETTINGS } = newComputer()
  bridge.answer({
    updateSettings: () => {
      throw new Error('The settings could not be saved.')
    },
  })
  await page.getByLabel('Your first task').fill('Count the photos')
  await press('Enter')
  await page.getByRole('alert').getByText('The settings could not be saved.').waitFor()
  bridge.answer({ updateSettings })
  await press('Enter')
  await page.locator('[data-view="task"]').waitFor()
  expect(bridge.callsOf('createTask')).toEqual([
    [{ intent: 'Count the photos', successCriteria: [], autonomy: 'guided', budgetUsd: 2 }],
  ])
})

test('a key that is stored but not yet in use says so, and the next start goes on after it', async ({
  open,
}) => {
  const setAiSource = () => {
    throw new Error('The choice could not be saved.')
  }
  const { page, bridge } = await open({ answers: { ...newComputer(), setAiSource } })
  await page.keyboard.press('Enter')
  await openKeyForm(page)
  await keyField(page).fill(KEY)
  await page.keyboard.press('Enter')
  await page.getByRole('alert').getByText('The choice could not be saved.').waitFor()
  await page.getByText('A model key is already set.').waitFor()
  // Who thinks better of it goes on with the one that is there.
  await page.getByRole('button', { name: 'Use a different key' }).click()
  expect(await page.getByRole('button', { name: 'Continue' }).isEnabled()).toBe(true)

  bridge.answer({ getApiKeyStatus: () => STORED_KEY })
  await page.reload()
  await page.getByRole('heading', { name: 'How much may it do on its own?' }).waitFor()
})

test('with a model on this computer the first task needs no key', async ({ open }) => {
  const { page, bridge } = await open({ answers: { ...newComputer(), getAiStatus: () => LOADED_AI } })
  for (const next of ['Get started', 'Continue', 'Continue', 'Continue'])
    await page.getByRole('button', { name: next }).click()
  await page.getByLabel('Your first task').fill('Count the photos')
  await page.getByRole('button', { name: 'Run' }).click()
  await page.locator('[data-view="task"]').waitFor()
  expect(bridge.callsOf('createTask')).toHaveLength(1)
})

test('one press gets the model that suits this computer, and the first task waits for it', async ({
  open,
}) => {
  const status = await catalogStatus()
  const { model, variant } = firstModel(status) ?? {}
  const key = `model:${model?.id}:${variant?.id}`
  const coming = { ...status, tasks: [sampleDownload({ key, bytes: 2 ** 30, speed: 2 ** 25 })] }
  const { page, bridge, send } = await open({
    answers: {
      ...newComputer(),
      getAiStatus: () => status,
      planModelDownload: () => licensedPlan(status),
      startAiDownload: () => coming,
      cancelAiDownload: () => ({ ...status, tasks: [sampleDownload({ key, phase: 'paused' })] }),
      retryAiDownload: () => coming,
    },
  })
  await page.keyboard.press('Enter')
  const faults = [...(await lookAt(page, 'welcome-offer'))]
  const offer = page.getByRole('region', { name: 'A free model for this computer' })
  await offer.getByRole('button', { name: /^Download \d/ }).click()
  await offer.getByText('is on its way').waitFor()
  expect(bridge.callsOf('planModelDownload')).toEqual([[model?.id, variant?.id]])
  expect(bridge.callsOf('startAiDownload')).toEqual([['plan-1', false]])
  faults.push(...(await lookAt(page, 'welcome-coming')))
  await offer.getByRole('button', { name: 'Cancel' }).click()
  await offer.getByText('stopped at').waitFor()
  expect(bridge.callsOf('cancelAiDownload')).toEqual([[key]])
  await offer.getByRole('button', { name: 'Resume' }).click()
  await offer.getByText('is on its way').waitFor()

  const error = { code: 'offline', message: 'This computer appears to be offline.', retryable: true }
  await send({
    type: 'ai.status',
    status: { ...status, tasks: [sampleDownload({ key, phase: 'error', error })] },
  })
  await offer.getByText(error.message).waitFor()
  await offer.getByRole('button', { name: 'Retry' }).click()
  for (let step = 0; step < 3; step++) await page.getByRole('button', { name: 'Continue' }).click()
  faults.push(...(await lookAt(page, 'welcome-first-coming')))
  await page.getByLabel('Your first task').fill('Count the photos')
  await page.getByRole('button', { name: 'Run' }).click()
  await page.locator('[data-view="task"]').waitFor()
  expect(faults).toEqual([])
})

test('a model that doesn’t start says why, and can be tried again, fetched anew or replaced by a smaller one', async ({
  open,
}) => {
  const catalog = await catalogStatus()
  const [modelId, variantId] = ['qwen3-4b', 'q4_k_m']
  const here = (installed: boolean) => ({
    ...catalog,
    runtime: catalog.runtime && {
      ...catalog.runtime,
      choice: { ...catalog.runtime.choice, installed: true },
    },
    installed: installed ? [sampleInstalled({ modelId, variantId })] : [],
    models: catalog.models.map(model => ({
      ...model,
      variants: model.variants.map(variant =>
        model.id === modelId && variant.id === variantId ? { ...variant, installed } : variant,
      ),
    })),
  })
  const problem = 'This computer does not have enough free memory to start Qwen3 4B right now.'
  const stuck = { ...here(true), problem }
  const { page, bridge, send } = await open({
    answers: {
      ...newComputer(),
      getAiStatus: () => stuck,
      loadModel: () => {
        throw new Error(problem)
      },
      removeModel: () => here(false),
      planModelDownload: () => licensedPlan(catalog),
      startAiDownload: () => ({
        ...here(false),
        tasks: [sampleDownload({ key: `model:${modelId}:${variantId}`, modelId, variantId })],
      }),
    },
  })
  await page.keyboard.press('Enter')
  const offer = page.getByRole('region', { name: 'A free model for this computer' })
  await offer.getByText('Qwen3 4B did not start.').waitFor()
  await offer.getByRole('alert').getByText(problem).waitFor()
  const faults = [...(await lookAt(page, 'welcome-stuck'))]
  await offer.getByRole('button', { name: 'Try again' }).click()
  await offer.getByRole('alert').getByText(problem).waitFor()
  expect(bridge.callsOf('loadModel')).toEqual([[modelId, variantId]])
  await page.getByRole('button', { name: 'Set up later' }).click()
  for (let step = 0; step < 2; step++) await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByText('Until the model above runs, a task would wait.').waitFor()
  await page.getByLabel('Your first task').press('Enter')
  expect(await offer.getByRole('button', { name: 'Try again' }).evaluate(isFocused)).toBe(true)

  await offer.getByRole('button', { name: /^Use LFM3 1.7B instead/ }).click()
  // Its license comes first, and until then the one that is here stays.
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click()
  expect(bridge.callsOf('removeModel')).toEqual([])

  const message = 'Does not match.'
  await send({
    type: 'ai.status',
    status: { ...stuck, lastVerify: { modelId, variantId, ok: false, message } },
  })
  expect(await offer.getByRole('button', { name: 'Try again' }).count()).toBe(0)
  await offer.getByRole('button', { name: 'Download it again' }).click()
  await offer.getByText('is on its way').waitFor()
  expect(bridge.callsOf('removeModel')).toEqual([[modelId, variantId]])
  expect(faults).toEqual([])
})

test('a small laptop is offered a model with its licence, which is accepted right there', async ({
  open,
}) => {
  const status = await catalogStatus({ ramBytes: 7.6 * 2 ** 30, gpus: [] })
  const { page, bridge } = await open({
    answers: {
      ...newComputer(),
      getAiStatus: () => status,
      planModelDownload: () => licensedPlan(status),
      startAiDownload: () => status,
    },
  })
  await page.keyboard.press('Enter')
  const offer = page.getByRole('region', { name: 'A free model for this computer' })
  await offer
    .getByText(
      'Made for small computers: very quick, with little memory for long conversations. Good for questions and short tasks.',
    )
    .waitFor()
  await offer.getByText('LFM3 1.7B runs on your processor.').waitFor()
  const faults = [...(await lookAt(page, 'welcome-licensed'))]
  await offer.getByRole('button', { name: /^Download \d/ }).click()
  await page.getByLabel(/^I have read the LFM Open License/).check()
  faults.push(...(await lookAt(page, 'welcome-license')))
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /^Download \d/ })
    .click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  expect(bridge.callsOf('startAiDownload')).toEqual([['plan-1', true]])
  expect(faults).toEqual([])
})

test('where no model can run, the key stands open as the way in, and nothing speaks of downloads', async ({
  open,
}) => {
  const status = await catalogStatus({ os: 'linux', arch: 'arm64' })
  const reading = { ...status, hardware: null, recommendation: null }
  const { page, send } = await open({ answers: { ...newComputer(), getAiStatus: () => reading } })
  const texts = [await page.getByRole('main').innerText()]
  await send({ type: 'ai.status', status })
  await page.getByText('Add your own Anthropic key.').waitFor()
  await page.keyboard.press('Enter')
  await page.getByText('Running models on Linux is not available').waitFor()
  await keyField(page).waitFor()
  const faults = await lookAt(page, 'welcome-key-only')
  texts.push(await page.getByRole('main').innerText())
  await page.getByRole('button', { name: 'Set up later' }).click()
  for (let step = 0; step < 2; step++) await page.getByRole('button', { name: 'Continue' }).click()
  expect(await heading(page)).toBe('Try a first task')
  texts.push(await page.getByRole('main').innerText())
  expect(texts.join('\n')).not.toMatch(/free model|model for this computer|\bget a\b/i)
  expect(faults).toEqual([])
})

test('a replay changes nothing, and Escape in it moves nothing behind it', async ({ open }) => {
  const { page, bridge, go } = await open({ route: { view: 'settings' } })
  await page.getByRole('button', { name: 'Replay welcome' }).click()
  await go({ view: 'task', taskId: INVOICES.id })
  await page.keyboard.press('Escape')
  bridge.answer({
    stopAll: () => {
      throw new Error('The engine is not ready.')
    },
  })
  await page.getByRole('button', { name: 'Stop all' }).click()
  await page.getByRole('alert').getByText('The engine is not ready.').waitFor()
  await page.getByRole('button', { name: 'Get started' }).click()
  await page.keyboard.press('Escape')
  expect(await heading(page)).toContain('One connected AI.')
  await page.getByRole('button', { name: 'Close' }).click()
  expect(await heading(page)).toBe(INVOICES.title)
  expect(bridge.callsOf('updateSettings')).toEqual([])
})

test('every step can be read and used by everybody', async ({ open }) => {
  const { page } = await open({ answers: newComputer() })
  const faults: string[] = []
  const look = async (step: string) => faults.push(...(await lookAt(page, `welcome-${step}`)))
  await look('intro')
  await page.keyboard.press('Enter')
  await openKeyForm(page)
  await look('key')
  await keyField(page).fill(KEY)
  await page.keyboard.press('Enter')
  await page.getByText('Connected. Claude is ready.').waitFor()
  for (const step of ['connected', 'defaults', 'tray', 'first']) {
    await look(step)
    await page.keyboard.press('Enter')
  }
  expect(faults).toEqual([])
})
